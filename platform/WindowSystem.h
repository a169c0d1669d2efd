#pragma once

namespace platform {

// Before the application object exists. Tool windows are placed beside their
// parent, which Wayland refuses: where there is X11 the client comes through it,
// and takes the session's input method along. What the user has chosen holds.
void chooseWindowSystem();

} // namespace platform
