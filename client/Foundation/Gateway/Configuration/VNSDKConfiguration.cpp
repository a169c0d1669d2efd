#include "VNSDKConfiguration.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "VNSDKPersistentStorage.h"

#include <QCoreApplication>

using namespace Qt::StringLiterals;

namespace {

const QString deviceKey = u"devicdID key"_s;
const QString deviceVersionKey = u"devicdID version key"_s;
const QString deviceAppKeyKey = u"device app key"_s;
const QString previousDeviceKey = u"kVNSDKNetworkSDKOldDeviceIdKey"_s;

bool sameIgnoringCase(const QString& a, const QString& b) {
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

QString environmentHost(VNSDKConfiguration::Environment environment) {
    using Environment = VNSDKConfiguration::Environment;
    switch (environment) {
    case Environment::PreRelease:
        return LQServiceSettings::preReleaseGatewayHost;
    case Environment::DailyTest:
        return LQServiceSettings::testGatewayHost;
    case Environment::SecondTest:
        return LQServiceSettings::secondTestGatewayHost;
    case Environment::Online:
        break;
    }
    return LQServiceSettings::gatewayHost;
}

} // namespace

VNSDKConfiguration& VNSDKConfiguration::shareInstance() {
    static VNSDKConfiguration configuration(platform::UserDefaults::standard(),
                                            VNSDKPersistentStorage::storageWithoutICloudBackup());
    return configuration;
}

VNSDKConfiguration::VNSDKConfiguration(platform::UserDefaults& defaults, VNSDKPersistentStorage& storage)
    : defaults_(defaults), storage_(storage), gateway_(LQServiceSettings::developmentService()),
      timestampOffset_(storage.value(VNSDKPersistentStorage::timestampOffsetKey).toDouble()) {
    moveOlderDeviceIdentifier();
}

// Earlier releases kept the identifier in the user defaults. Whose app key it was
// isn't known for certain, so it only serves as the previous one.
void VNSDKConfiguration::moveOlderDeviceIdentifier() {
    bool moved = false;
    for (const QString& key : {deviceKey, deviceVersionKey, previousDeviceKey, deviceAppKeyKey}) {
        const QVariant value = defaults_.value(key);
        if (!value.isValid())
            continue;
        if (key != deviceAppKeyKey)
            storage_.setValue(key, value);
        defaults_.remove(key);
        moved = true;
    }
    if (moved)
        storage_.flush();
}

QUrl VNSDKConfiguration::gateway(const QString& ownHost, bool useHttps) const {
    if (!gateway_.isEmpty())
        return gateway_;
    const bool test = environment_ == Environment::DailyTest || environment_ == Environment::SecondTest;
    QUrl url;
    url.setScheme(test && !useHttps ? u"http"_s : u"https"_s);
    url.setAuthority(ownHost.isEmpty() ? environmentHost(environment_) : ownHost);
    return url;
}

QString VNSDKConfiguration::appKey(const QString& api, const QString& version) const {
    const bool secured = !securityAppKey_.isEmpty() && securityApis_.contains(api.toLower() + u'$' + version);
    return secured ? securityAppKey_ : appKey_;
}

void VNSDKConfiguration::addSecurityApi(const QString& api, const QString& version) {
    securityApis_.insert(api.toLower() + u'$' + version);
}

void VNSDKConfiguration::set(HttpHeaders& headers, const QByteArray& name, const QByteArray& value) {
    if (!name.isEmpty() && !value.isEmpty())
        headers.set(name, value);
}

void VNSDKConfiguration::setDebugId(const QString& identifier) {
    const QByteArray name = "x-debug-id";
    identifier.isEmpty() ? removeGlobalHeader(name) : setGlobalHeader(name, identifier.toUtf8());
}

void VNSDKConfiguration::setTproject(const QString& project) {
    const QString name = u"tproject"_s;
    project.isEmpty() ? removeGlobalParameter(name) : setGlobalParameter(name, project);
}

QString VNSDKConfiguration::appVersion() const {
    const QString version = QCoreApplication::applicationVersion();
    return version.isEmpty() ? u"1.0"_s : version;
}

QString VNSDKConfiguration::zkdid() const {
    return LQEnvironment::environment().zkdid();
}

QString VNSDKConfiguration::deviceID() const {
    const bool valid = sameIgnoringCase(storage_.value(deviceVersionKey).toString(), appVersion()) &&
                       sameIgnoringCase(storage_.value(deviceAppKeyKey).toString(), appKey());
    return valid ? storage_.value(deviceKey).toString() : QString();
}

void VNSDKConfiguration::setDeviceID(const QString& identifier) {
    if (identifier.isEmpty()) {
        for (const QString& key : {deviceKey, deviceVersionKey, deviceAppKeyKey})
            storage_.remove(key);
    } else {
        storage_.setValue(deviceKey, identifier);
        storage_.setValue(deviceVersionKey, appVersion());
        storage_.setValue(deviceAppKeyKey, appKey());
        storage_.setValue(previousDeviceKey, identifier);
    }
    storage_.flush();
}

QString VNSDKConfiguration::previousDeviceID() const {
    return storage_.value(previousDeviceKey).toString();
}

QString VNSDKConfiguration::commandVersions() const {
    const QString environment = QString::number(int(environment_));
    const auto version = [&](const QStringList& key) {
        return defaults_.value(key.join(u'.'), u"0"_s).toString();
    };
    return version({u"cc_av"_s, appKey(), environment}) + u'|' +
           version({u"cc_cv"_s, appKey(), appVersion(), environment});
}
