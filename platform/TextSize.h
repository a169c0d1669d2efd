#pragma once

namespace platform {

// Keeps the windows' layout when the size of the desktop's text changes, as an
// enlarged screen's does. Once, after the application object exists.
void followTextSize();

} // namespace platform
