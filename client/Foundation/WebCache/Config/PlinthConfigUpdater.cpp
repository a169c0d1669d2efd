/*
 * Fetches configuration documents, by download, from a local file or through the gateway, checks
 * them and passes them to the store. The first update() gets the entry document, or the gateway's
 * combined one, and turns it into announced versions; the second loads the kinds among them that
 * are due. Downloads overlap, but documents are installed one after another on the calling thread,
 * because later kinds read what earlier ones have put in force. An error travels in place of the
 * document, and for a single kind it ends in the report without holding up the others.
 */
#include "PlinthConfigUpdater.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Call/WexoService.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/Operation/QZVDownloadTask.h"
#include "WebCache/PlinthError.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <QJsonDocument>

#include <future>

using namespace Qt::StringLiterals;

namespace {

// Returns a copy of the head, which stays as it is when the store replaces the record. Kinds
// without a case of their own get the common settings' head.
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

// `versions`: in force before and after.
void reportConfig(const PlinthStore& store, const QString& name, const ConfigVersions& versions,
                  UpdateTrigger trigger, quint64 count, double start, const std::optional<LQError>& error) {
    // Indexed by the trigger's number, so the order must be that of UpdateTrigger, and a new
    // trigger needs its word here.
    constexpr const char* triggers[] = {"user", "active", "timer", "message"};
    const QString way =
        u"from %1 to %2 by %3"_s.arg(versions.from, versions.next, QLatin1String(triggers[int(trigger)]));
    // Kinds loaded in one pass share their start, so the time of a later one includes the installs
    // before it.
    const double seconds = QZVUtils::now() - start;
    if (error)
        LQLog(u"Plinth"_s, u"Plinth: Update %1 failed, %2, %3"_s.arg(name, way, error->message), LQLogWarn);
    else
        LQLog(u"Plinth"_s,
              u"Plinth: Update %1(%2) success, %3, %4s"_s.arg(name).arg(count).arg(way).arg(seconds),
              LQLogInfo);
    // Updates that the user asked for are logged but not sent to the monitor.
    if (trigger != UpdateTrigger::User)
        PlinthConfigMonitorInfo{name, int(trigger), seconds * 1000, count, error, store.isReachable()}
            .commit();
}

// `url` is for the errors.
PlinthConfigUpdater::Document checkConfig(const QJsonDocument& document, const QString& url,
                                          bool checkVersion) {
    // Text that can't be parsed gives a null document, which ends here just like an array.
    if (!document.isObject())
        return plinthError(PlinthDocumentNotJson, url + u": Deserialize JSON failed"_s);
    // The version must be a string: a number under "v" reads as empty and is refused.
    if (checkVersion && document.object()["v"_L1].toString().isEmpty())
        return plinthError(PlinthDocumentWithoutVersion, url + u": Server error"_s);
    return document.object();
}

} // namespace

PlinthConfigUpdater::Document PlinthConfigUpdater::downloadConfig(const QString& url, bool checkVersion,
                                                                  const std::stop_token& stop) {
    const QUrl address(url);
    if (!address.isValid() || address.isRelative())
        return plinthError(PlinthDocumentInvalidUrl, url + u": Invalid URL"_s);
    const auto folder = store_.files.tempFolder();
    // A local file is read where it lies, with no status to check and no clock to compare.
    const QString path = address.isLocalFile() ? address.toLocalFile() : folder->filePath(u"document"_s);
    if (!address.isLocalFile()) {
        const double start = QZVUtils::now();
        const TransferResult result =
            QZVDownloadTask{address, "plinth_config", path, {}, QZVPackageFile::maxListSize}.run(stop);
        if (result.error)
            return *result.error;
        if (result.status != 200)
            return urlError(result.status, url, u"Invalid response status code."_s);
        // An answer without a usable time leaves the last known offset in force for
        // serverIntervalToLocal().
        if (const auto offset = serverTimeOffset(result.headers, start, QZVUtils::now()))
            offset_ = *offset;
    }
    QFile file(path);
    // A file that can't be opened counts as an empty one, and both end as error 601.
    const QByteArray content = file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    if (content.isEmpty())
        return urlError(601, url, u"Empty response data."_s);
    return checkConfig(QJsonDocument::fromJson(content), url, checkVersion);
}

PlinthConfigUpdater::Document PlinthConfigUpdater::callGateway(ConfigKind kind,
                                                               const ConfigVersions& versions,
                                                               const std::stop_token& stop) {
    if (store_.settings.wexoApi.isEmpty())
        return plinthError(PlinthWexoFailed, u"Wexo not supported"_s);
    const auto request = std::make_shared<WexoExtRequest>(store_.settings.wexoApi, u"1.0"_s);
    const QString index = QString::number(int(kind)), group = targetGroup();
    request->parameters = {{u"configType"_s, index},
                           {u"snapshotId"_s, versions.from},
                           {u"snapshotN"_s, versions.next},
                           {u"target"_s, group}};
    // Stands in for the URL in error texts: from version 3 to 5, the middle part reads "3-5".
    const QString label = u"wexo://%1/%2-%3/%4"_s.arg(index, versions.from, versions.next, group);
    const WexoExtResponse response = WexoService::getInstance().sync_call(request, stop);
    if (!response.isSucceed())
        return plinthError(PlinthWexoFailed,
                           u"Wexo request %1 error: %2 %3"_s.arg(label, response.code, response.message));
    // The document lies under "data". If that is missing, the conversion gives a null document,
    // which checkConfig() refuses. An entry may come without a version of its own.
    return checkConfig(QJsonDocument::fromVariant(response.json.value(u"data"_s)), label,
                       kind != ConfigKind::Entry);
}

std::optional<LQError> PlinthConfigUpdater::updatePrefixWithURL(const QString& url,
                                                                const std::stop_token& stop) {
    const auto rules = downloadConfig(url, true, stop);
    if (const auto* const error = std::get_if<LQError>(&rules))
        return *error;
    return store_.updatePrefixes(std::get<QJsonObject>(rules));
}

PlinthConfigUpdater::Document PlinthConfigUpdater::downloadKind(ConfigKind kind,
                                                                const ConfigVersions& versions,
                                                                const std::stop_token& stop) {
    // The one place that chooses between gateway and download; both apply the same version rule.
    if (store_.settings.useWexoInterface)
        return callGateway(kind, versions, stop);
    return downloadConfig(configUrl(store_.settings, kind, versions, targetGroup()),
                          kind != ConfigKind::Entry, stop);
}

std::optional<LQError> PlinthConfigUpdater::update(UpdateTrigger trigger, const std::stop_token& stop) {
    if (store_.settings.useWexoInterface)
        return updateNewPackageConfig(trigger, stop);
    // The entry is asked for without regard to what is in force, so both versions are the default.
    const ConfigVersions none{PlinthConfigDefaultVersion, PlinthConfigDefaultVersion};
    const double start = QZVUtils::now();
    const auto entry = downloadKind(ConfigKind::Entry, none, stop);
    const auto* const error = std::get_if<LQError>(&entry);
    // Reported before the return, so that a failed entry leaves its trace too.
    reportConfig(store_, u"entry"_s, none, trigger, 0, start, error ? std::optional(*error) : std::nullopt);
    if (error)
        return *error;
    update(versionsOfEntry(std::get<QJsonObject>(entry)), trigger, stop);
    return {};
}

std::optional<LQError> PlinthConfigUpdater::updateNewPackageConfig(UpdateTrigger trigger,
                                                                   const std::stop_token& stop) {
    const double start = QZVUtils::now();
    // Read before the install, which replaces the record that it comes from.
    const QString before = currentOf(store_, ConfigKind::Package).version;
    // Used without a check below: this relies on the force version always giving something to ask
    // for.
    const auto asked = versionsToAsk(ConfigKind::Package, PlinthConfigForceUpdateVersion);
    const Document document = downloadKind(ConfigKind::Package, *asked, stop);
    // The same document is installed twice, for its apps and for its rules. Both reports therefore
    // show the package's versions, and if the call failed, both show that error.
    for (const auto& [kind, name] :
         {std::pair(ConfigKind::Package, u"package"_s), {ConfigKind::Prefixes, u"prefixes"_s}}) {
        quint64 updateCount = 0;
        const auto error = install(kind, document, updateCount);
        reportConfig(store_, name, {before, currentOf(store_, ConfigKind::Package).version}, trigger,
                     updateCount, start, error);
    }
    if (const auto* const error = std::get_if<LQError>(&document))
        return *error;
    // Comes after the installs, so that the package version just put in force is the one compared
    // with the announced versions.
    update(versionsOfEntry(std::get<QJsonObject>(document)), trigger, stop);
    return {};
}

std::optional<ConfigVersions> PlinthConfigUpdater::versionsToAsk(ConfigKind kind, const QString& next) const {
    // Nothing comes back when there is nothing to fetch. The interval goes in as milliseconds, the
    // present time as seconds.
    return configVersionsToAsk(currentOf(store_, kind), next, store_.settings,
                               store_.common.currentConfig()->recoveryInterval, QZVUtils::now());
}

void PlinthConfigUpdater::update(const AnnouncedVersions& versions, UpdateTrigger trigger,
                                 const std::stop_token& stop) {
    struct Load {
        ConfigKind kind;
        QString name;
        QString version; // so far
        ConfigVersions asked;
        // Stays without a result for the optional apps; get() may be called on the others, and
        // once only.
        std::future<Document> document;
    };
    const double start = QZVUtils::now();
    std::vector<Load> loads;
    // The order counts, since installs follow it: the common settings come first, so a new query
    // limit or prefix for the optional apps already holds when loadCustoms() runs in the same
    // pass.
    for (const auto& [kind, name] : {std::pair(ConfigKind::Common, u"pcommon"_s),
                                     {ConfigKind::Package, u"package"_s},
                                     {ConfigKind::Prefixes, u"prefixes"_s},
                                     {ConfigKind::Customs, u"customs"_s}}) {
        if (!versions.contains(kind))
            continue;
        const auto asked = versionsToAsk(kind, versions[kind]);
        if (!asked)
            continue;
        loads.push_back({kind, name, currentOf(store_, kind).version, *asked, {}});
        // The downloads start at once and side by side. The optional apps wait, because which of
        // them to ask for depends on the package document installed below.
        if (kind != ConfigKind::Customs)
            loads.back().document = std::async(std::launch::async, [this, kind = kind, asked = *asked, stop] {
                return downloadKind(kind, asked, stop);
            });
    }
    // The rules before the optional apps, which only count when a rule names them.
    for (Load& load : loads) {
        // Leaving early still waits for running downloads, as the futures of std::async block when
        // they are destroyed. So no download outlives this call and its use of the updater.
        if (stop.stop_requested())
            return;
        quint64 updateCount = 0;
        const auto error = load.kind == ConfigKind::Customs
                               ? loadCustoms(load.asked, updateCount, stop)
                               : install(load.kind, load.document.get(), updateCount);
        reportConfig(store_, load.name, {load.version, currentOf(store_, load.kind).version}, trigger,
                     updateCount, start, error);
    }
}

std::optional<LQError> PlinthConfigUpdater::install(ConfigKind kind, const Document& answer,
                                                    quint64& updateCount) {
    if (const auto* const error = std::get_if<LQError>(&answer))
        return *error;
    const auto& document = std::get<QJsonObject>(answer);
    if (kind == ConfigKind::Prefixes) {
        // Counts the entries within the rules and not the rules: two with 3 and 2 entries make 5.
        // The count is set even if the store then returns an error.
        for (const QJsonValue rule : document["prefixes"_L1].toObject())
            updateCount += quint64(rule.toObject().size());
        return store_.updatePrefixes(document);
    }
    // What remains is the common kind, as the optional apps go to loadCustoms(). Its count stays
    // 0.
    if (kind == ConfigKind::Package)
        updateCount = store_.packages.updateConfig(document);
    else
        store_.common.updateConfig(document);
    return {};
}

std::optional<LQError> PlinthConfigUpdater::loadCustoms(const ConfigVersions& versions, quint64& updateCount,
                                                        const std::stop_token& stop) {
    QList<PlinthAppConfig> apps = store_.packages.current()->config.validOptionalApps();
    // With a limit of 10, ten apps are asked for straight away; from eleven on, one list is
    // fetched first to drop those that are up to date.
    if (quint64(apps.size()) > store_.common.currentConfig()->customsDirectQueryLimit) {
        // Asks from the default version, not from the one in force, since the list is compared
        // with the apps' own numbers.
        const auto list =
            downloadKind(ConfigKind::Customs, {PlinthConfigDefaultVersion, versions.next}, stop);
        if (const auto* const error = std::get_if<LQError>(&list))
            return *error;
        const QJsonObject newest = std::get<QJsonObject>(list)["apps"_L1].toObject();
        apps.removeIf([&](const PlinthAppConfig& app) {
            // Read through a variant, so the number may also come as a string. An app that the
            // list doesn't name gets 0 and is still asked for; one known at 7 is dropped if the
            // list says 7 and kept if it says 8.
            const quint64 seq = newest[app.name].toVariant().toULongLong();
            return seq != 0 && app.seq >= seq;
        });
    }
    if (apps.isEmpty()) {
        // Nothing to fetch, so the announced version can be taken as reached.
        store_.customs.updateConfig({{"v"_L1, versions.next}});
        return {};
    }
    updateCount = quint64(apps.size());
    std::optional<LQError> failure;
    QList<PlinthAppConfig> records;
    // Sized before the threads start: each writes to slots of its own, so the vector needs no
    // lock.
    std::vector<std::variant<PlinthAppConfig, LQError>> answers(size_t(apps.size()));
    std::atomic<qsizetype> next = 0;
    const auto ask = [&] {
        // The atomic counter gives out each index once, whichever thread is faster. at() reads the
        // shared list without detaching it.
        for (qsizetype i = next++; i < apps.size(); i = next++)
            answers[size_t(i)] = downloadAppConfig(apps.at(i).name, versions.next, stop);
    };
    const auto second = std::async(std::launch::async, ask); // two at a time
    ask();
    // The answers may be read only after this, when the other thread has written its last one.
    second.wait();
    for (const auto& record : answers) {
        // One failed app doesn't discard the others: their records are still merged, and the last
        // error is returned.
        if (const auto* const error = std::get_if<LQError>(&record))
            failure = *error;
        else
            records << std::get<PlinthAppConfig>(record);
    }
    (void)store_.packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
        // Merged within a single updateSync() call, not one call per app.
        for (const PlinthAppConfig& record : records)
            builder.mergeAppConfig(record);
    });
    // An empty document sets the version back to the default. After a failure the old record
    // stays.
    if (!failure)
        store_.customs.updateConfig({}); // optional apps are asked about with every update
    return failure;
}

std::variant<PlinthAppConfig, LQError> PlinthConfigUpdater::downloadAppConfig(const QString& name,
                                                                              const QString& version,
                                                                              const std::stop_token& stop) {
    // The service's prefix goes before the one in the settings.
    const QString prefix = store_.common.currentConfig()->customsConfigPrefix;
    // The prefix must end in its own slash: version 5, group g and app a add "5/g/a/app.json" to
    // it.
    const QString url = (prefix.isEmpty() ? store_.settings.customsPrefix : prefix) +
                        u"%1/%2/%3/app.json"_s.arg(version, targetGroup(), name);
    // No version is demanded: the answer is known by its "i" or by the app's name as a key.
    const auto answer = downloadConfig(url, false, stop);
    if (const auto* const error = std::get_if<LQError>(&answer))
        return *error;
    const auto& document = std::get<QJsonObject>(answer);
    PlinthAppConfig app;
    // An "i" at the top marks a withdrawn app, whatever its value. Its record has just the name
    // and the deleted flag, enough for the merge to find it by name.
    if (document.contains("i"_L1)) {
        app.name = name;
        app.flag = PlinthAppConfig::deletedFlag;
    } else if (document[name].isObject()) {
        app = PlinthAppConfig::fromDictionary(document[name].toObject(), name);
    } else {
        return plinthError(PlinthAppNameMismatch, url + u": AppName mismatch"_s);
    }
    // Set here for both kinds of record, whatever the document says.
    app.isOptional = true;
    return app;
}
