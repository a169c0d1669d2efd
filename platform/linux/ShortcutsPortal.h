#pragma once

#include "platform/GlobalHotKeys.h"

#include <QString>

namespace platform {

// Hot keys on a Wayland desktop, which asks the user about them and may give them
// other keys. Null: the desktop has no portal for it.
std::unique_ptr<GlobalHotKey> askForGlobalHotKey(QKeyCombination keys, const QString& purpose,
                                                 std::function<void()> released);

} // namespace platform
