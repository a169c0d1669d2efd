#pragma once

namespace platform {

// Before the application object exists. Without a graphics processor Qt would
// draw hosted pages through an OpenGL driver in software, whose loading takes
// 100 ms and 90 MiB; its own drawing needs neither. What the user has chosen holds.
void chooseDrawing();

} // namespace platform
