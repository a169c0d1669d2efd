#pragma once

#include <QtGlobal>

// How long songs take to open.
class LQPlayerPerformanceStatistics {
public:
    static void reportLoadTime(double seconds, qint64 quality, bool isLocalSong);
};
