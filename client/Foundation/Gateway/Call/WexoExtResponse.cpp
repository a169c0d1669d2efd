#include "WexoExtResponse.h"

#include <QJsonDocument>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

// "CODE::message" cut in two; anything with more or fewer separators is no result.
std::optional<std::pair<QString, QString>> resultEntry(const QVariant& entry) {
    if (entry.typeId() != QMetaType::QString)
        return std::nullopt;
    const QStringList parts = entry.toString().split(u"::"_s);
    if (parts.size() != 2)
        return std::nullopt;
    return std::pair(parts[0], parts[1]);
}

void readEnvelope(WexoExtResponse& response, QByteArray body) {
    // More may follow the JSON text; the gateway then says where it ends.
    const int length = response.headers.value("m-bin-length").toInt();
    if (length > 0 && length < body.size())
        body.truncate(length);
    response.rawbody = body;
    response.json = QJsonDocument::fromJson(body).object().toVariantMap();

    const QVariantList results = response.json.value(u"ret"_s).toList();
    if (const auto result = resultEntry(results.value(0))) {
        std::tie(response.code, response.message) = *result;
    } else {
        response.code = u"Wrong_Server_Response"_s;
        response.message = u"错误的响应，服务端下发数据为空或数据不是wexo格式的数据"_s;
    }
    if (const auto detail = resultEntry(results.value(1)))
        std::tie(response.subCode, response.subMessage) = *detail;
}

// Code and message for a call that got no answer. Codes below -2000 are those of
// network layers that know more than ours; what they don't say is a lost connection.
std::pair<QString, QString> transportFailure(int code) {
    switch (code) {
    case 2:
    case -2003:
    case -2004:
    case -2560:
        return {u"vnsdk request timeout"_s, u"网络连接超时"_s};
    case 3:
    case -5002:
        return {u"FAIL_SYS_SESSION_EXPIRED"_s, u"Session过期"_s};
    case 4:
        return {u"302跳转次数过多"_s, u"系统繁忙，请稍后重试"_s};
    case -1900:
        return {u"vnsdk request not network"_s, u"无网络"_s};
    default:
        return {u"FAIL_DRUMO"_s, u"连接失败"_s};
    }
}

} // namespace

WexoExtResponse WexoExtResponse::from(const HttpOutcome& outcome) {
    WexoExtResponse response;
    response.failure = outcome.failure;
    response.httpResponseCode = outcome.status;
    response.headers = outcome.headers;
    response.request = outcome.request;
    if (outcome.failure)
        std::tie(response.code, response.message) = transportFailure(int(*outcome.failure));
    else
        readEnvelope(response, outcome.body);
    return response;
}

QString WexoExtResponse::description() const {
    const auto title = [line = QString(57, u'-')](const QString& text) { return line + text + line; };
    const auto text = [](const HttpHeaders& values) {
        QByteArrayList lines;
        for (const auto& [name, value] : values)
            lines << name + '=' + value;
        return QString::fromUtf8(lines.join("; "));
    };
    const QString path = request.url.path();
    const QStringList lines{
        title(u"request"_s),
        u"api name: "_s + path.section(u'/', -2, -2),
        u"api version: "_s + path.section(u'/', -1),
        u"request url: "_s + request.url.toString(),
        u"request method: "_s + (request.body.isEmpty() ? u"GET"_s : u"POST"_s),
        u"request headers: "_s + text(request.headers),
        u"request body: "_s + QString::fromUtf8(request.body),
        title(u"response"_s),
        u"error: httpResponseCode: %1 code: "_s.arg(httpResponseCode) + code + u", msg: "_s + message +
            u", subCode: "_s + subCode + u", subMsg: "_s + subMessage,
        u"http response code: %1"_s.arg(httpResponseCode),
        u"http headers: "_s + text(headers),
        u"http body: "_s + body(),
        u"json: "_s + QString::fromUtf8(QJsonDocument::fromVariant(json).toJson(QJsonDocument::Compact)),
        u"is from cache: NO"_s, // the gateway's answers never are
        u"is from expired: NO"_s,
    };
    return lines.join(u'\n') + u"\n\n"_s;
}

WexoExtResponse WexoExtResponse::withoutSession(bool loginCancelled) {
    WexoExtResponse response;
    response.httpResponseCode = 200; // as if the gateway had refused it
    response.code = u"FAIL_SYS_SESSION_EXPIRED"_s;
    response.message = u"服务竟然出错了"_s;
    response.isLoginCancel = loginCancelled;
    return response;
}
