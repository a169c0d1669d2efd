/*
 * Reads the files of one app from its installed package after bringing it up to date. load()
 * checks the name and has updates() fetch the app; when that ends, finish() records the outcome
 * and findFolder() fixes the folder for later reads. The mutex in Life guards the load against
 * background callbacks and the reader's end. Reads find nothing until a load has succeeded.
 */
#include "PlinthAppReader.h"

#include "Base/Core/LQLogFactory.h"
#include "WebCache/Plinth.h"
#include "WebCache/PlinthError.h"

using namespace Qt::StringLiterals;

// Held by load()'s steps too, so that mutex and flag outlive a reader destroyed before they run.
struct PlinthAppReader::Life {
    std::recursive_mutex mutex; // a callback may end the reader
    bool hasEnded = false;
};

static std::optional<LQError> whyNot(const PlinthStore& store, const QString& appName) {
    if (!store.prefixes()->isValidAppName(appName))
        return plinthError(PlinthReaderInvalidName, u"Invalid app name "_s + appName);
    // A valid name without an app passes: its type isn't known yet, and load() may fetch it.
    const auto app = store.app(appName);
    if (app && app->type() != PlinthAppConfig::PackageApp && app->type() != PlinthAppConfig::MiniApp)
        return plinthError(PlinthReaderUnsupportedType, u"App type of %1 not supported"_s.arg(appName));
    return {};
}

PlinthAppReader::PlinthAppReader(Plinth& plinth, const QString& appName)
    : plinth_(plinth), appName_(appName), life_(std::make_shared<Life>()) {
    plinth_.updates().pauseUpdate(appName);
}

PlinthAppReader::~PlinthAppReader() {
    const auto life = life_;
    // Waits for a callback running on another thread; later ones see the flag and leave the
    // members alone.
    const std::lock_guard lock(life->mutex);
    life->hasEnded = true;
    plinth_.updates().resumeUpdate(appName_);
}

bool PlinthAppReader::canHandleName(Plinth& plinth, const QString& appName) {
    const auto error = whyNot(plinth.store(), appName);
    if (error)
        LQLog(u"Plinth"_s,
              (error->code == PlinthReaderInvalidName ? u"Plinth: Not a valid app name: "_s
                                                      : u"Plinth: Not PackageApp or MiniApp: "_s) +
                  appName,
              LQLogWarn);
    return !error;
}

void PlinthAppReader::load(std::function<void(const std::optional<LQError>&)> loaded) {
    const auto life = life_;
    QZVOperation::Ptr update;
    {
        const std::lock_guard lock(life->mutex);
        // A second call during the update joins it; one after the load gets the stored result.
        if (!hasLoaded_ && !update_) {
            const auto error = whyNot(plinth_.store(), appName_);
            update_ = error ? nullptr : plinth_.updates().updateApp(appName_);
            // No operation means an error or nothing to fetch; without an error finish() looks for
            // what is installed.
            if (!update_)
                finish(error);
        }
        update = hasLoaded_ ? nullptr : update_;
    }
    if (!update)
        return loaded(std::optional(error_));
    // finally() also runs after a failure or cancellation, so `loaded` hears of those too.
    update->finally([this, life, loaded](const QZVOperation& finished) -> QZVOperation::Result {
        const std::lock_guard lock(life->mutex);
        if (life->hasEnded)
            return {};
        // With several callers waiting, the first step to run finishes the load and the rest just
        // report.
        if (!hasLoaded_) {
            times_ = finished.value().toMap();
            finish(finished.error());
        }
        // A copy, because error_ dies with the reader if the callback destroys it; no member may
        // be touched afterwards.
        loaded(std::optional(error_)); // which may end the reader
        return {};
    });
}

void PlinthAppReader::finish(const std::optional<LQError>& error) {
    error_ = error ? error : findFolder();
    if (error_)
        LQLog(u"Plinth"_s, u"Plinth: Load %1 failed: %2"_s.arg(appName_, error_->message), LQLogError);
    else
        LQLog(u"Plinth"_s, u"Plinth: Load %1 success"_s.arg(appName_), LQLogInfo);
    hasLoaded_ = true;
}

double PlinthAppReader::progress() const {
    const std::lock_guard lock(life_->mutex);
    return hasLoaded_ ? 1 : update_ ? update_->progress() : 0;
}

std::optional<LQError> PlinthAppReader::findFolder() {
    const auto app = plinth_.store().app(appName_);
    if (!app || !app->isInstalled())
        return plinthError(PlinthReaderInstallFailed, u"App %1 install failed"_s.arg(appName_));
    const QString folder = plinth_.store().appInnerPath(*app);
    if (!QFile::exists(folder))
        return plinthError(PlinthReaderFolderMissing, u"File not found: "_s + folder);
    appInnerPath_ = folder;
    return {};
}

bool PlinthAppReader::fileExistsAtPath(const QString& path) const {
    return !appInnerPath_.isEmpty() && isSafeRelativePath(path) && QFile::exists(appInnerPath_ + u'/' + path);
}

std::optional<QByteArray> PlinthAppReader::contentsAtPath(const QString& path) const {
    QFile file(appInnerPath_ + u'/' + path);
    // Constructing the QFile opens nothing; the path is checked first.
    if (!fileExistsAtPath(path) || !file.open(QFile::ReadOnly))
        return {};
    PlinthStore& store = plinth_.store();
    store.statistics.access(appName_, store.common.currentConfig()->packageAccessInterval);
    return file.readAll();
}
