#include "UVFSStore.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include "Storage/Performance/UVFSPerformanceLogger.h"

#include <QDateTime>
#include <QFile>

using namespace Qt::StringLiterals;

UVFSStore::UVFSStore(QString module, QLatin1StringView table, QLatin1StringView keyColumns)
    : module(std::move(module)), table(table), keyColumns(keyColumns) {}

UlvoDB UVFSStore::existingDatabase() const {
    return UVFSDatabaseManager::sharedManager().existingDatabaseForModule(module);
}

bool UVFSStore::isRemoved(const UlvoDBExecResult& deletion) const {
    return !deletion.error || !QFile::exists(UVFSCacheUtility::sqliteCachePathForModule(module));
}

QString UVFSStore::statement(QLatin1StringView sql) const {
    const bool isPair = keyColumns.contains(u',');
    return QString(sql)
        .replace("%1"_L1, table)
        .replace("%2"_L1, isPair ? "key = ? and extend_key = ?"_L1 : "key = ?"_L1);
}

QVariantList UVFSStore::keyValues(const UVFSKey& key) const {
    return keyColumns.contains(u',') ? QVariantList{key.key, key.extendKey} : QVariantList{key.key};
}

UlvoDBExecResult UVFSStore::query(QLatin1StringView sql, const std::optional<UVFSKey>& key) {
    return existingDatabase().execQuery(statement(sql), key ? keyValues(*key) : QVariantList());
}

UlvoDBExecResult UVFSStore::update(UlvoDB db, QLatin1StringView sql, QVariantList arguments,
                                   const UVFSKey& key) {
    return db.execUpdate(statement(sql), arguments + keyValues(key));
}

void UVFSStore::touch(const UVFSKey& key) {
    const UVFSPerformanceLogger::Step step(UVFSPerformanceLogger::UpdateCost);
    const std::lock_guard lock(mutex);
    readTimes.insert({key.key, key.extendKey}, QDateTime::currentMSecsSinceEpoch());
}

void UVFSStore::saveReadTimes() {
    auto times = [&] {
        const std::lock_guard lock(mutex);
        return std::exchange(readTimes, {});
    }();
    UlvoDB database = existingDatabase();
    if (times.isEmpty() || !database.isOpen())
        return;
    bool failed = false;
    const auto result = database.inTransaction([&](UlvoDB& db, bool& rollback) {
        for (auto time = times.cbegin(); time != times.cend() && !failed; ++time)
            failed = update(db, "update %1 set time = max(time, ?) where %2"_L1, {*time},
                            {time.key()[0], time.key()[1]})
                         .error.has_value();
        rollback = failed;
    });
    if (!failed && !result.error)
        return;
    const std::lock_guard lock(mutex); // the next call tries again
    times.insert(readTimes);
    readTimes = std::move(times);
}

LQError UVFSStore::error(int code, const QString& message) {
    return {u"UlvoVfsSDK"_s, code, message, {{u"msg"_s, message}}};
}

bool UVFSStore::containsDataForKey(const UVFSKey& key) {
    return query("select 1 from %1 where %2"_L1, key).resultSet.next();
}

bool UVFSStore::cleanDataForKey(const UVFSKey& key) {
    {
        auto rows = query("select encrypt from %1 where %2"_L1, key).resultSet;
        if (!rows.next() || rows.longForColumnIndex(0) & UVFSNeverCleaned)
            return false;
    }
    return removeDataForKey(key);
}

QStringList UVFSStore::allKeys() {
    saveReadTimes();
    QStringList keys;
    for (auto rows = query("select key from %1 order by time"_L1).resultSet; rows.next();)
        keys << rows.stringForColumnIndex(0);
    return keys;
}

QStringList UVFSStore::extendKeysForKey(const QString& key) {
    QStringList keys;
    const QString sql = u"select extend_key from %1 where key = ?"_s.arg(table);
    for (auto rows = existingDatabase().execQuery(sql, {key}).resultSet; rows.next();)
        keys << rows.stringForColumnIndex(0);
    return keys;
}

quint64 UVFSStore::totalCount() {
    auto rows = query("select count(*) from %1"_L1).resultSet;
    return rows.next() ? rows.longForColumnIndex(0) : 0;
}

quint64 UVFSStore::totalByte() {
    auto rows = query("select sum(size) from %1"_L1).resultSet;
    return rows.next() ? rows.longForColumnIndex(0) : 0;
}

std::vector<UVFSStore::Item> UVFSStore::items(const QString& order, const QVariantList& arguments) {
    saveReadTimes();
    std::vector<Item> items;
    const bool isPair = keyColumns.contains(u',');
    const QString sql = u"select size, %1 from %2 %3"_s.arg(keyColumns, table, order);
    for (auto rows = existingDatabase().execQuery(sql, arguments).resultSet; rows.next();)
        items.push_back({{rows.stringForColumnIndex(1), isPair ? rows.stringForColumnIndex(2) : QString()},
                         rows.longForColumnIndex(0)});
    return items;
}

std::vector<UVFSStore::Item> UVFSStore::oldestItems(int limit) {
    return items(u"order by time limit ?"_s, {limit});
}

std::vector<UVFSStore::Item> UVFSStore::itemsEarlierThan(qint64 milliseconds) {
    return items(u"where time < ?"_s, {milliseconds});
}
