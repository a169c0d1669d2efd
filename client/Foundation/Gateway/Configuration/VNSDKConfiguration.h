#pragma once

#include "Gateway/Transport/HttpMessage.h"
#include "platform/UserDefaults.h"

#include <QSet>
#include <QUrl>

#include <optional>

class VNSDKPersistentStorage;

// What every gateway call says about the application and the device, and where
// it goes. Main thread only.
class VNSDKConfiguration {
public:
    enum class Environment { PreRelease = 1, DailyTest = 2, SecondTest = 3, Online = 4 };

    // What this client can do, as bits that go with every call.
    static constexpr quint64 https = 1, unitRouting = 2, securityOff = 4, unitsByDevice = 8, drumoOut = 32;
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
    // The key for an API: some have the security key, once there is one.
    QString appKey(const QString& api, const QString& version) const;
    void setSecurityAppKey(const QString& key) { securityAppKey_ = key; }
    void addSecurityApi(const QString& api, const QString& version);
    QString appVersion() const;
    QString channelTag() const { return channelTag_; }
    void setChannelTag(const QString& tag) { channelTag_ = tag; }
    QString zkdid() const;

    quint64 features() const { return features_; }
    void enableAllSiteHttps() { features_ |= https | unitsByDevice; }
    void disableAllSiteHttps() { features_ &= ~https; }
    void enableUnitFeatures() { features_ |= unitRouting; }
    void enableWhiteSecurity() { features_ &= ~securityOff; }
    void unableWhiteSecurity() { features_ |= securityOff; }
    void setSupportOpenDrumoOut(bool on) { features_ = on ? features_ | drumoOut : features_ & ~drumoOut; }

    // Who calls, unless a call says so itself; empty: the signed-in user.
    QString uid() const { return uid_; }
    void setUid(const QString& uid) { uid_ = uid; }
    // What users are told of every failure of the system; empty: a text for each.
    QString customErrorMessage() const { return customErrorMessage_; }
    void setCustomErrorMessage(const QString& message) { customErrorMessage_ = message; }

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

    // Headers that go with every call, in place of its own by that name. An empty one
    // changes nothing, here and below.
    const HttpHeaders& applicationHeaders() const { return applicationHeaders_; }
    void setApplicationHeader(const QByteArray& name, const QByteArray& value) {
        set(applicationHeaders_, name, value);
    }
    void removeApplicationHeader(const QByteArray& name) { applicationHeaders_.remove(name); }
    void removeAllApplicationHeaders() { applicationHeaders_ = {}; }

    // Headers and query parameters that go with every call, unless the call has
    // its own by that name. Headers that the gateway itself reads are left out.
    const HttpHeaders& globalHeaders() const { return globalHeaders_; }
    void setGlobalHeader(const QByteArray& name, const QByteArray& value) {
        set(globalHeaders_, name, value);
    }
    void removeGlobalHeader(const QByteArray& name) { globalHeaders_.remove(name); }
    const QMap<QString, QString>& globalParameters() const { return globalParameters_; }
    void setGlobalParameter(const QString& name, const QString& value) { globalParameters_[name] = value; }
    void removeGlobalParameter(const QString& name) { globalParameters_.remove(name); }
    // For developers: marks every call, by an identifier and by a project. Empty: no mark.
    void setDebugId(const QString& identifier);
    void setTproject(const QString& project);

    // The versions of the last command and configuration that the gateway sent, as "0|0".
    QString commandVersions() const;

private:
    void moveOlderDeviceIdentifier();
    static void set(HttpHeaders& headers, const QByteArray& name, const QByteArray& value);

    platform::UserDefaults& defaults_;
    VNSDKPersistentStorage& storage_;
    Environment environment_ = Environment::Online;
    QUrl gateway_;
    QString appKey_;
    QString securityAppKey_;
    QSet<QString> securityApis_; // "api$version"
    quint64 features_ = https | unitRouting | unitsByDevice;
    QString uid_;
    QString customErrorMessage_;
    QString channelTag_;
    double timestampOffset_;
    std::optional<Location> location_;
    HttpHeaders applicationHeaders_;
    HttpHeaders globalHeaders_;
    QMap<QString, QString> globalParameters_;
};
