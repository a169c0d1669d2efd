/*
 * Turns the outcome of one HTTP exchange into the code and message that callers test. If the
 * transport failed, the body is not read and a fixed code stands in. Otherwise the body is parsed
 * as JSON, and the first entry of its "ret" list gives the code and message, the second the
 * sub-code.
 */
#include "Call/WexoExtResponse.h"

#include <QJsonDocument>
#include <QJsonObject>

namespace {

// "CODE::message" cut in two; anything with more or fewer separators is no result.
std::optional<std::pair<QString, QString>> resultEntry(const QVariant& entry) {
    // An index past the end of the list arrives as an invalid variant and is turned away here as
    // well.
    if (entry.typeId() != QMetaType::QString)
        return std::nullopt;
    const QStringList parts = entry.toString().split(QStringLiteral("::"));
    if (parts.size() != 2)
        return std::nullopt;
    return std::pair(parts[0], parts[1]);
}

void readEnvelope(WexoExtResponse& response, QByteArray body) {
    // More may follow the JSON text; the gateway then says where it ends.
    const int length = response.headers.value("m-bin-length").toInt();
    // A missing or unreadable header counts as 0 and leaves the body whole. With a length of 120,
    // a body of 200 bytes is cut to its first 120; without the cut, trailing bytes would make the
    // parse fail.
    if (length > 0 && length < body.size())
        body.truncate(length);
    // Text that is not a JSON object becomes an empty map, which ends in the Wrong_Server_Response
    // branch below.
    response.json = QJsonDocument::fromJson(body).object().toVariantMap();

    const QVariantList results = response.json.value(QStringLiteral("ret")).toList();
    if (const auto result = resultEntry(results.value(0))) {
        std::tie(response.code, response.message) = *result;
    } else {
        response.code = QStringLiteral("Wrong_Server_Response");
        response.message = QStringLiteral("错误的响应，服务端下发数据为空或数据不是wexo格式的数据");
    }
    if (const auto detail = resultEntry(results.value(1)))
        std::tie(response.subCode, response.subMessage) = *detail;
}

} // namespace

WexoExtResponse WexoExtResponse::from(const HttpOutcome& outcome) {
    WexoExtResponse response;
    response.failure = outcome.failure;
    response.httpResponseCode = outcome.status;
    response.headers = outcome.headers;
    if (!outcome.failure) {
        readEnvelope(response, outcome.body);
    } else if (outcome.failure == HttpOutcome::Failure::TimedOut) {
        response.code = QStringLiteral("vnsdk request timeout");
        response.message = QStringLiteral("网络连接超时");
    } else {
        response.code = QStringLiteral("FAIL_DRUMO");
        response.message = QStringLiteral("连接失败");
    }
    return response;
}
