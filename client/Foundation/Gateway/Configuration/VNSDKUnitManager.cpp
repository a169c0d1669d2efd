#include "VNSDKUnitManager.h"

#include "Gateway/Transport/VNSDKConnection.h"
#include "platform/MainThread.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

const QString unitsKey = u"kVNSDKUserUnitConfigureKey"_s;
const QString unitUserKey = u"kVNSDKUnitUserID"_s;
const QString unitPrefixKey = u"kVNSDKUnitPrefix"_s;
const QString unitTypeKey = u"kVNSDKUnitUnitType"_s;
const QString apiListKey = u"kVNSDKUnitAPIListKey"_s;
const QString apiListVersionKey = u"kVNSDKUnitAPIListVersionKey"_s;

// The prefix becomes part of a host name that signed calls go to; anything but
// a piece of a name could lead them elsewhere.
bool isHostPrefix(const QString& prefix) {
    static const QRegularExpression allowed(u"\\A[A-Za-z0-9.-]+\\z"_s);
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
    : defaults_(defaults), units_(defaults.value(unitsKey).toMap()) {
    setApiList(defaults.value(apiListKey).toMap());
}

QString VNSDKUnitManager::prefix(const QString& userId) const {
    const QString prefix = units_.value(userId).toMap().value(unitPrefixKey).toString();
    return isHostPrefix(prefix) ? prefix : QString();
}

std::optional<VNSDKUnitManager::Route> VNSDKUnitManager::route(const QString& api, const QString& version,
                                                               const QString& userId,
                                                               const QUrl& gateway) const {
    const bool inUnit = units_.value(userId).toMap().value(unitTypeKey).toInt() != 0;
    const QString prefix = this->prefix(userId);
    if (!inUnit || prefix.isEmpty() || apiListVersion_.isEmpty() || !apis_.contains(apiKey(api, version)))
        return std::nullopt;
    QUrl unit = gateway;
    unit.setHost(prefix + gateway.host());
    return Route{unit, apiListVersion_};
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
    if (units_.value(userId).toMap() == unit)
        return;
    units_.insert(userId, unit);
    defaults_.setValue(unitsKey, units_);
}

void VNSDKUnitManager::fetchApiList(const QString& text, const QString& version) {
    if (fetching_ || (!apis_.isEmpty() && version.compare(apiListVersion_, Qt::CaseInsensitive) == 0))
        return;
    const QUrl url(text.contains(u"://") ? text : u"https://"_s + text);
    if (!url.isValid() || (url.scheme() != u"http" && url.scheme() != u"https"))
        return;
    fetching_ = true;
    HttpRequest request;
    request.url = url;
    VNSDKConnection::start(request, [this](const HttpOutcome& outcome) {
        const QJsonObject list = QJsonDocument::fromJson(outcome.body).object();
        platform::runOnMainThread([this, list = outcome.status == 200 ? list.toVariantMap() : QVariantMap()] {
            fetching_ = false;
            setApiList(list);
        });
    });
}

void VNSDKUnitManager::setApiList(const QVariantMap& list) {
    if (list.isEmpty())
        return;
    apiListVersion_ = list.value(u"version"_s).toString();
    apis_.clear();
    for (const QVariant& element : list.value(u"apilist"_s).toList()) {
        const QVariantMap entry = element.toMap();
        const QString api = entry.value(u"api"_s).toString();
        const QString version = entry.value(u"v"_s).toString();
        if (!api.isEmpty() && !version.isEmpty())
            apis_.insert(apiKey(api, version));
    }
    defaults_.setValue(apiListKey, list);
    defaults_.setValue(apiListVersionKey, apiListVersion_);
}
