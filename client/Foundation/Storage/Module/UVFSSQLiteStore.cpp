/*
 * Stores archived values in the module's two SQLite databases. Each entry has a row in the plain
 * one with its options, size and time; that row is read first, and its encrypt column tells
 * whether the value is there or in the encrypted one. Reads use the databases that exist, writes
 * have them created, and a removal goes through both. together() puts a run of setData() calls
 * into one transaction per database.
 */
#include "UVFSSQLiteStore.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include "Storage/Performance/UVFSPerformanceLogger.h"

#include <QDateTime>
#include <QFile>

#include <sqlite3.h>

using namespace Qt::StringLiterals;
using Performance = UVFSPerformanceLogger;

UVFSSQLiteStore::UVFSSQLiteStore(const QString& module) : UVFSStore(module, "UVFS_KV_TABLE"_L1, "key"_L1) {}

UlvoDB UVFSSQLiteStore::existingEncryptDatabase() const {
    return UVFSDatabaseManager::sharedManager().existingEncryptDatabaseForModule(module_);
}

std::optional<QByteArray> UVFSSQLiteStore::dataForKey(const UVFSKey& key, std::optional<LQError>& error) {
    std::optional<QByteArray> value;
    bool isEncrypted = false;
    std::optional<LQError> failure;
    if (UlvoDB db = existingDatabase(); db.isOpen()) {
        const Performance::Step step(Performance::IOCost);
        if (const auto found = row(db, "select value, encrypt from %1 where %2"_L1, key, failure)) {
            // The column holds all the options the value was written with, so only the one bit is
            // tested here; cleanDataForKey() tests another.
            isEncrypted = found->at(1).toLongLong() & UVFSEncrypted;
            value = found->at(0).toByteArray();
        }
    }
    if (isEncrypted) {
        const Performance::Step step(Performance::EncryptCost);
        std::optional<QVariantList> found;
        // With no encrypted file the value is just missing, which is no failure to report.
        if (QFile::exists(UVFSCacheUtility::encryptSqliteCachePathForModule(module_)))
            found = row(existingEncryptDatabase(), "select value from %1 where %2"_L1, key, failure);
        // The plain row gave an empty value; without this a lost secret would read as empty data
        // instead of none.
        value = found ? std::optional(found->at(0).toByteArray()) : std::nullopt;
    }
    if (failure)
        error = UVFSStore::error(-3001, u"数据库缓存读取失败"_s);
    if (value)
        touch(key);
    return value;
}

std::optional<LQError> UVFSSQLiteStore::setData(const QByteArray& data, const UVFSKey& key, quint64 options) {
    auto& manager = UVFSDatabaseManager::sharedManager();
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    if (!(options & UVFSEncrypted)) {
        const Performance::Step step(Performance::IOCost);
        const auto sql =
            u"insert or replace into UVFS_KV_TABLE (key, value, encrypt, size, time) values (?, ?, ?, ?, ?)"_s;
        if (update(manager.databaseForModule(module_), sql, {key.key, data, options, data.size(), now}))
            return error(-3003, u"数据库缓存存储失败"_s);
        return {};
    }
    // The value first: a row that points to nothing would hide what was there.
    const auto sql = u"insert or replace into UVFS_KV_TABLE (key, value) values (?, ?)"_s;
    // Replacing drops the whole old row, and value isn't named here, so a plain value stored
    // earlier under this key becomes null.
    const auto row = u"insert or replace into UVFS_KV_TABLE (key, encrypt, size, time) values (?, ?, ?, ?)"_s;
    const bool isStored = Performance::timed(Performance::EncryptCost, [&] {
        return !update(manager.encryptDatabaseForModule(module_), sql, {key.key, data});
    });
    const Performance::Step step(Performance::IOCost);
    // When the value couldn't be stored the row isn't touched, and an earlier plain value is still
    // found.
    if (!isStored || update(manager.databaseForModule(module_), row, {key.key, options, data.size(), now}))
        return error(-3002, u"数据库缓存加密存储失败"_s);
    return {};
}

bool UVFSSQLiteStore::remove(const QString& sql, const QVariantList& arguments) {
    // Both in any case: without its row in the plain one a secret can't be read,
    // and a later plain value may have left one behind.
    const bool isSecretGone = !update(existingEncryptDatabase(), sql, arguments) ||
                              !QFile::exists(UVFSCacheUtility::encryptSqliteCachePathForModule(module_));
    // The plain update stands on the left so that it runs even when the secret couldn't be
    // removed.
    return isRemoved(update(existingDatabase(), sql, arguments)) && isSecretGone;
}

bool UVFSSQLiteStore::removeDataForKey(const UVFSKey& key) {
    return remove(u"delete from UVFS_KV_TABLE where key = ?"_s, {key.key});
}

bool UVFSSQLiteStore::removeAllData() {
    return remove(u"delete from UVFS_KV_TABLE"_s, {});
}

bool UVFSSQLiteStore::together(quint64 options, const std::function<bool()>& writes) {
    const auto inTransaction = [](UlvoDB db, const std::function<bool()>& work) {
        return !db.withRepair([&](UlvoDB& open) -> std::optional<LQError> {
            bool isDone = false;
            const auto result = open.inTransaction([&](UlvoDB&, bool& rollback) {
                isDone = work();
                rollback = !isDone;
            });
            if (isDone || result.error)
                return result.error;
            // The writes only told that they failed.
            auto check = open.execQuery(u"PRAGMA integrity_check(1)"_s).resultSet;
            // The check may stop at the first problem. A sound database gives SQLITE_ABORT, a
            // damaged one SQLITE_CORRUPT, so that withRepair() can tell writes that failed for
            // another reason from damage.
            const bool isSound = check.next() && check.stringForColumnIndex(0) == "ok"_L1;
            return databaseError(isSound ? SQLITE_ABORT : SQLITE_CORRUPT);
        });
    };
    // setData() fetches its databases from the manager too, which keeps one per path; that brings
    // its writes into these transactions.
    auto& manager = UVFSDatabaseManager::sharedManager();
    // The encrypted values are stored before their rows in the plain one.
    return inTransaction(manager.databaseForModule(module_), [&] {
        return options & UVFSEncrypted ? inTransaction(manager.encryptDatabaseForModule(module_), writes)
                                       : writes();
    });
}
