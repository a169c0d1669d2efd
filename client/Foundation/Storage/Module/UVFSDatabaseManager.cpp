/*
 * Hands out the plain and the encrypted database of a module, opening each file at the first
 * request and keeping it open by path. The public calls work out path and key and pass through
 * database(), which opens, rebuilds and adds the tables as the purpose allows. One mutex covers
 * the table of open databases, the logger and the removal of a folder.
 */
#include "UVFSDatabaseManager.h"

#include "Storage/Database/Rebuild.h"
#include "UVFSCacheUtility.h"

#include "platform/MachineIdentifier.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr int schemaVersion = 1;

constexpr auto plainTables = R"(
create table if not exists UVFS_KV_TABLE (key text, value blob, encrypt integer, size integer, time integer, extended_data blob, primary key(key));
create table if not exists UVFS_FIlE_INDEX_TABLE (key text, filename text, encrypt integer, file_md5 text, size integer, time integer, extended_data blob, primary key(key));
create table if not exists UVFS_LEVEL_FIlE_INDEX_TABLE (key text, extend_key text, filename text, encrypt integer, file_md5 text, size integer, time integer, extended_data blob, primary key(key, extend_key));)"_L1;
constexpr auto encryptedTables =
    "create table if not exists UVFS_KV_TABLE (key text, value blob, primary key(key));"_L1;

// Nothing can be stored in a damaged database, nor in one whose key is lost. Under a
// key, damage to the first page looks the same.
bool isUnderAnotherKey(const LQError& error, const QString& key) {
    constexpr int notADatabase = 26;
    // Without a key neither code can mean a wrong one, so a plain file that isn't a database is
    // judged by isDamage() instead.
    return !key.isEmpty() && (error.code == notADatabase || error.code == DatabaseVersionTooLow);
}

} // namespace

UVFSDatabaseManager& UVFSDatabaseManager::sharedManager() {
    static UVFSDatabaseManager manager;
    return manager;
}

UlvoDB UVFSDatabaseManager::database(const QString& path, const QString& key, Purpose purpose) {
    if (path.isEmpty() || (purpose == Reading && !QFile::exists(path)))
        return {};
    const std::lock_guard lock(mutex_);
    auto& [db, hasTables] = databases_[path];
    std::optional<LQError> error;
    // An open handle isn't enough: when the file was deleted beneath it, writes would go nowhere,
    // so it is opened anew and its tables count as missing.
    if (!db.isOpen() || !QFile::exists(path)) {
        db = {};
        hasTables = false;
        if (purpose == Writing)
            UVFSCacheUtility::createPrivateDirectory(QFileInfo(path).path());
        const auto open = [&] {
            error.reset();
            db = UlvoDB(
                path, schemaVersion, key, [&](const auto& failure, auto&, int, int) { error = failure; },
                logger_);
        };
        open();
        // With a key, code 26 on a read leaves the file alone, while on a write the file is given
        // up and rebuilt, as nothing could be stored in it. Other damage is rebuilt for both
        // purposes.
        const bool isLost =
            error && (isUnderAnotherKey(*error, key) ? purpose == Writing : isDamage(int(error->code)));
        if (isLost && rebuildDatabase(path, schemaVersion, key.toUtf8()) == 0)
            open();
    }
    // Reading makes no tables, so hasTables stays false until the first write. A failed attempt
    // leaves it false too, and the next write tries again.
    if (db.isOpen() && purpose == Writing && !hasTables) {
        error = db.withRepair([&](UlvoDB& open) {
            return open.execBatchUpdate(key.isEmpty() ? plainTables : encryptedTables).error;
        });
        hasTables = !error;
    }
    if (error)
        qWarning().noquote() << "UlvoVfsDBSDK - 初始化数据库失败 :" << error->message;
    return error ? UlvoDB() : db;
}

UlvoDB UVFSDatabaseManager::plainDatabase(const QString& module, Purpose purpose) {
    return database(UVFSCacheUtility::sqliteCachePathForModule(module), {}, purpose);
}

UlvoDB UVFSDatabaseManager::encryptedDatabase(const QString& module, Purpose purpose) {
    return database(UVFSCacheUtility::encryptSqliteCachePathForModule(module),
                    module + u'_' + platform::machineIdentifier(), purpose);
}

void UVFSDatabaseManager::setLogger(std::weak_ptr<UVFSLoggerProtocol> newLogger) {
    const std::lock_guard lock(mutex_);
    logger_ = std::move(newLogger);
}

UlvoDB UVFSDatabaseManager::databaseForModule(const QString& module) {
    return plainDatabase(module, Writing);
}

UlvoDB UVFSDatabaseManager::encryptDatabaseForModule(const QString& module) {
    return encryptedDatabase(module, Writing);
}

UlvoDB UVFSDatabaseManager::existingDatabaseForModule(const QString& module) {
    return plainDatabase(module, Reading);
}

UlvoDB UVFSDatabaseManager::existingEncryptDatabaseForModule(const QString& module) {
    return encryptedDatabase(module, Reading);
}

bool UVFSDatabaseManager::removeModule(const QString& module) {
    const std::lock_guard lock(mutex_); // nobody opens a database in a folder that is half gone
    databases_.remove(UVFSCacheUtility::sqliteCachePathForModule(module));
    databases_.remove(UVFSCacheUtility::encryptSqliteCachePathForModule(module));
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    // An empty path must end here: QDir takes it for the working directory and would delete that.
    // A folder that doesn't exist counts as removed.
    if (folder.isEmpty() || QDir(folder).removeRecursively())
        return true;
    qWarning().noquote() << "UlvoVfsSDK - 缓存删除失败 :" << module;
    return false;
}
