#include "LQPlayerPerformanceStatistics.h"

#include "Statistics/MonitorTable.h"

using namespace Qt::StringLiterals;

void LQPlayerPerformanceStatistics::reportLoadTime(double seconds, qint64 quality, bool isLocalSong) {
    static const MonitorTable table(u"player"_s, u"load_cost"_s, {{u"cost"_s, 0, 100, 0}});
    table.update({{u"quality"_s, quality}, {u"local"_s, int(isLocalSong)}}, {{u"cost"_s, seconds}});
}
