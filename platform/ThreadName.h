#pragma once

#include <QString>

namespace platform {

// What debuggers and process lists call the current thread; the first 15 bytes count.
void setThreadName(const QString& name);

} // namespace platform
