#pragma once

#include <QString>

// Where the storage library keeps things. Each module has one folder of its
// name below the root:
//
//     uvfs.sqlite, uvfs_encrypt.sqlite    its databases
//     files, level_files, stream_files    its file caches
//
// A name that can't be one folder below the root has no path: all functions
// answer a null text for it, as for the name "unknown".
namespace UVFSCacheUtility {

inline const QString defaultModule = QStringLiteral("UVFSDefaultModule");

QString cacheRootDir();
QString moduleCachePathForModule(const QString& module);
QString fileCacheDirPathForModule(const QString& module);
QString levelFileCacheDirPathForModule(const QString& module);
QString streamCacheDirPathForModule(const QString& module);
QString sqliteCachePathForModule(const QString& module);
QString encryptSqliteCachePathForModule(const QString& module);

// Creates a folder that only the user can enter, with its parents.
bool createPrivateDirectory(const QString& path);

} // namespace UVFSCacheUtility
