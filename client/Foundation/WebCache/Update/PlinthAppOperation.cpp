#include "PlinthAppOperation.h"

#include "Base/Core/LQLogFactory.h"
#include "InstallPackage.h"
#include "MergeIncrement.h"
#include "PackageUrl.h"
#include "PlinthCleanUpManager.h"
#include "PlinthEncryption.h"
#include "WebCache/Config/PlinthConfigUpdater.h"
#include "WebCache/Files/Unzip.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/Operation/QZVDownloadTask.h"
#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"

#include <QDir>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QFileInfo>

#include <filesystem>

using namespace Qt::StringLiterals;

// What the package's own list doesn't name: in an increment, the installed one's may.
static void removeUnlisted(const PlinthResource& list, const QString& folder) {
    const QStringList own{QZVPackageFile::resourceList(folder), QZVPackageFile::appInfo(folder)};
    for (QDirIterator each(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         each.hasNext();) {
        const QString path = each.next();
        if (!own.contains(path) && !list.getResourceInfo(path.mid(folder.size() + 1)))
            QFile::remove(path);
    }
}

AppWork appWork(const std::optional<PlinthAppConfig>& app, bool updateImmediately, bool isValidAppName) {
    if (!app)
        return updateImmediately && isValidAppName ? AppWork::Update : AppWork::Skip;
    if (app->isDeleted())
        return AppWork::Delete;
    if (app->status == PlinthAppConfig::Ignored)
        return app->installedSeq != 0 ? AppWork::Clean : AppWork::Skip;
    return app->seq > app->installedSeq || app->installedSeq == 0 || app->isDamaged ? AppWork::Update
                                                                                    : AppWork::Skip;
}

PlinthAppOperation::Outcome PlinthAppOperation::run(const Request& request, const std::stop_token& stop,
                                                    const std::function<void(double)>& progress) {
    auto app = store_.app(request.appName);
    Outcome outcome{
        appWork(app, request.updateImmediately, store_.prefixes()->isValidAppName(request.appName))};
    switch (outcome.work) {
    case AppWork::Update:
        if (!app || app->seq == 0) {
            const auto record = updater_.downloadAppConfig(request.appName, PlinthConfigDefaultVersion, stop);
            if (const auto* const error = std::get_if<LQError>(&record)) {
                outcome.error = *error;
                break;
            }
            (void)store_.packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
                builder.mergeAppConfig(std::get<PlinthAppConfig>(record));
            });
            app = store_.app(request.appName);
        }
        if (!app) {
            outcome.error = plinthError(PlinthConfigNotFound, u"Config not found: "_s + request.appName);
        } else if (!request.updateImmediately && !checkUpdateStatus(*app)) {
            outcome.isValid = false;
        } else {
            app->isDamaged |= !QFile::exists(store_.appInnerPath(*app)); // nothing to add changes to
            PlinthAppUpdateMonitorInfo record{
                .appName = app->name, .seq = app->seq, .isIncr = app->isIncrement()};
            outcome.error = record.error = updateApp(*app, record, stop, progress);
            outcome.downloadTime = record.downloadTime / 1000;
            outcome.unzipTime = record.unzipTime / 1000;
            report(*app, record);
        }
        break;
    case AppWork::Clean:
    case AppWork::Delete:
        outcome.error = remove(*app);
        break;
    case AppWork::Skip:
        break;
    }
    if (outcome.error)
        LQLog(u"Plinth"_s, u"Plinth: Update %1 failed: %2"_s.arg(request.appName, outcome.error->message),
              LQLogWarn);
    return outcome;
}

bool PlinthAppOperation::checkUpdateStatus(const PlinthAppConfig& app) {
    if (!store_.isReachable() || (app.priority() != PlinthAppConfig::alwaysDownloadPriority &&
                                  store_.common.currentConfig()->isDisableInstall()))
        return false;
    if (cleanUp_.canInstall(app))
        return true;
    store_.packages.update([name = app.name](PlinthPackageConfigBuilder& builder) {
        const auto found = builder.config.apps.find(name);
        if (found == builder.config.apps.end())
            return;
        found->status = PlinthAppConfig::Ignored;
        if (found->isOptional) {
            found->version = u"0"_s;
            found->seq = 0;
        }
    });
    return false;
}

void PlinthAppOperation::report(const PlinthAppConfig& app, PlinthAppUpdateMonitorInfo record) const {
    if (!record.error && app.publishTime > 0) {
        const auto published = double(updater_.serverIntervalToLocal(app.publishTime));
        record.publishTime = QZVUtils::now() * 1000 - published;
        record.notificationTime = app.notificationTime - published;
        record.online = published >= store_.activeTime * 1000;
    }
    record.commit();
}

std::optional<LQError> PlinthAppOperation::updateApp(const PlinthAppConfig& app,
                                                     PlinthAppUpdateMonitorInfo& record,
                                                     const std::stop_token& stop,
                                                     const std::function<void(double)>& progress) {
    QElapsedTimer all, step;
    all.start();
    step.start();
    const auto common = store_.common.currentConfig();
    const QString url = packageUrl(app, *common, store_.settings);
    if (url.isEmpty())
        return plinthError(PlinthInvalidZipUrl, u"Invalid zip url: "_s + url);
    if (app.preview)
        store_.packages.update([name = app.name](PlinthPackageConfigBuilder& builder) {
            if (const auto found = builder.config.apps.find(name); found != builder.config.apps.end())
                found->preview = false;
        });
    const auto folder = store_.files.tempFolder();
    if (!folder->isValid())
        return plinthError(PlinthTempPathFailed, folder->errorString());

    constexpr double downloadShare = 0.8;
    const QString download = store_.files.partPath(url);
    const QByteArray referer = packageEncryption(app, *common, store_.settings) ? "qzv_img" : "plinth_app";
    const TransferResult result = QZVDownloadTask{
        QUrl(url), referer, download, [progress](double done) {
            progress(done * downloadShare);
        }}.run(stop);
    record.downloadTime = double(step.restart());
    if (stop.stop_requested())
        return operationCancelled();
    if (result.error)
        return plinthError(PlinthDownloadFailed, u"Download %1 failed%2"_s.arg(url, result.error->message));
    if (!result.whole)
        return plinthError(PlinthZipNotFound,
                           u"Downloaded zip not found: %1, %2"_s.arg(url, QString::number(result.status)));
    if (QFileInfo(download).size() == 0)
        return plinthError(PlinthEmptyZip, u"Download empty zip, %1, status code: %2"_s.arg(
                                               url, QString::number(result.status)));
    const QString package = folder->filePath(u"package"_s);
    auto error = unpack(app, download, package);
    record.unzipTime = double(step.elapsed());
    QFile::remove(download); // whole, but perhaps damaged: never gone on with
    if (!error)
        error = install(app, package, url, record, stop);
    if (!error)
        record.updateTime = double(all.elapsed());
    progress(1);
    return error;
}

std::optional<LQError> PlinthAppOperation::unpack(const PlinthAppConfig& app, const QString& download,
                                                  const QString& folder) {
    QDir().mkpath(folder);
    if (packageEncryption(app, *store_.common.currentConfig(), store_.settings) == 0)
        return unzip(download, folder);
    QFile picture(download);
    if (!picture.open(QFile::ReadOnly))
        return plinthError(PlinthUnzipOpenFailed, picture.errorString());
    const auto archive = PlinthEncryption::decryptTypeA(picture.readAll(), app);
    if (const auto* const error = std::get_if<LQError>(&archive))
        return *error;
    const QString path = folder + u".zip"_s;
    QFile file(path);
    const auto& content = std::get<QByteArray>(archive);
    if (!file.open(QFile::WriteOnly) || file.write(content) != content.size() || !file.flush())
        return plinthError(PlinthUnzipOpenFailed, file.errorString());
    return unzip(path, folder);
}

std::optional<LQError> PlinthAppOperation::install(const PlinthAppConfig& app, const QString& folder,
                                                   const QString& url, PlinthAppUpdateMonitorInfo& record,
                                                   const std::stop_token& stop) {
    QElapsedTimer step;
    step.start();
    // Only an installation has a second list. Here it could vouch for files of any other package.
    QFile::remove(QZVPackageFile::incrementList(folder));
    const PlinthResource resource(folder, app.name, app.seq, store_.signature);
    if (const auto error = resource.verifyResources(folder))
        return error;
    record.verifyTime = double(step.restart());
    PlinthAppInfo info;
    if (const QString path = QZVPackageFile::appInfo(folder); QFile::exists(path)) {
        const auto content =
            QFileInfo(path).size() <= QZVPackageFile::maxListSize ? readJsonObject(path) : std::nullopt;
        if (!content)
            return plinthError(PlinthAppInfoNotJson, u"Deserialization app-info.gsc failed: "_s + url);
        QZVSerializable::fill(info, *content);
        if (info.mappingUrl.isEmpty() && app.isPrefixedAppType())
            return plinthError(PlinthAppInfoWithoutMappingUrl,
                               u"app-info.gsc does not contains mappingUrl: "_s + url);
        // Rightly signed, but for another app or another time.
        if (info.seq != 0 && info.seq != app.seq && resource.getResourceInfo(u"app-info.gsc"_s))
            return plinthError(PlinthListSignature,
                               u"Package is not %1-%2: %3"_s.arg(app.name).arg(app.seq).arg(url));
    }
    removeUnlisted(resource, folder);
    QString version = folder;
    const bool isIncrement = app.isIncrement();
    if (isIncrement) {
        QFile::rename(QZVPackageFile::resourceList(folder), QZVPackageFile::incrementList(folder));
        version = folder + u"-merged"_s;
        try {
            mergeIncrement(store_.appInnerPath(app), folder, info, version);
        } catch (const std::filesystem::filesystem_error& error) {
            return plinthError(PlinthCopyFailed, QString::fromLocal8Bit(error.what()));
        }
    }
    if (stop.stop_requested())
        return operationCancelled();
    const auto error = installPackage(store_, app, version, [&](PlinthPackageConfigBuilder& builder) {
        builder.setInstalled(app.name, app.version, app.seq, info);
        if (app.isPlinth1())
            builder.updatePlinth(app.name, resource.allResourcePaths(), isIncrement);
    });
    record.diskTime = double(step.elapsed());
    if (!error && !isIncrement)
        store_.statistics.fullUpdate(app.name);
    return error;
}

std::optional<LQError> PlinthAppOperation::remove(const PlinthAppConfig& app) {
    const bool isSaved = store_.packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
        if (app.isDeleted())
            builder.removeApp(app.name);
        else
            builder.removeAppInstallationInfo(app.name);
    });
    if (!isSaved || !QDir(store_.appPath(app)).removeRecursively())
        return plinthError(PlinthCopyFailed, u"Remove file %1 failed"_s.arg(store_.appPath(app)));
    return {};
}
