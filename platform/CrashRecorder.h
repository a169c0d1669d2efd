#pragma once

#include <QString>

namespace platform {

// From now on a fault of this process writes a report with the stack of the
// thread that failed to `folder`, named program_YYYY-MM-DD-HHMMSS_host.crash
// (UTC), and then ends the process as it would have ended anyway.
void recordCrashes(const QString& folder, const QString& program);

// On a thread that calls this, an overflow of the stack is recorded too. The main thread
// and the workers of SerialQueue do it by themselves.
void recordStackOverflows();

} // namespace platform
