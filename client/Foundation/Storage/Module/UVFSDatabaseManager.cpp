#include "UVFSDatabaseManager.h"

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

// The engine gives its companion files the database's mode.
void createPrivateFile(const QString& path) {
    QFile file(path);
    if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly, QFile::ReadOwner | QFile::WriteOwner))
        file.close();
}

UlvoDB openDatabase(const QString& path, const QString& key, std::optional<LQError>& error) {
    UVFSCacheUtility::createPrivateDirectory(QFileInfo(path).path());
    createPrivateFile(path);
    UlvoDB db(path, schemaVersion, key, [&](const auto& failure, int, int) { error = failure; });
    if (db.isOpen())
        error = db.execBatchUpdate(key.isEmpty() ? plainTables : encryptedTables).error;
    return error ? UlvoDB() : db;
}

// Nothing can be stored in a damaged database, nor in one whose key is lost.
bool isLost(const std::optional<LQError>& error) {
    constexpr int damaged = 11;
    constexpr int notADatabase = 26; // also what the engine says to a wrong key
    return error && (error->code == damaged || error->code == notADatabase);
}

// A lost database is kept beside the new one, with its log.
void setAside(const QString& path) {
    for (const char* companion : {"", "-wal", "-shm"}) {
        const QString kept = path + ".bad" + companion;
        QFile::remove(kept);
        QFile::rename(path + companion, kept);
    }
}

} // namespace

UVFSDatabaseManager& UVFSDatabaseManager::sharedManager() {
    static UVFSDatabaseManager manager;
    return manager;
}

UlvoDB UVFSDatabaseManager::database(const QString& path, const QString& key) {
    if (path.isEmpty())
        return {};
    const std::lock_guard lock(mutex);
    UlvoDB& db = databases[path];
    if (db.isOpen() && QFile::exists(path))
        return db;
    db = {};
    std::optional<LQError> error;
    db = openDatabase(path, key, error);
    if (isLost(error)) {
        setAside(path);
        error.reset();
        db = openDatabase(path, key, error);
    }
    if (error)
        qWarning().noquote() << "UlvoVfsDBSDK - 初始化数据库失败 :" << error->message;
    db.setDBLogger(logger);
    return db;
}

void UVFSDatabaseManager::setLogger(std::weak_ptr<UVFSLoggerProtocol> newLogger) {
    const std::lock_guard lock(mutex);
    logger = std::move(newLogger);
}

UlvoDB UVFSDatabaseManager::databaseForModule(const QString& module) {
    return database(UVFSCacheUtility::sqliteCachePathForModule(module), {});
}

UlvoDB UVFSDatabaseManager::encryptDatabaseForModule(const QString& module) {
    return database(UVFSCacheUtility::encryptSqliteCachePathForModule(module),
                    module + u'_' + platform::machineIdentifier());
}

UlvoDB UVFSDatabaseManager::existingDatabaseForModule(const QString& module) {
    return QFile::exists(UVFSCacheUtility::sqliteCachePathForModule(module)) ? databaseForModule(module)
                                                                             : UlvoDB();
}

UlvoDB UVFSDatabaseManager::existingEncryptDatabaseForModule(const QString& module) {
    return QFile::exists(UVFSCacheUtility::encryptSqliteCachePathForModule(module))
               ? encryptDatabaseForModule(module)
               : UlvoDB();
}

bool UVFSDatabaseManager::removeModule(const QString& module) {
    const std::lock_guard lock(mutex); // nobody opens a database in a folder that is half gone
    databases.remove(UVFSCacheUtility::sqliteCachePathForModule(module));
    databases.remove(UVFSCacheUtility::encryptSqliteCachePathForModule(module));
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    if (folder.isEmpty() || QDir(folder).removeRecursively())
        return true;
    qWarning().noquote() << "UlvoVfsSDK - 缓存删除失败 :" << module;
    return false;
}
