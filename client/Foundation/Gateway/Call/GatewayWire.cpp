#include "GatewayWire.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/Configuration/VNSDKUnitManager.h"
#include "Gateway/Signing/UrlSign.h"
#include "WexoExtRequest.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSysInfo>

using namespace Qt::StringLiterals;

namespace gatewaywire {
namespace {

// Common servers refuse an address that doesn't fit into 8 KiB with the line around it.
constexpr int longestAddress = 8000;

QByteArray md5(const QByteArray& text) {
    return QCryptographicHash::hash(text, QCryptographicHash::Md5).toHex();
}

QByteArray userAgent() {
    static const QByteArray agent =
        u"WEXOSDK/1.4.0 (%1;%2;Apple;)"_s.arg(QSysInfo::productType(), QSysInfo::productVersion()).toUtf8();
    return agent;
}

// The fields that the gateway puts together again to check the signature.
QByteArray signText(const HttpHeaders& plain, const QString& api, const QString& version,
                    const QByteArray& data) {
    const QList<QByteArray> place = plain.value("x-location").split(','); // longitude first
    const bool placed = place.size() == 2;
    QByteArrayList fields = {
        plain.value("x-zkdid"),
        plain.value("x-uid"),
        plain.value("x-reqbiz-ext"),
        plain.value("x-appkey"),
        md5(data),
        plain.value("x-t"),
        api.toUtf8(),
        version.toUtf8(),
        plain.value("x-sid"),
        plain.value("x-chtag"),
        plain.value("x-devid"),
        placed ? place[1] : QByteArray(),
        placed ? place[0] : QByteArray(),
    };
    if (plain.value("x-exttype") == "open_api")
        fields.append(plain.value("x-extdata"));
    fields.append(plain.value("x-features"));
    return fields.join('&');
}

// What the gateway reads for itself. Headers that are added to every call can't
// take these places, not even when this call leaves one empty.
bool isReserved(const QByteArray& header) {
    static const QSet<QByteArray> names = {
        "x-pv",       "x-appkey",          "x-sid",     "x-uid",      "x-chtag",      "x-t",
        "x-devid",    "x-location",        "x-sign",    "x-zkdid",    "x-reqbiz-ext", "x-app-ver",
        "x-mini-sgx", "x-features",        "x-extdata", "x-exttype",  "x-s-appkey",   "x-unitinfo",
        "x-nq",       "network-send-type", "f-refer",   "user-agent", "content-type"};
    return names.contains(header.toLower());
}

QByteArray formField(const QByteArray& name, const QByteArray& value) {
    return name + '=' + value.toPercentEncoding();
}

} // namespace

Draft draft(const WexoExtRequest& request, const Sending& sending, const VNSDKConfiguration& configuration,
            const VNSDKAccountInfo& account, const VNSDKUnitManager& units) {
    const QString userId = request.userId.isEmpty() ? account.userId() : request.userId;
    const QUrl gateway = configuration.gateway(request.customHost, request.useHttps);
    const auto unit = units.route(request.apiName, request.apiVersion, userId, gateway);
    Draft draft{.gateway = unit ? unit->gateway : gateway,
                .headers = {},
                .gatewayTime = sending.now + configuration.timestampOffset(),
                .query = request.queryParameters};

    const auto add = [&draft](const QByteArray& name, const QByteArray& value) {
        if (!value.isEmpty())
            draft.headers.set(name, value);
    };
    add("x-pv", "5.1");
    add("f-refer", "wexo");
    add("x-app-ver", configuration.appVersion().toUtf8());
    add("x-appkey", configuration.appKey(request.apiName, request.apiVersion).toUtf8());
    add("x-chtag", (request.channelTag.isEmpty() ? configuration.channelTag() : request.channelTag).toUtf8());
    add("x-devid", configuration.deviceID().toUtf8());
    add("x-t", QByteArray::number(qint64(draft.gatewayTime)));
    if (const auto place = configuration.location())
        add("x-location",
            QByteArray::number(place->longitude, 'f', 6) + ',' + QByteArray::number(place->latitude, 'f', 6));
    add("x-sid", account.sid().toUtf8());
    add("x-c-traceid", sending.traceId);
    for (const auto& [name, value] : request.headers)
        add(name, value);
    add("x-uid", userId.toUtf8());
    if (request.userId.isEmpty())
        add("x-uid", configuration.uid().toUtf8());
    add("x-unitinfo", units.prefix(account.userId()).toUtf8());
    add("x-zkdid", configuration.zkdid().toUtf8());
    const QByteArray ownFeatures = draft.headers.value("x-features"); // a call with its own has priority
    const bool priority = sending.resent || request.priority || !ownFeatures.isEmpty();
    const quint64 features = ownFeatures.isEmpty() ? configuration.features() : ownFeatures.toULongLong();
    if (features != 0)
        add("x-features", QByteArray::number(features | (priority ? VNSDKConfiguration::priority : 0)));
    add("x-cmd-v", configuration.commandVersions().toUtf8());
    for (const auto& [name, value] : configuration.applicationHeaders())
        add(name, value);
    add("User-Agent", userAgent());
    if (unit)
        add("x-m-unitapi-v", unit->apiListVersion.toUtf8());

    for (const auto& [name, value] : configuration.globalHeaders()) {
        if (!isReserved(name) && draft.headers.value(name).isEmpty())
            add(name, value);
    }
    const auto global = configuration.globalParameters();
    for (auto parameter = global.cbegin(); parameter != global.cend(); ++parameter) {
        const bool own = std::any_of(draft.query.cbegin(), draft.query.cend(),
                                     [&](const auto& other) { return other.first == parameter.key(); });
        if (!own)
            draft.query.append({parameter.key(), *parameter});
    }
    return draft;
}

HttpRequest seal(const WexoExtRequest& request, const Draft& draft, const SigningSecrets& secrets) {
    // A session that stands in the arguments too is the one of this moment.
    const QString sid = QString::fromUtf8(draft.headers.value("x-sid"));
    QVariantMap parameters = request.parameters;
    if (!sid.isEmpty() && parameters.contains(u"sid"_s))
        parameters.insert(u"sid"_s, sid);
    if (!parameters.isEmpty() && !request.priorityData.isEmpty())
        parameters.insert(u"x-priority-data"_s, request.priorityData);
    // Written once: the digest is over these very bytes.
    const QByteArray data =
        QJsonDocument(QJsonObject::fromVariantMap(parameters)).toJson(QJsonDocument::Compact);
    const QByteArray text = signText(draft.headers, request.apiName, request.apiVersion, data);
    const UrlSignature signature =
        UrlSign(secrets, draft.headers.value("x-appkey"), UrlSignMode::Composite, text, text.size());

    if (signature.error != UrlSignError::None)
        LQLog(u"Gateway"_s, u"[Quellor加签错误]:[ERROR:%1]"_s.arg(int(signature.error)), LQLogError);

    HttpRequest result;
    result.timeout = request.timeout;
    result.sameOriginOnly = true; // session and signature are for nobody else
    for (const auto& [name, value] : draft.headers)
        result.headers.set(name, value.toPercentEncoding());
    result.headers.set("x-sign", signature.text); // empty when signing failed: the gateway says so
    result.headers.set("Content-Type", "application/x-www-form-urlencoded; charset=utf-8");

    QList<std::pair<QString, QString>> query = draft.query;
    for (auto& [name, value] : query) {
        if (name == u"sid" && !sid.isEmpty())
            value = sid;
    }
    // Different with every sending, so that nothing in between answers from a cache.
    const QByteArray time = QByteArray::number(draft.gatewayTime, 'f', 6);
    query.append({u"rnd"_s, QString::fromLatin1(md5(time))});
    result.url = url(draft.gateway, request, query, data);
    const bool posts = request.post || result.url.toEncoded().size() > longestAddress;
    if (posts)
        result.url = url(draft.gateway, request, query, {});

    if (!request.uploads.isEmpty()) {
        MultipartForm form = request.uploads;
        if (posts)
            form.addField(u"data"_s, QString::fromUtf8(data));
        const MultipartForm::Encoded encoded = form.encode();
        result.headers.set("Content-Type", encoded.contentType);
        result.body = encoded.body;
    } else if (posts) {
        result.body = formField("data", data);
    }
    return result;
}

QUrl url(const QUrl& gateway, const WexoExtRequest& request, const QList<std::pair<QString, QString>>& query,
         const QByteArray& data) {
    QByteArrayList pairs;
    for (const auto& [name, value] : query)
        pairs.append(formField(QUrl::toPercentEncoding(name), value.toUtf8()));
    return QUrl::fromEncoded(gateway.toEncoded(QUrl::StripTrailingSlash) + "/gw/" + request.apiName.toUtf8() +
                             '/' + request.apiVersion.toUtf8() + '?' + pairs.join('&') +
                             (data.isNull() ? QByteArray() : '&' + formField("data", data)));
}

QByteArray traceId(const QString& device, double now, int sequence, qint64 process) {
    return device.toUtf8() + QByteArray::number(qint64(now)) +
           QByteArray::number(sequence).rightJustified(4, '0') + '1' + QByteArray::number(process);
}

int nextSequence() {
    static int next = 0;
    return std::exchange(next, (next + 1) % 10'000);
}

} // namespace gatewaywire
