#pragma once

#include <QString>

namespace platform {

// From now on a fault of this process writes a report with the stack of the
// thread that failed to `folder`, named program_YYYY-MM-DD-HHMMSS_host.crash
// (UTC), and then ends the process as it would have ended anyway.
void recordCrashes(const QString& folder, const QString& program);

} // namespace platform
