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

    Environment environment() const { return environment_; }
    void setEnvironment(Environment environment) { environment_ = environment; }

    // Scheme, host and port of the gateway: the environment's, perhaps with a
    // call's own wishes, unless another gateway is set.
    QUrl gateway(const QString& ownHost = {}, bool useHttps = false) const;
    void setGateway(const QUrl& base) { gateway_ = base; }

    QString appKey() const { return appKey_; }
    void setAppKey(const QString& key) { appKey_ = key; }
    QString appVersion() const;
    QString channelTag() const { return channelTag_; }
    void setChannelTag(const QString& tag) { channelTag_ = tag; }
    QString zkdid() const;

    // The identifier that the gateway gave this device. It holds for the app
    // version and app key that it was given to.
    QString deviceID() const;
    void setDeviceID(const QString& identifier);
    QString previousDeviceID() const; // the last one given, whoever it was for

    // Seconds by which the gateway's clock is ahead of this machine's.
    double timestampOffset() const { return timestampOffset_; }
    void setTimestampOffset(double seconds) { timestampOffset_ = seconds; }

    std::optional<Location> location() const { return location_; }
    void setLocation(std::optional<Location> location) { location_ = location; }

    // Headers and query parameters that go with every call, unless the call has
    // its own by that name. Headers that the gateway itself reads are left out.
    const HttpHeaders& globalHeaders() const { return globalHeaders_; }
    void setGlobalHeader(const QByteArray& name, const QByteArray& value) { globalHeaders_.set(name, value); }
    void removeGlobalHeader(const QByteArray& name) { globalHeaders_.remove(name); }
    const QMap<QString, QString>& globalParameters() const { return globalParameters_; }
    void setGlobalParameter(const QString& name, const QString& value) { globalParameters_[name] = value; }
    void removeGlobalParameter(const QString& name) { globalParameters_.remove(name); }

    // The versions of the last command and configuration that the gateway sent, as "0|0".
    QString commandVersions() const;

private:
    void moveOlderDeviceIdentifier();

    platform::UserDefaults& defaults_;
    VNSDKPersistentStorage& storage_;
    Environment environment_ = Environment::Online;
    QUrl gateway_;
    QString appKey_;
    QString channelTag_;
    double timestampOffset_;
    std::optional<Location> location_;
    HttpHeaders globalHeaders_;
    QMap<QString, QString> globalParameters_;
};
