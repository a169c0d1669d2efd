/*
 * Deletes folders below the application support directory on the global thread pool, so that the
 * caller doesn't wait for the disk. One entry point moves a folder aside first and deletes it
 * afterwards; the other deletes it in place, together with the modules' storage, and brings the
 * result back to the main thread for a toast.
 */
#include "CacheCleaning.h"

#include "Storage/LQStorage.h"
#include "Widgets/HUD/LQToast.h"
#include "Widgets/Image/LQImageLoader.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"

#include <QDir>
#include <QThreadPool>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

const QString filesOfOneRun = u"Caches"_s;

QDir support() {
    return QDir(platform::paths::clientApplicationSupport());
}

// What isn't there is cleared.
bool remove(const QString& folder) {
    return !QFileInfo::exists(folder) || QDir(folder).removeRecursively();
}

bool clearModules() {
    bool cleared = true;
    const QDir modules(support().filePath(u"UVFSStorage"_s));
    // A failure is remembered but doesn't end the loop, so the remaining modules get their turn.
    for (const QString& module : modules.entryList({u"favorite.*"_s}, QDir::Dirs))
        cleared &= LQStorage::removeStorageForName(module);
    return cleared;
}

} // namespace

void CacheCleaning::beginNewRun() {
    // Renaming is done at once, whoever writes next gets a new folder; deleting takes its time.
    const QString old = filesOfOneRun + u'.' + QUuid::createUuid().toString(QUuid::WithoutBraces);
    support().rename(filesOfOneRun, old);
    QThreadPool::globalInstance()->start([] {
        // Takes every folder that was moved aside, also those an earlier run didn't finish
        // deleting. The dot in the pattern keeps the new folder out.
        for (const QString& left : support().entryList({filesOfOneRun + ".*"_L1}, QDir::Dirs))
            remove(support().filePath(left));
    });
}

void CacheCleaning::clearAll() {
    LQImageLoader::sharedInstance().clearDiskCache();
    QThreadPool::globalInstance()->start([] {
        // A single & evaluates both sides, so the modules are cleared even when the folder can't
        // be removed.
        const bool cleared = remove(support().filePath(filesOfOneRun)) & clearModules();
        platform::runOnMainThread(
            [cleared] { LQToast::show(cleared ? u"已为你清空缓存"_s : u"清除缓存失败，请稍候再试"_s); });
    });
}
