#pragma once

#include "platform/GlobalHotKeys.h"

#include <QString>

namespace platform {

// Hot keys on a Wayland desktop, which asks the user about them and may give them
// other keys. `otherwise` is asked for the key when the desktop has no portal for it.
// Null: the key is our own already.
std::unique_ptr<GlobalHotKey> askForGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                                 std::function<void()> released,
                                                 std::function<std::unique_ptr<GlobalHotKey>()> otherwise);

} // namespace platform
