#pragma once

#include "Gateway/Transport/HttpMessage.h"
#include "platform/UserDefaults.h"

#include <QUrl>

#include <optional>

class VNSDKPersistentStorage;

// What every gateway call says about the application and the device, and where
// it goes. Main thread only.
class VNSDKConfiguration {
public:
    enum class Environment { PreRelease = 1, DailyTest = 2, SecondTest = 3, Online = 4 };

    // What this client can do, as bits that go with every call.
    static constexpr quint64 https = 1, unitRouting = 2, unitsByDevice = 8;
    static constexpr quint64 features = https | unitRouting | unitsByDevice;
    static constexpr quint64 priority = 0x800; // added when a call is sent again

    struct Location {
        double latitude;
        double longitude;
    };

    static VNSDKConfiguration& shareInstance();
    VNSDKConfiguration(platform::UserDefaults& defaults, VNSDKPersistentStorage& storage);

    Environment environment() const { return m_environment; }
    void setEnvironment(Environment environment) { m_environment = environment; }

    // Scheme, host and port of the gateway: the environment's, perhaps with a
    // call's own wishes, unless another gateway is set.
    QUrl gateway(const QString& ownHost = {}, bool useHttps = false) const;
    void setGateway(const QUrl& base) { m_gateway = base; }

    QString appKey() const { return m_appKey; }
    void setAppKey(const QString& key) { m_appKey = key; }
    QString appVersion() const;
    QString channelTag() const { return m_channelTag; }
    void setChannelTag(const QString& tag) { m_channelTag = tag; }
    QString zkdid() const;

    // The identifier that the gateway gave this device. It holds for the app
    // version and app key that it was given to.
    QString deviceID() const;
    void setDeviceID(const QString& identifier);
    QString previousDeviceID() const; // the last one given, whoever it was for

    // Seconds by which the gateway's clock is ahead of this machine's.
    double timestampOffset() const { return m_timestampOffset; }
    void setTimestampOffset(double seconds) { m_timestampOffset = seconds; }

    std::optional<Location> location() const { return m_location; }
    void setLocation(std::optional<Location> location) { m_location = location; }

    // Headers and query parameters that go with every call, unless the call has
    // its own by that name. Headers that the gateway itself reads are left out.
    const HttpHeaders& globalHeaders() const { return m_globalHeaders; }
    void setGlobalHeader(const QByteArray& name, const QByteArray& value) {
        m_globalHeaders.set(name, value);
    }
    void removeGlobalHeader(const QByteArray& name) { m_globalHeaders.remove(name); }
    const QMap<QString, QString>& globalParameters() const { return m_globalParameters; }
    void setGlobalParameter(const QString& name, const QString& value) { m_globalParameters[name] = value; }
    void removeGlobalParameter(const QString& name) { m_globalParameters.remove(name); }

    // The versions of the last command and configuration that the gateway sent, as "0|0".
    QString commandVersions() const;

private:
    void moveOlderDeviceIdentifier();

    platform::UserDefaults& m_defaults;
    VNSDKPersistentStorage& m_storage;
    Environment m_environment = Environment::Online;
    QUrl m_gateway;
    QString m_appKey;
    QString m_channelTag;
    double m_timestampOffset;
    std::optional<Location> m_location;
    HttpHeaders m_globalHeaders;
    QMap<QString, QString> m_globalParameters;
};
