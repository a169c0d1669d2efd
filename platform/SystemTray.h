#pragma once

#include <functional>

class QObject;

namespace platform {

// Calls back once, unless `context` has gone, when there is a tray: an icon that is
// made sooner would never be seen in some of them.
void whenTrayIsThere(QObject* context, std::function<void()> done);

} // namespace platform
