/*
 * Fills one row with the declared measures, so names that the table doesn't declare are left out,
 * and sends it.
 */
#include "MonitorTable.h"

#include "ZKAnalytics.h"

void MonitorTable::update(const QVariantMap& dimensions, const QVariantMap& measures) const {
    QVariantMap row;
    for (const auto& [name, min, max, defaultValue] : measures_)
        row[name] = std::clamp(measures.value(name, defaultValue).toDouble(), min, max);
    ZKAnalytics::getInstance().sendMonitorRow(scheme_, table_, dimensions, row);
}
