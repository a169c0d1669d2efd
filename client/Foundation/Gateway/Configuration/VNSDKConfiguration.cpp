#include "VNSDKConfiguration.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "VNSDKPersistentStorage.h"

#include <QCoreApplication>

namespace {

const QString deviceKey = QStringLiteral("devicdID key");
const QString deviceVersionKey = QStringLiteral("devicdID version key");
const QString deviceAppKeyKey = QStringLiteral("device app key");
const QString previousDeviceKey = QStringLiteral("kVNSDKNetworkSDKOldDeviceIdKey");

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
    : m_defaults(defaults), m_storage(storage), m_gateway(LQServiceSettings::developmentService()),
      m_timestampOffset(storage.value(VNSDKPersistentStorage::timestampOffsetKey).toDouble()) {
    moveOlderDeviceIdentifier();
}

// Earlier releases kept the identifier in the user defaults. Whose app key it was
// isn't known for certain, so it only serves as the previous one.
void VNSDKConfiguration::moveOlderDeviceIdentifier() {
    bool moved = false;
    for (const QString& key : {deviceKey, deviceVersionKey, previousDeviceKey, deviceAppKeyKey}) {
        const QVariant value = m_defaults.value(key);
        if (!value.isValid())
            continue;
        if (key != deviceAppKeyKey)
            m_storage.setValue(key, value);
        m_defaults.remove(key);
        moved = true;
    }
    if (moved)
        m_storage.flush();
}

QUrl VNSDKConfiguration::gateway(const QString& ownHost, bool useHttps) const {
    if (!m_gateway.isEmpty())
        return m_gateway;
    const bool test = m_environment == Environment::DailyTest || m_environment == Environment::SecondTest;
    QUrl url;
    url.setScheme(test && !useHttps ? QStringLiteral("http") : QStringLiteral("https"));
    url.setHost(ownHost.isEmpty() ? environmentHost(m_environment) : ownHost);
    return url;
}

QString VNSDKConfiguration::appVersion() const {
    const QString version = QCoreApplication::applicationVersion();
    return version.isEmpty() ? QStringLiteral("1.0") : version;
}

QString VNSDKConfiguration::zkdid() const {
    return LQEnvironment::environment().zkdid();
}

QString VNSDKConfiguration::deviceID() const {
    const bool valid = sameIgnoringCase(m_storage.value(deviceVersionKey).toString(), appVersion()) &&
                       sameIgnoringCase(m_storage.value(deviceAppKeyKey).toString(), appKey());
    return valid ? m_storage.value(deviceKey).toString() : QString();
}

void VNSDKConfiguration::setDeviceID(const QString& identifier) {
    if (identifier.isEmpty()) {
        for (const QString& key : {deviceKey, deviceVersionKey, deviceAppKeyKey})
            m_storage.remove(key);
    } else {
        m_storage.setValue(deviceKey, identifier);
        m_storage.setValue(deviceVersionKey, appVersion());
        m_storage.setValue(deviceAppKeyKey, appKey());
        m_storage.setValue(previousDeviceKey, identifier);
    }
    m_storage.flush();
}

QString VNSDKConfiguration::previousDeviceID() const {
    return m_storage.value(previousDeviceKey).toString();
}

QString VNSDKConfiguration::commandVersions() const {
    const QString environment = QString::number(int(m_environment));
    const auto version = [&](const QStringList& key) {
        return m_defaults.value(key.join(u'.'), QStringLiteral("0")).toString();
    };
    return version({QStringLiteral("cc_av"), appKey(), environment}) + u'|' +
           version({QStringLiteral("cc_cv"), appKey(), appVersion(), environment});
}
