#pragma once

#include "tonvale/Export.h"

namespace tonvale {

// The engine's one log function. Lines are cut at 2,048 bytes and handed to
// playerEngineLog(), whose own body does nothing, while g_LogOpenFlag is set.
[[gnu::format(printf, 1, 2)]] void logLine(const char* format, ...);

} // namespace tonvale

extern "C" {
TONVALE_EXPORT extern int g_LogOpenFlag;
TONVALE_EXPORT void playerEngineLog(const char* line);
}
