#include "ConfigRequest.h"

#include "WebCache/QZVUtils.h"
#include "platform/UserDefaults.h"

using namespace Qt::StringLiterals;

namespace {

const QString groupKey = u"Plinth_Config_ABT"_s;

QString encodedAppVersion(const QString& version) {
    return QString::fromLatin1(QUrl::toPercentEncoding(version, "/?", "-"));
}

} // namespace

std::optional<ConfigVersions> configVersionsToAsk(const PlinthConfig& current, const QString& next,
                                                  const PlinthSettings& settings, qint64 recoveryInterval,
                                                  double now) {
    constexpr double week = 7 * 24 * 3600;
    const bool isOfHere = current.env == settings.environment && current.locale == settings.locale;
    const bool isOld = current.version != PlinthConfigDefaultVersion &&
                       current.lastFullUpdate + double(recoveryInterval) / 1000 < now;
    const bool isFarBehind = QZVUtils::versionInterval(next, current.version) >= week;
    const QString from = isOfHere && !isOld && !isFarBehind ? current.version : PlinthConfigDefaultVersion;
    if (next == PlinthConfigForceUpdateVersion)
        return ConfigVersions{from, PlinthConfigDefaultVersion};
    if (!QZVUtils::compareVersion(next, from, true))
        return {};
    return ConfigVersions{from, next};
}

QString configUrl(const PlinthSettings& settings, ConfigKind kind, const ConfigVersions& versions,
                  const QString& group) {
    const QString locale = settings.locale.isEmpty() ? QString() : u'-' + settings.locale;
    return settings.configPrefix + QString::number(int(kind)) + u'/' + versions.from + u'-' + versions.next +
           u'/' + settings.appKey + u'-' + encodedAppVersion(settings.appVersion) + locale + u'/' + group +
           u"/settings.json"_s;
}

QString targetGroup() {
    const QString group = platform::UserDefaults::standard().value(groupKey).toString();
    return group.size() == 1 && group >= "a"_L1 && group <= "c"_L1 ? group : u"a"_s;
}

void setTargetGroup(const QString& cookie) {
    platform::UserDefaults::standard().setValue(groupKey, cookie);
    platform::UserDefaults::standard().setValue(groupKey, targetGroup());
}

std::optional<qint64> serverTimeOffset(const QList<QNetworkReply::RawHeaderPair>& headers, double start,
                                       double end) {
    constexpr double longest = 0.3;
    if (end - start > longest)
        return {};
    QDateTime date;
    double age = 0;
    for (const auto& [name, value] : headers) {
        if (name.compare("date", Qt::CaseInsensitive) == 0)
            date = QZVUtils::dateFromRFC1123String(QString::fromLatin1(value));
        else if (name.compare("age", Qt::CaseInsensitive) == 0)
            age = value.toDouble();
    }
    if (!date.isValid())
        return {};
    return qint64(((end + start) / 2 - (double(date.toSecsSinceEpoch()) + age)) * 1000);
}
