#pragma once

#include <QtGlobal>

// How much something may keep. Nothing is limited unless there is a policy.
struct UVFSCacheConfig {
    enum Policy : quint64 { NoTrim = 0, AllLevels = 1, OneLevel = 2 }; // for modules both trim
    quint64 cachePolicy = NoTrim;
    qint64 limitSize = 0; // bytes
    qint64 limitAge = 0;  // seconds; for modules, 0 is no limit
};
