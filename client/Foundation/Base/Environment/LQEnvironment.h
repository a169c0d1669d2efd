#pragma once

#include <QString>
#include <QUrl>
#include <functional>

// Where the client runs and what it is. Main thread only.
class LQEnvironment {
public:
    enum Type : quint64 { Local = 0, Test = 1, PreRelease = 2, Production = 3 };
    using ChangeHandler = std::function<void(quint64 type)>;

    static LQEnvironment& environment();

    // One handler for the process. Called within setEnvironmentType(), and so
    // also by the first environment().
    static void registerEnvironmentChangeHandler(ChangeHandler handler);

    quint64 type() const { return currentType_; }
    // Any unknown type is taken for the pre-release service.
    void setEnvironmentType(quint64 type);
    // Scheme and host of the hosted pages.
    QUrl webBaseURL() const { return baseURL_; }

    // The application's version (QCoreApplication::applicationVersion) as a number.
    quint64 appVersion() const;
    QString systemVersion() const;
    // What the service knows this device by: 24 random characters, made once and kept.
    QString zkdid() const;
    QString channelID() const;
    // What the gateway client sends to say which program asks.
    QString chtag() const;

    // Null until the update check knows it.
    QString latestVersionString() const { return latestVersion_; }
    void setLatestVersionString(const QString& version) { latestVersion_ = version; }
    bool needsUpgrade() const;
    QString upgradeFeedsUrl() const;
    // A null text brings the usual feed back.
    void setUpgradeFeedsUrl(const QString& url) { feedsUrl_ = url; }

    // Four parts of two digits each: 7.4.1 is 7040100. 0 for no version.
    static quint64 versionNumberFromString(const QString& version);

private:
    LQEnvironment();

    quint64 currentType_ = Production;
    QUrl baseURL_;
    QString latestVersion_;
    QString feedsUrl_;
};
