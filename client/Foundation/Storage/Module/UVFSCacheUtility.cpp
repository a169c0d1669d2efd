/*
 * Maps module names to paths below the storage root and creates folders that the owner alone can
 * use. A name that cannot be one folder gives a null path, also from the functions for the files
 * and databases inside it, so callers have to check. Building a path creates nothing;
 * createPrivateDirectory() does that.
 */
#include "UVFSCacheUtility.h"

#include "platform/Paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

// The name becomes one folder below the root; with a slash or as ".." it would lead elsewhere.
bool isFolderName(const QString& module) {
    return !module.isEmpty() && module != "unknown"_L1 && module != "."_L1 && module != ".."_L1 &&
           !module.contains(u'/') && !module.contains(QChar(u'\0'));
}

QString pathInModule(const QString& module, QLatin1StringView name) {
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    // Without this check a null folder would give "/files", a path at the root of the disk.
    return folder.isNull() ? QString() : folder + u'/' + name;
}

} // namespace

QString UVFSCacheUtility::cacheRootDir() {
    return platform::paths::clientApplicationSupport() + "/UVFSStorage"_L1;
}

QString UVFSCacheUtility::moduleCachePathForModule(const QString& module) {
    return isFolderName(module) ? cacheRootDir() + u'/' + module : QString();
}

QString UVFSCacheUtility::fileCacheDirPathForModule(const QString& module) {
    return pathInModule(module, "files"_L1);
}

QString UVFSCacheUtility::levelFileCacheDirPathForModule(const QString& module) {
    return pathInModule(module, "level_files"_L1);
}

QString UVFSCacheUtility::streamCacheDirPathForModule(const QString& module) {
    return pathInModule(module, "stream_files"_L1);
}

QString UVFSCacheUtility::sqliteCachePathForModule(const QString& module) {
    return pathInModule(module, "uvfs.sqlite"_L1);
}

QString UVFSCacheUtility::encryptSqliteCachePathForModule(const QString& module) {
    return pathInModule(module, "uvfs_encrypt.sqlite"_L1);
}

bool UVFSCacheUtility::createPrivateDirectory(const QString& path) {
    const QDir folder(path);
    if (folder.exists())
        return true;
    // The client's own folders get the narrow mode, those of the desktop stay as they are.
    const QString parent = QFileInfo(path).path();
    // Climbs until a folder exists, then creates on the way back: for a/b/c with only a present, b
    // is made before c.
    if (path == platform::paths::clientApplicationSupport() ? !QDir().mkpath(parent)
                                                            : !createPrivateDirectory(parent))
        return false;
    // mkdir() also fails when another thread or process was faster; the folder is there then,
    // which counts as success.
    return QDir().mkdir(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner) || folder.exists();
}
