/*
 * Holds what the stores share over a table in a module's plain database: SQL built for its key
 * columns, queries, totals and the lists a trim needs. A comma in keyColumns_ tells that an entry
 * is named by two columns, and statement() and keyValues() must agree on that. Read times are
 * gathered in memory by touch() and written by saveReadTimes(), which the lists ordered by time
 * call first.
 */
#include "UVFSStore.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include "Storage/Performance/UVFSPerformanceLogger.h"

#include <QDateTime>
#include <QFile>

using namespace Qt::StringLiterals;

UVFSStore::UVFSStore(QString module, QLatin1StringView table, QLatin1StringView keyColumns)
    : module_(std::move(module)), table_(table), keyColumns_(keyColumns) {}

UlvoDB UVFSStore::existingDatabase() const {
    return UVFSDatabaseManager::sharedManager().existingDatabaseForModule(module_);
}

bool UVFSStore::isRemoved(const std::optional<LQError>& error) const {
    // A failed delete is fine when there is no file, as then nothing is left to delete.
    return !error || !QFile::exists(UVFSCacheUtility::sqliteCachePathForModule(module_));
}

// With the table UVFS_KV_TABLE and one key column, select 1 from %1 where %2 becomes select 1 from
// UVFS_KV_TABLE where key = ?. Names are put into the text since SQLite can't bind them; the
// values come from keyValues().
QString UVFSStore::statement(QLatin1StringView sql) const {
    const bool isPair = keyColumns_.contains(u',');
    return QString(sql)
        .replace("%1"_L1, table_)
        .replace("%2"_L1, isPair ? "key = ? and extend_key = ?"_L1 : "key = ?"_L1);
}

QVariantList UVFSStore::keyValues(const UVFSKey& key) const {
    return keyColumns_.contains(u',') ? QVariantList{key.key, key.extendKey} : QVariantList{key.key};
}

UlvoDBExecResult UVFSStore::query(QLatin1StringView sql, const std::optional<UVFSKey>& key) {
    return existingDatabase().execQuery(statement(sql), key ? keyValues(*key) : QVariantList());
}

std::optional<LQError> UVFSStore::update(UlvoDB db, QLatin1StringView sql, const QVariantList& arguments,
                                         const UVFSKey& key) {
    // The key's values are appended, so %2 must come after all other placeholders in the
    // statement.
    return update(std::move(db), statement(sql), arguments + keyValues(key));
}

std::optional<LQError> UVFSStore::update(UlvoDB db, const QString& sql, const QVariantList& arguments) {
    return db.withRepair([&](UlvoDB& open) { return open.execUpdate(sql, arguments).error; });
}

std::optional<QVariantList> UVFSStore::row(UlvoDB db, QLatin1StringView sql, const UVFSKey& key,
                                           std::optional<LQError>& error) {
    std::optional<QVariantList> found;
    error = db.withRepair([&](UlvoDB& open) -> std::optional<LQError> {
        auto result = open.execQuery(statement(sql), keyValues(key));
        if (result.resultSet.next()) {
            // Begins an empty row, so a second run of the lambda wouldn't add to the first one's
            // columns.
            found.emplace();
            for (int column = 0; column < result.resultSet.columnCount(); ++column)
                *found << result.resultSet.objectForColumnIndex(column);
        }
        return result.error ? result.error : result.resultSet.lastError();
    });
    return found;
}

void UVFSStore::touch(const UVFSKey& key) {
    const UVFSPerformanceLogger::Step step(UVFSPerformanceLogger::UpdateCost);
    const std::lock_guard lock(mutex_);
    readTimes_.insert({key.key, key.extendKey}, QDateTime::currentMSecsSinceEpoch());
}

void UVFSStore::saveReadTimes() {
    auto times = [&] {
        const std::lock_guard lock(mutex_);
        // Taken out under the lock and written without it, so touch() doesn't wait for the
        // database and fills a fresh map meanwhile.
        return std::exchange(readTimes_, {});
    }();
    UlvoDB database = existingDatabase();
    if (times.isEmpty() || !database.isOpen())
        return;
    // The larger time is kept because an entry may be written after it was read: read at 1000 and
    // written at 2000, it stays at 2000 when the read is saved.
    const QString sql = statement("update %1 set time = max(time, ?) where %2"_L1);
    const auto result = database.inTransaction([&](UlvoDBSteps& steps) {
        for (auto time = times.cbegin(); time != times.cend(); ++time)
            steps.update(sql, QVariantList{*time} + keyValues({time.key()[0], time.key()[1]}));
    });
    if (!result.error)
        return;
    const std::lock_guard lock(mutex_); // the next call tries again
    // Times noted meanwhile are newer and win: 1000 taken out and 3000 noted since leaves 3000.
    times.insert(readTimes_);
    readTimes_ = std::move(times);
}

LQError UVFSStore::error(int code, const QString& message) {
    return {u"UlvoVfsSDK"_s, code, message, {{u"msg"_s, message}}};
}

bool UVFSStore::containsDataForKey(const UVFSKey& key) {
    return query("select 1 from %1 where %2"_L1, key).resultSet.next();
}

bool UVFSStore::cleanDataForKey(const UVFSKey& key) {
    {
        // The rows go out of scope before the removal writes. An entry that is missing or marked
        // UVFSNeverCleaned gives false, which a trim counts as not cleaned.
        auto rows = query("select encrypt from %1 where %2"_L1, key).resultSet;
        if (!rows.next() || rows.longForColumnIndex(0) & UVFSNeverCleaned)
            return false;
    }
    return removeDataForKey(key);
}

QStringList UVFSStore::allKeys() {
    if (!hasFolder())
        return {};
    // Reads not yet saved would be missing from the order, which runs from the entry used longest
    // ago to the latest.
    saveReadTimes();
    QStringList keys;
    for (auto rows = query("select key from %1 order by time"_L1).resultSet; rows.next();)
        keys << rows.stringForColumnIndex(0);
    return keys;
}

QStringList UVFSStore::extendKeysForKey(const QString& key) {
    QStringList keys;
    const QString sql = u"select extend_key from %1 where key = ?"_s.arg(table_);
    for (auto rows = existingDatabase().execQuery(sql, {key}).resultSet; rows.next();)
        keys << rows.stringForColumnIndex(0);
    return keys;
}

quint64 UVFSStore::totalCount() {
    if (!hasFolder())
        return 0;
    auto rows = query("select count(*) from %1"_L1).resultSet;
    return rows.next() ? rows.longForColumnIndex(0) : 0;
}

quint64 UVFSStore::totalByte() {
    if (!hasFolder())
        return 0;
    auto rows = query("select sum(size) from %1"_L1).resultSet;
    return rows.next() ? rows.longForColumnIndex(0) : 0;
}

std::vector<UVFSStore::Item> UVFSStore::items(const QString& order, const QVariantList& arguments) {
    saveReadTimes();
    std::vector<Item> items;
    const bool isPair = keyColumns_.contains(u',');
    // The size comes first, so the key is column 1 whether one or two key columns follow; the
    // second one is column 2.
    const QString sql = u"select size, %1 from %2 %3"_s.arg(keyColumns_, table_, order);
    for (auto rows = existingDatabase().execQuery(sql, arguments).resultSet; rows.next();)
        items.push_back({{rows.stringForColumnIndex(1), isPair ? rows.stringForColumnIndex(2) : QString()},
                         rows.longForColumnIndex(0)});
    return items;
}

std::vector<UVFSStore::Item> UVFSStore::oldestItems(int limit) {
    return items(u"order by time limit ?"_s, {limit});
}

std::vector<UVFSStore::Item> UVFSStore::itemsEarlierThan(qint64 milliseconds) {
    // An entry used exactly at that moment stays.
    return items(u"where time < ?"_s, {milliseconds});
}
