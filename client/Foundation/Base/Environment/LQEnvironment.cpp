/*
 * Holds which service the client talks to, and derives the page address, version numbers, device
 * identifier and update feed. Choosing a type sets the base address and then calls the change
 * handler, which lives outside the object because the constructor already chooses a type. A
 * service under development takes precedence over the hosts used here.
 */
#include "LQEnvironment.h"

#include "Base/Utils/LQStringUtils.h"
#include "LQServiceSettings.h"
#include "platform/UserDefaults.h"

#include <QCoreApplication>
#include <QSysInfo>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {

// A handler registered before the first environment() is called while that object is still being
// built. It must work from its argument then, as calling environment() would enter the unfinished
// initialization again.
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
        return QUrl(u"http://127.0.0.1:8001"_s);
    case LQEnvironment::Test:
        return QUrl(u"https://"_s + LQServiceSettings::testWebHost);
    case LQEnvironment::Production:
        return QUrl(u"https://"_s + LQServiceSettings::webHost);
    default:
        return QUrl(u"https://"_s + LQServiceSettings::preReleaseWebHost);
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
    currentType_ = type;
    baseURL_ = baseOf(type);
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
        const auto key = u"zkdid"_s;
        // A UUID has 16 bytes, which Base64 turns into 24 characters. It is stored before it is
        // read back, so later starts find the same one.
        if (!defaults.contains(key))
            defaults.setValue(key, QString::fromLatin1(QUuid::createUuid().toRfc4122().toBase64()));
        return defaults.value(key).toString();
    }();
    return identifier;
}

QString LQEnvironment::channelID() const {
    return u"100001"_s;
}

QString LQEnvironment::chtag() const {
    return channelID() + u"@pelora_Mac_"_s + QCoreApplication::applicationVersion();
}

// While the latest version is unknown it counts as 0, so no upgrade is asked for.
bool LQEnvironment::needsUpgrade() const {
    return versionNumberFromString(latestVersion_) > appVersion();
}

QString LQEnvironment::upgradeFeedsUrl() const {
    // Tests for null, not for empty: an empty text that isn't null is returned as the address.
    if (!feedsUrl_.isNull())
        return feedsUrl_;
    QUrl feed = LQServiceSettings::developmentService();
    if (feed.isEmpty())
        feed = QUrl(u"https://"_s + LQServiceSettings::updateFeedHost);
    feed.setPath(u"/music/desktop-app/PeloraMac.xml"_s);
    return feed.toString();
}

quint64 LQEnvironment::versionNumberFromString(const QString& version) {
    qint64 number = 0;
    qint64 weight = 1000000;
    for (const QString& part : version.split(u'.')) {
        number += LQStringUtils::leadingNumberText(part).toInt() * weight;
        weight /= 100;
    }
    return quint64(number);
}
