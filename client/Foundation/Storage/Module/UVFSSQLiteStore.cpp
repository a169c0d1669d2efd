#include "UVFSSQLiteStore.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include "Storage/Performance/UVFSPerformanceLogger.h"

#include <QDateTime>
#include <QFile>

using namespace Qt::StringLiterals;
using Performance = UVFSPerformanceLogger;

UVFSSQLiteStore::UVFSSQLiteStore(const QString& module) : UVFSStore(module, "UVFS_KV_TABLE"_L1, "key"_L1) {}

UlvoDB UVFSSQLiteStore::existingEncryptDatabase() const {
    return UVFSDatabaseManager::sharedManager().existingEncryptDatabaseForModule(module);
}

std::optional<QByteArray> UVFSSQLiteStore::dataForKey(const UVFSKey& key, std::optional<LQError>& error) {
    std::optional<QByteArray> value;
    bool isEncrypted = false;
    if (UlvoDB db = existingDatabase(); db.isOpen()) {
        const Performance::Step step(Performance::IOCost);
        auto result = db.execQuery(u"select value, encrypt from UVFS_KV_TABLE where key = ?"_s, {key.key});
        if (result.resultSet.next()) {
            isEncrypted = result.resultSet.longForColumnIndex(1) & UVFSEncrypted;
            value = result.resultSet.dataForColumnIndex(0);
        } else if (result.error || result.resultSet.lastError()) {
            error = UVFSStore::error(-3001, u"数据库缓存读取失败"_s);
        }
    }
    if (isEncrypted) {
        const Performance::Step step(Performance::EncryptCost);
        auto rows = existingEncryptDatabase()
                        .execQuery(u"select value from UVFS_KV_TABLE where key = ?"_s, {key.key})
                        .resultSet;
        value = rows.next() ? std::optional(rows.dataForColumnIndex(0)) : std::nullopt;
    }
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
        if (manager.databaseForModule(module)
                .execUpdate(sql, {key.key, data, options, data.size(), now})
                .error)
            return error(-3003, u"数据库缓存存储失败"_s);
        return {};
    }
    // The value first: a row that points to nothing would hide what was there.
    const auto sql = u"insert or replace into UVFS_KV_TABLE (key, value) values (?, ?)"_s;
    const auto row = u"insert or replace into UVFS_KV_TABLE (key, encrypt, size, time) values (?, ?, ?, ?)"_s;
    const bool isStored = Performance::timed(Performance::EncryptCost, [&] {
        return !manager.encryptDatabaseForModule(module).execUpdate(sql, {key.key, data}).error;
    });
    const Performance::Step step(Performance::IOCost);
    if (!isStored ||
        manager.databaseForModule(module).execUpdate(row, {key.key, options, data.size(), now}).error)
        return error(-3002, u"数据库缓存加密存储失败"_s);
    return {};
}

bool UVFSSQLiteStore::remove(const QString& sql, const QVariantList& arguments) {
    // Both in any case: without its row in the plain one a secret can't be read,
    // and a later plain value may have left one behind.
    const bool isSecretGone = !existingEncryptDatabase().execUpdate(sql, arguments).error ||
                              !QFile::exists(UVFSCacheUtility::encryptSqliteCachePathForModule(module));
    return isRemoved(existingDatabase().execUpdate(sql, arguments)) && isSecretGone;
}

bool UVFSSQLiteStore::removeDataForKey(const UVFSKey& key) {
    return remove(u"delete from UVFS_KV_TABLE where key = ?"_s, {key.key});
}

bool UVFSSQLiteStore::removeAllData() {
    return remove(u"delete from UVFS_KV_TABLE"_s, {});
}
