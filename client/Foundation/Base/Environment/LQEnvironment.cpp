#include "LQEnvironment.h"

#include "LQServiceSettings.h"
#include "platform/UserDefaults.h"

#include <QCoreApplication>
#include <QRegularExpression>
#include <QSysInfo>
#include <QUuid>

namespace {

LQEnvironment::ChangeHandler& changeHandler() {
    static LQEnvironment::ChangeHandler handler;
    return handler;
}

QUrl baseOf(quint64 type) {
    const QUrl development = LQServiceSettings::developmentService();
    if (!development.isEmpty())
        return development;
    switch (type) {
    case LQEnvironment::Local:
        return QUrl(QStringLiteral("http://127.0.0.1:8001"));
    case LQEnvironment::Test:
        return QUrl(QStringLiteral("https://") + LQServiceSettings::testWebHost);
    case LQEnvironment::Production:
        return QUrl(QStringLiteral("https://") + LQServiceSettings::webHost);
    default:
        return QUrl(QStringLiteral("https://") + LQServiceSettings::preReleaseWebHost);
    }
}

} // namespace

LQEnvironment& LQEnvironment::environment() {
    static LQEnvironment environment;
    return environment;
}

LQEnvironment::LQEnvironment() {
    setEnvironmentType(Production);
}

void LQEnvironment::registerEnvironmentChangeHandler(ChangeHandler handler) {
    changeHandler() = std::move(handler);
}

void LQEnvironment::setEnvironmentType(quint64 type) {
    currentType = type;
    baseURL = baseOf(type);
    if (changeHandler())
        changeHandler()(type);
}

quint64 LQEnvironment::appVersion() const {
    return versionNumberFromString(QCoreApplication::applicationVersion());
}

QString LQEnvironment::systemVersion() const {
    static const QString version = QSysInfo::prettyProductName();
    return version;
}

QString LQEnvironment::zkdid() const {
    static const QString identifier = [] {
        auto& defaults = platform::UserDefaults::standard();
        const auto key = QStringLiteral("zkdid");
        if (!defaults.contains(key))
            defaults.setValue(key, QString::fromLatin1(QUuid::createUuid().toRfc4122().toBase64()));
        return defaults.value(key).toString();
    }();
    return identifier;
}

QString LQEnvironment::channelID() const {
    return QStringLiteral("100001");
}

QString LQEnvironment::chtag() const {
    return channelID() + QStringLiteral("@pelora_Mac_") + QCoreApplication::applicationVersion();
}

bool LQEnvironment::needsUpgrade() const {
    return versionNumberFromString(latestVersion) > appVersion();
}

QString LQEnvironment::upgradeFeedsUrl() const {
    if (!feedsUrl.isNull())
        return feedsUrl;
    QUrl feed = LQServiceSettings::developmentService();
    if (feed.isEmpty())
        feed = QUrl(QStringLiteral("https://") + LQServiceSettings::updateFeedHost);
    feed.setPath(QStringLiteral("/music/desktop-app/PeloraMac.xml"));
    return feed.toString();
}

quint64 LQEnvironment::versionNumberFromString(const QString& version) {
    static const QRegularExpression leadingNumber(QStringLiteral("^\\s*([+-]?\\d+)"));
    qint64 number = 0;
    qint64 weight = 1000000;
    for (const QString& part : version.split(u'.')) {
        number += leadingNumber.match(part).captured(1).toInt() * weight;
        weight /= 100;
    }
    return quint64(number);
}
