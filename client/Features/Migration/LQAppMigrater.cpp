/*
 * Brings an earlier folder's data over in two starts. migrateWithCompletion copies the items to
 * names ending in .migrating, creates the marker once all are complete and asks for a relaunch;
 * finish, at the next start, renames the copies into place. The marker decides what the copies are
 * worth: with it finish goes on, without it they are thrown away. A stored state keeps later
 * starts from searching again.
 */
#include "LQAppMigrater.h"

#include "Base/Utils/CopyFile.h"
#include "Storage/LQStorage.h"
#include "Widgets/HUD/LQProgressHUD.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/Paths.h"

#include <QApplication>
#include <QDir>
#include <QProcess>
#include <QTimer>

#include <filesystem>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
namespace fs = std::filesystem;

namespace {

enum State { NotExamined = 0, NothingToCopy = 1, Copied = 2, Finished = 3 };

const QStringList items{u"UVFSStorage/account"_s, u"UVFSStorage/settings"_s, u"UVFSStorage/player"_s,
                        u"DataBase"_s};

QString ownFolder() {
    return platform::paths::clientApplicationSupport() + u'/';
}

QString earlierFolder() {
    return platform::paths::applicationSupport() + u"/com.pelora.client/"_s;
}

QString copyOf(const QString& item) {
    return ownFolder() + item + u".migrating"_s;
}

// There when all copies are whole, until the client lives on them.
QString marker() {
    return ownFolder() + u"migration.ready"_s;
}

void removeCopies() {
    for (const QString& item : items)
        QDir(copyOf(item)).removeRecursively();
}

std::error_code copyFolder(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::create_directory(to, from, error); // with its permissions
    if (error)
        return error;
    for (fs::directory_iterator entry(from, error), end; !error && entry != end; entry.increment(error)) {
        const fs::path place = to / entry->path().filename();
        const bool isFolder = entry->is_directory(error);
        if (const std::error_code failed =
                isFolder ? copyFolder(*entry, place) : copyFile(*entry, place, CopyEnd::OnDisk))
            return failed;
    }
    // Not always success: a failed increment ends the loop and leaves its code here.
    return error;
}

bool copyItems() {
    for (const QString& item : items) {
        const QString copy = copyOf(item);
        QDir(copy).removeRecursively();
        // copyFolder makes just one level, so the parent, such as UVFSStorage for
        // UVFSStorage/account.migrating, has to be there first.
        QDir().mkpath(QFileInfo(copy).path());
        if (copyFolder(QFile::encodeName(earlierFolder() + item).toStdString(),
                       QFile::encodeName(copy).toStdString()))
            return false;
    }
    return true;
}

LQStorage store() {
    return LQStorage::storageForName(u"migrate"_s); // not among the items: it stays
}

bool setState(State state) {
    return store().setObject(int(state), u"70500"_s);
}

// With the marker, the next start takes the copies; without it, all begins anew.
bool prepare() {
    QFile ready(marker());
    // The marker is created last, so that a crash during copying leaves copies without it, which
    // finish removes.
    if (copyItems() && ready.open(QIODevice::WriteOnly))
        return true;
    removeCopies();
    return false;
}

} // namespace

void LQAppMigrater::finish() {
    if (!QFile::exists(marker()))
        return removeCopies();
    // Whatever a crash leaves undone, the next start does.
    for (const QString& item : items) {
        const QString place = ownFolder() + item, backup = place + u".bak"_s;
        // No copy left means that an earlier, interrupted run has already put this item in place.
        if (!QFile::exists(copyOf(item)))
            continue;
        // A backup beside a copy means that an earlier run stopped between the two renames. What
        // stands at place has appeared since then, so it goes, and the backup with the original is
        // kept.
        if (QFile::exists(backup))
            QDir(place).removeRecursively();
        else if (QFile::exists(place) && !QDir().rename(place, backup))
            return;
        if (!QDir().rename(copyOf(item), place))
            return;
    }
    // The state is stored before the marker goes: the other way round, a crash in between would
    // make migrateWithCompletion start all over.
    if (setState(Copied))
        QFile::remove(marker());
}

void LQAppMigrater::migrateWithCompletion(const std::function<void(bool)>& completion,
                                          const std::function<void(std::chrono::milliseconds)>& relaunch) {
    const auto answer = [completion](bool migrated) {
        if (completion)
            completion(migrated);
    };
    const int state = store().objectForKey(u"70500"_s).toInt();
    if (state == Copied) {
        LQToast::show(u"欢迎使用新版本！"_s);
        setState(Finished);
    }
    // A marker without a state means that copies wait for the next start, so they aren't made
    // again.
    if (state > NotExamined || QFile::exists(marker()))
        return answer(false);
    const bool complete =
        ownFolder() != earlierFolder() &&
        std::ranges::all_of(items, [](const QString& item) { return QFile::exists(earlierFolder() + item); });
    if (!complete) {
        // This settles it for later starts. A failed copy, in contrast, stores nothing, so the
        // next start tries once more.
        setState(NothingToCopy);
        return answer(false);
    }
    bool copied = false;
    // The handlers hold copied by reference, so the modal call must not return before both have
    // run.
    LQProgressHUD::hudWithImage({}, u"检测到老版本，正在迁移数据\n请稍候..."_s)
        ->beginModalWithHandler(
            [&] { copied = prepare(); },
            [&] {
                if (!copied)
                    return answer(false);
                LQProgressHUD::hudWithImage({}, u"迁移完成，即将重启应用..."_s)->showAnimated(true);
                answer(true);
                relaunch(1500ms);
            });
}

void LQAppMigrater::relaunchAppAfterDelay(std::chrono::milliseconds delay) {
    // Only when it quits by this: a listener who quits earlier doesn't want it back.
    QTimer::singleShot(delay, qApp, [] {
        // The path goes in as $1 (sh is $0), so spaces in it do no harm; the sleep gives this
        // instance time to quit first.
        QProcess::startDetached(
            u"/bin/sh"_s, {u"-c"_s, u"sleep 1; exec \"$1\""_s, u"sh"_s, QApplication::applicationFilePath()});
        QApplication::quit();
    });
}
