#include "Log.h"

#include <cstdarg>
#include <cstdio>

int g_LogOpenFlag = 0;

// Weak, so that a program that works on the engine can bring its own.
[[gnu::weak]] void playerEngineLog(const char*) {}

namespace tonvale {

void logLine(const char* format, ...) {
    if (!g_LogOpenFlag)
        return;
    char line[2048];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    playerEngineLog(line);
}

} // namespace tonvale
