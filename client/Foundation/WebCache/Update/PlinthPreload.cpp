#include "PlinthPreload.h"

#include "Base/Core/LQLogFactory.h"
#include "InstallPackage.h"
#include "WebCache/Files/Unzip.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

using namespace Qt::StringLiterals;

namespace {

const QString markName = u"preloadPackage"_s;

void installRules(PlinthStore& store, const QString& folder) {
    const auto rules = readJsonObject(folder + u"/h5-prefixes.gsc"_s);
    // Newer rules have come by the network when the application was updated late.
    if (!rules || !QZVUtils::compareVersion((*rules)["v"_L1].toString(), store.prefixes()->version, false))
        return;
    if (const auto error = store.updatePrefixes(*rules))
        LQLog(u"Plinth"_s, u"Plinth: Shipped rules: "_s + error->message, LQLogWarn);
}

bool isWanted(const PlinthAppConfig& shipped, const std::optional<PlinthAppConfig>& known) {
    if (!shipped.isValidAppType() || shipped.seq == 0 || !shipped.hasSafeNames())
        return false;
    // A damaged one may be replaced by the same.
    return !known ||
           (known->type() == shipped.type() && known->installedSeq < shipped.seq + known->isDamaged);
}

bool installApp(PlinthStore& store, const PlinthAppConfig& shipped, const QString& folder) {
    const QString package = u"%1/%2/%3"_s.arg(folder, shipped.name, shipped.version);
    PlinthAppInfo info;
    if (const QString path = QZVPackageFile::appInfo(package); QFile::exists(path)) {
        const auto content = readJsonObject(path);
        if (!content)
            return false;
        QZVSerializable::fill(info, *content);
    }
    QStringList digests;
    if (shipped.isPlinth1())
        digests = PlinthResource(package, shipped.name, shipped.seq, store.signature).allResourcePaths();
    const auto error = installPackage(store, shipped, package, [&](PlinthPackageConfigBuilder& builder) {
        builder.mergeAppConfig(shipped);
        builder.setInstalled(shipped.name, shipped.version, shipped.seq, info);
        if (shipped.isPlinth1())
            builder.updatePlinth(shipped.name, digests, false);
        builder.config.version = PlinthConfigDefaultVersion; // the table isn't one that was downloaded
    });
    return !error;
}

bool installArchive(PlinthStore& store) {
    if (!QFile::exists(store.settings.preloadArchive))
        return true;
    const auto folder = store.files.tempFolder();
    if (!folder->isValid())
        return false;
    if (const auto error = unzip(store.settings.preloadArchive, folder->path())) {
        LQLog(u"Plinth"_s, u"Plinth: "_s + error->message, LQLogWarn);
        return false;
    }
    installRules(store, folder->path());
    const auto table = readJsonObject(folder->filePath(u"h5-apps.gsc"_s));
    if (!table)
        return false;
    bool isWhole = true;
    for (const PlinthAppConfig& shipped : configFromDictionary(*table, PlinthPackageConfig()).apps) {
        if (isWanted(shipped, store.app(shipped.name)))
            isWhole &= installApp(store, shipped, folder->path());
    }
    return isWhole;
}

} // namespace

namespace PlinthPreload {

bool install(PlinthStore& store) {
    constexpr int maxTries = 3; // an application that ends early or a full disk; not a bad archive for ever
    const QString version = store.settings.appVersion;
    const QJsonObject mark = store.files.readConfigFile(markName).value_or(QJsonObject());
    const int tries = mark["v"_L1] == version ? mark["tries"_L1].toInt(maxTries) : 0;
    if (tries >= maxTries ||
        !store.files.writeConfigFile(markName, {{"v"_L1, version}, {"tries"_L1, tries + 1}}))
        return false;
    return installArchive(store) && store.files.writeConfigFile(markName, {{"v"_L1, version}});
}

void reset(PlinthStore& store) {
    store.files.removeConfigFile(markName);
}

} // namespace PlinthPreload
