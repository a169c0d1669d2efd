/*
 * Reads a module's three tables as one sorted list and picks the entries to remove under a size
 * limit. entriesToClean() relies on the order that entriesOf() gives: what comes first has the
 * first claim to the space. Neither deletes anything; UVFSCache::clean() does that with the chosen
 * entries.
 */
#include "CleaningOrder.h"

#include "UVFSDatabaseManager.h"

using namespace Qt::StringLiterals;

std::vector<CleaningOrder::Entry> CleaningOrder::entriesOf(const QString& module) {
    // The leading 0, 1 and 2 are the values of Source and have to change together with it.
    const auto sql =
        u"select 0, key, '', size, time, encrypt from UVFS_FIlE_INDEX_TABLE "
        "union all select 1, key, extend_key, size, time, encrypt from UVFS_LEVEL_FIlE_INDEX_TABLE "
        "union all select 2, key, '', size, time, encrypt from UVFS_KV_TABLE "
        "order by encrypt desc, time desc"_s;
    std::vector<Entry> entries;
    auto& manager = UVFSDatabaseManager::sharedManager();
    if (!manager.existingDatabaseForModule(module).isOpen())
        return entries;
    // An earlier client's file may lack one of the tables; this makes it.
    auto rows = manager.databaseForModule(module).execQuery(sql).resultSet;
    while (rows.next()) {
        const auto source = Source(rows.intForColumnIndex(0));
        const QString key = rows.stringForColumnIndex(1);
        entries.push_back({source == LevelFiles ? UVFSKey(key, rows.stringForColumnIndex(2)) : UVFSKey(key),
                           rows.longForColumnIndex(3), rows.longForColumnIndex(4),
                           quint64(rows.longForColumnIndex(5)), source});
    }
    return entries;
}

std::vector<CleaningOrder::Entry> CleaningOrder::entriesToClean(const std::vector<Entry>& entries, qint64 age,
                                                                qint64 limitSize, qint64 now) {
    std::vector<Entry> chosen;
    qint64 kept = 0;
    for (const Entry& entry : entries) {
        const bool isRecent = age >= 1 && entry.time >= now - age * 1000;
        // With a limit of 100 and sizes 60, 50 and 30, the 50 is chosen and the 30 still fits,
        // which makes 90. Protected entries count even beyond the limit and leave less for those
        // behind them.
        if (kept + entry.size <= limitSize || entry.options & UVFSNeverCleaned || isRecent)
            kept += entry.size;
        else
            chosen.push_back(entry);
    }
    return chosen;
}
