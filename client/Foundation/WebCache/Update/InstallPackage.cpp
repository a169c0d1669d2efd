/*
 * Moves an unpacked package to its place and updates the configuration, or undoes the move when
 * that fails. The exclusive lock on installedFiles keeps readers out until folder, configuration
 * and cached list agree. Old folders are deleted after it is released, so that readers needn't
 * wait for that.
 */
#include "InstallPackage.h"

#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"

#include <QDir>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>

using namespace Qt::StringLiterals;

namespace {

// A rename and no copy: both paths must lie on one file system, otherwise it fails.
bool move(const QString& from, const QString& to, unsigned flags) {
    return renameat2(AT_FDCWD, QFile::encodeName(from).constData(), AT_FDCWD,
                     QFile::encodeName(to).constData(), flags) == 0;
}

LQError copyFailed() {
    return plinthError(PlinthCopyFailed, qt_error_string(errno));
}

} // namespace

std::optional<LQError> installPackage(PlinthStore& store, const PlinthAppConfig& app, const QString& folder,
                                      const PlinthPackageConfigMeta::Change& change) {
    const QString appPath = store.appPath(app);
    const QString place = appPath + u'/' + app.version;
    QDir().mkpath(appPath);
    std::unique_lock lock(store.installedFiles);
    // The same version again: the two change places in one step.
    const unsigned way = QFile::exists(place) ? RENAME_EXCHANGE : RENAME_NOREPLACE;
    if (!move(folder, place, way))
        return copyFailed();
    // On failure the same flag undoes the move: a second exchange gives both folders their old
    // places, and a plain move goes back.
    if (!store.packages.updateSync(change)) {
        const LQError error = plinthError(PlinthCopyFailed, u"Copy file failed"_s);
        (void)move(place, folder, way);
        return error;
    }
    // Still under the lock, or a reader could check the new files against the old list.
    store.resources.removeCache(app.name);
    lock.unlock();
    removeOtherVersions(appPath, app.version);
    QDir(store.files.appPath(app.name, !app.isPlinth1())).removeRecursively(); // when its kind changed
    // After an exchange this folder holds the replaced version.
    if (way == RENAME_EXCHANGE)
        QDir(folder).removeRecursively();
    return {};
}

void removeOtherVersions(const QString& appPath, const QString& version) {
    // Without NoDotAndDotDot the loop would delete the parent folder too.
    for (const QString& other : QDir(appPath).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot)) {
        if (other != version)
            QDir(appPath + u'/' + other).removeRecursively();
    }
}
