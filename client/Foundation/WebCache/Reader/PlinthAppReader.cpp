#include "PlinthAppReader.h"

#include "WebCache/Plinth.h"
#include "WebCache/PlinthError.h"

using namespace Qt::StringLiterals;

struct PlinthAppReader::Life {
    std::recursive_mutex mutex; // a callback may end the reader
    bool hasEnded = false;
};

PlinthAppReader::PlinthAppReader(Plinth& plinth, const QString& appName)
    : plinth_(plinth), appName_(appName), life_(std::make_shared<Life>()) {
    plinth_.updates().pauseUpdate(appName);
}

PlinthAppReader::~PlinthAppReader() {
    const auto life = life_;
    const std::lock_guard lock(life->mutex);
    life->hasEnded = true;
    plinth_.updates().resumeUpdate(appName_);
}

std::optional<LQError> PlinthAppReader::whyNot() const {
    if (!plinth_.store().prefixes()->isValidAppName(appName_))
        return plinthError(PlinthReaderInvalidName, u"Invalid app name "_s + appName_);
    const auto app = plinth_.store().app(appName_);
    if (app && app->type() != PlinthAppConfig::PackageApp && app->type() != PlinthAppConfig::MiniApp)
        return plinthError(PlinthReaderUnsupportedType, u"App type of %1 not supported"_s.arg(appName_));
    return {};
}

void PlinthAppReader::load(std::function<void(const std::optional<LQError>&)> loaded) {
    if (const auto error = whyNot())
        return loaded(error);
    const auto update = plinth_.updates().updateApp(appName_);
    if (!update)
        return loaded(findFolder());
    update->finally([this, life = life_, loaded](const QZVOperation& finished) -> QZVOperation::Result {
        const std::lock_guard lock(life->mutex);
        if (!life->hasEnded)
            loaded(finished.succeeded() ? findFolder() : finished.error());
        return {};
    });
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
    if (!fileExistsAtPath(path) || !file.open(QFile::ReadOnly))
        return {};
    PlinthStore& store = plinth_.store();
    store.statistics.access(appName_, store.common.currentConfig()->packageAccessInterval);
    return file.readAll();
}
