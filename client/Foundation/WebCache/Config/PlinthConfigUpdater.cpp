#include "PlinthConfigUpdater.h"

#include "Base/Core/LQLogFactory.h"
#include "WebCache/Operation/QZVDownloadTask.h"
#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

PlinthConfig currentOf(const PlinthStore& store, ConfigKind kind) { // its head
    switch (kind) {
    case ConfigKind::Package:
        return store.packages.current()->config;
    case ConfigKind::Customs:
        return *store.customs.currentConfig();
    case ConfigKind::Prefixes:
        return *store.prefixes();
    default:
        return *store.common.currentConfig();
    }
}

LQError urlError(qint64 code, const QString& url, const QString& text) {
    return {TransferErrorDomain, code, u"%1: %2"_s.arg(url, text), {}};
}

} // namespace

std::variant<QJsonObject, LQError> PlinthConfigUpdater::downloadConfig(const QString& url, bool checkVersion,
                                                                       const std::stop_token& stop) {
    const QUrl address(url);
    if (!address.isValid() || address.isRelative())
        return plinthError(PlinthDocumentInvalidUrl, url + u": Invalid URL"_s);
    const auto folder = store_.files.tempFolder();
    const QString path = folder->filePath(u"document"_s);
    const double start = QZVUtils::now();
    const TransferResult result = QZVDownloadTask{address, "plinth_config", path}.run(stop);
    if (result.error)
        return *result.error;
    if (result.status != 200)
        return urlError(result.status, url, u"Invalid response status code."_s);
    if (const auto offset = serverTimeOffset(result.headers, start, QZVUtils::now()))
        offset_ = *offset;
    QFile file(path);
    const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    if (content.isEmpty())
        return urlError(601, url, u"Empty response data."_s);
    const QJsonDocument document = QJsonDocument::fromJson(content);
    if (!document.isObject())
        return plinthError(PlinthDocumentNotJson, url + u": Deserialize JSON failed"_s);
    if (checkVersion && document.object()["v"_L1].toString().isEmpty())
        return plinthError(PlinthDocumentWithoutVersion, url + u": Server error"_s);
    return document.object();
}

std::variant<QJsonObject, LQError> PlinthConfigUpdater::downloadKind(ConfigKind kind,
                                                                     const ConfigVersions& versions,
                                                                     const std::stop_token& stop) {
    return downloadConfig(configUrl(store_.settings, kind, versions, targetGroup()),
                          kind != ConfigKind::Entry, stop);
}

std::optional<LQError> PlinthConfigUpdater::update(const std::stop_token& stop) {
    const auto entry =
        downloadKind(ConfigKind::Entry, {PlinthConfigDefaultVersion, PlinthConfigDefaultVersion}, stop);
    if (const auto* const error = std::get_if<LQError>(&entry)) {
        LQLog(u"Plinth"_s, u"Plinth: Update entry failed, "_s + error->message, LQLogWarn);
        return *error;
    }
    update(versionsOfEntry(std::get<QJsonObject>(entry)), stop);
    return {};
}

void PlinthConfigUpdater::update(const AnnouncedVersions& versions, const std::stop_token& stop) {
    // The rules before the optional apps, which only count when a rule names them.
    for (const ConfigKind kind :
         {ConfigKind::Common, ConfigKind::Package, ConfigKind::Prefixes, ConfigKind::Customs}) {
        if (stop.stop_requested() || !versions.contains(kind))
            continue;
        if (const auto error = load(kind, versions[kind], stop))
            LQLog(u"Plinth"_s, u"Plinth: Update %1 failed, %2"_s.arg(int(kind)).arg(error->message),
                  LQLogWarn);
    }
}

std::optional<LQError> PlinthConfigUpdater::load(ConfigKind kind, const QString& next,
                                                 const std::stop_token& stop) {
    const auto versions =
        configVersionsToAsk(currentOf(store_, kind), next, store_.settings,
                            store_.common.currentConfig()->recoveryInterval, QZVUtils::now());
    if (!versions)
        return {};
    if (kind == ConfigKind::Customs)
        return loadCustoms(*versions, stop);
    const auto answer = downloadKind(kind, *versions, stop);
    if (const auto* const error = std::get_if<LQError>(&answer))
        return *error;
    const auto& document = std::get<QJsonObject>(answer);
    if (kind == ConfigKind::Prefixes)
        return store_.updatePrefixes(document);
    if (kind == ConfigKind::Package)
        store_.packages.updateConfig(document);
    else
        store_.common.updateConfig(document);
    return {};
}

std::optional<LQError> PlinthConfigUpdater::loadCustoms(const ConfigVersions& versions,
                                                        const std::stop_token& stop) {
    QList<PlinthAppConfig> apps = store_.packages.current()->config.validOptionalApps();
    if (quint64(apps.size()) > store_.common.currentConfig()->customsDirectQueryLimit) {
        const auto list =
            downloadKind(ConfigKind::Customs, {PlinthConfigDefaultVersion, versions.next}, stop);
        if (const auto* const error = std::get_if<LQError>(&list))
            return *error;
        const QJsonObject newest = std::get<QJsonObject>(list)["apps"_L1].toObject();
        apps.removeIf([&](const PlinthAppConfig& app) {
            const quint64 seq = newest[app.name].toVariant().toULongLong();
            return seq != 0 && app.seq >= seq;
        });
    }
    if (apps.isEmpty()) {
        store_.customs.updateConfig({{"v"_L1, versions.next}});
        return {};
    }
    std::optional<LQError> failure;
    QList<PlinthAppConfig> records;
    for (const PlinthAppConfig& app : apps) {
        const auto record = downloadAppConfig(app.name, versions.next, stop);
        if (const auto* const error = std::get_if<LQError>(&record))
            failure = *error;
        else
            records << std::get<PlinthAppConfig>(record);
    }
    (void)store_.packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
        for (const PlinthAppConfig& record : records)
            builder.mergeAppConfig(record);
    });
    if (!failure)
        store_.customs.updateConfig({}); // optional apps are asked about with every update
    return failure;
}

std::variant<PlinthAppConfig, LQError> PlinthConfigUpdater::downloadAppConfig(const QString& name,
                                                                              const QString& version,
                                                                              const std::stop_token& stop) {
    const QString prefix = store_.common.currentConfig()->customsConfigPrefix;
    const QString url = (prefix.isEmpty() ? store_.settings.customsPrefix : prefix) +
                        u"%1/%2/%3/app.json"_s.arg(version, targetGroup(), name);
    const auto answer = downloadConfig(url, false, stop);
    if (const auto* const error = std::get_if<LQError>(&answer))
        return *error;
    const auto& document = std::get<QJsonObject>(answer);
    PlinthAppConfig app;
    if (document.contains("i"_L1)) {
        app.name = name;
        app.flag = PlinthAppConfig::deletedFlag;
    } else if (document[name].isObject()) {
        app = PlinthAppConfig::fromDictionary(document[name].toObject(), name);
    } else {
        return plinthError(PlinthAppNameMismatch, url + u": AppName mismatch"_s);
    }
    app.isOptional = true;
    return app;
}
