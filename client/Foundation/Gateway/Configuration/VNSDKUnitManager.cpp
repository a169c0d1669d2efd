#include "VNSDKUnitManager.h"

#include "Gateway/Transport/VNSDKConnection.h"
#include "platform/MainThread.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

namespace {

const QString unitsKey = QStringLiteral("kVNSDKUserUnitConfigureKey");
const QString unitUserKey = QStringLiteral("kVNSDKUnitUserID");
const QString unitPrefixKey = QStringLiteral("kVNSDKUnitPrefix");
const QString unitTypeKey = QStringLiteral("kVNSDKUnitUnitType");
const QString apiListKey = QStringLiteral("kVNSDKUnitAPIListKey");
const QString apiListVersionKey = QStringLiteral("kVNSDKUnitAPIListVersionKey");

// The prefix becomes part of a host name that signed calls go to; anything but
// a piece of a name could lead them elsewhere.
bool isHostPrefix(const QString& prefix) {
    static const QRegularExpression allowed(QStringLiteral("\\A[A-Za-z0-9.-]+\\z"));
    return allowed.match(prefix).hasMatch();
}

// "name=first,name=second": only the positions count.
std::optional<std::pair<QString, QString>> twoValues(const QByteArray& header) {
    const QStringList pairs = QString::fromUtf8(header).remove(u' ').split(u',');
    if (pairs.size() != 2)
        return std::nullopt;
    const QStringList first = pairs[0].split(u'=');
    const QStringList second = pairs[1].split(u'=');
    if (first.size() != 2 || second.size() != 2 || first[1].isEmpty() || second[1].isEmpty())
        return std::nullopt;
    return std::pair(first[1], second[1]);
}

QString apiKey(const QString& api, const QString& version) {
    return (api + u'_' + version).toLower();
}

} // namespace

VNSDKUnitManager& VNSDKUnitManager::shareInstance() {
    static VNSDKUnitManager manager(platform::UserDefaults::standard());
    return manager;
}

VNSDKUnitManager::VNSDKUnitManager(platform::UserDefaults& defaults)
    : m_defaults(defaults), m_units(defaults.value(unitsKey).toMap()) {
    setApiList(defaults.value(apiListKey).toMap());
}

QString VNSDKUnitManager::prefix(const QString& userId) const {
    const QString prefix = m_units.value(userId).toMap().value(unitPrefixKey).toString();
    return isHostPrefix(prefix) ? prefix : QString();
}

std::optional<VNSDKUnitManager::Route> VNSDKUnitManager::route(const QString& api, const QString& version,
                                                               const QString& userId,
                                                               const QUrl& gateway) const {
    const bool inUnit = m_units.value(userId).toMap().value(unitTypeKey).toInt() != 0;
    const QString prefix = this->prefix(userId);
    if (!inUnit || prefix.isEmpty() || m_apiListVersion.isEmpty() || !m_apis.contains(apiKey(api, version)))
        return std::nullopt;
    QUrl unit = gateway;
    unit.setHost(prefix + gateway.host());
    return Route{unit, m_apiListVersion};
}

void VNSDKUnitManager::handleAnswer(const HttpHeaders& headers, const QString& userId) {
    if (const auto list = twoValues(headers.value("x-m-update-unitapi")))
        fetchApiList(list->second, list->first);
    if (const auto unit = twoValues(headers.value("x-m-update-unitinfo")))
        setUnit(userId, unit->first.compare(u"unit", Qt::CaseInsensitive) == 0, unit->second);
}

void VNSDKUnitManager::setUnit(const QString& userId, bool inUnit, const QString& prefix) {
    if (userId.isEmpty() || !isHostPrefix(prefix))
        return;
    const QVariantMap unit{{unitUserKey, userId}, {unitPrefixKey, prefix}, {unitTypeKey, int(inUnit)}};
    if (m_units.value(userId).toMap() == unit)
        return;
    m_units.insert(userId, unit);
    m_defaults.setValue(unitsKey, m_units);
}

void VNSDKUnitManager::fetchApiList(const QString& text, const QString& version) {
    if (m_fetching || (!m_apis.isEmpty() && version.compare(m_apiListVersion, Qt::CaseInsensitive) == 0))
        return;
    const QUrl url(text.contains(u"://") ? text : QStringLiteral("https://") + text);
    if (!url.isValid() || (url.scheme() != u"http" && url.scheme() != u"https"))
        return;
    m_fetching = true;
    HttpRequest request;
    request.url = url;
    VNSDKConnection::start(request, [this](const HttpOutcome& outcome) {
        const QJsonObject list = QJsonDocument::fromJson(outcome.body).object();
        platform::runOnMainThread([this, list = outcome.status == 200 ? list.toVariantMap() : QVariantMap()] {
            m_fetching = false;
            setApiList(list);
        });
    });
}

void VNSDKUnitManager::setApiList(const QVariantMap& list) {
    if (list.isEmpty())
        return;
    m_apiListVersion = list.value(QStringLiteral("version")).toString();
    m_apis.clear();
    for (const QVariant& element : list.value(QStringLiteral("apilist")).toList()) {
        const QVariantMap entry = element.toMap();
        const QString api = entry.value(QStringLiteral("api")).toString();
        const QString version = entry.value(QStringLiteral("v")).toString();
        if (!api.isEmpty() && !version.isEmpty())
            m_apis.insert(apiKey(api, version));
    }
    m_defaults.setValue(apiListKey, list);
    m_defaults.setValue(apiListVersionKey, m_apiListVersion);
}
