#include "GatewayErrors.h"

#include "WexoExtResponse.h"

#include <QHash>

#include <span>

namespace {

const QString serviceFailed = QStringLiteral("服务竟然出错了");
const QString networkFailed = QStringLiteral("网络竟然崩溃了");
const QString overloaded = QStringLiteral("竟然被挤爆了");

struct Mapping {
    QString code;
    QString message;
};

// Server codes have consecutive mapping codes in this order; keep it.
constexpr const char* protocolCodes[] = {
    // ES10000…
    "FAIL_SYS_API_STOP_SERVICE",
    "FAIL_SYS_SM_ODD_REQUEST",
    "FAIL_SYS_API_NOT_FOUNDED",
    "FAIL_SYS_SESSION_EXPIRED",
    "FAIL_SYS_SYSTEM_BUSY_ERROR",
    "FAIL_SYS_SERVLET_ASYNC_START_FAIL",
    "FAIL_SYS_FLOWLIMIT",
    "FAIL_SYS_API_UNAUTHORIZED",
    "FAIL_SYS_PROTOPARAM_MISSED",
    "FAIL_SYS_PROTOVER_MISSED",
    "FAIL_SYS_REQUEST_EXPIRED",
    "FAIL_SYS_ILEGEL_SIGN",
    "FAIL_SYS_INVALID_HTTP_METHOD",
    "FAIL_SYS_BADARGUMENT_T",
    "FAIL_SYS_UNKNOWN_APP",
    "FAIL_SYS_INTERNAL_FAULT",
    "FAIL_SYS_TRAFFIC_LIMIT",
    "FAIL_SYS_BIZPARAM_TYPE_ERROR",
    "FAIL_SYS_BIZPARAM_MISSED",
    "FAIL_SYS_QOVAUTHPARAM_MISSED",
    "FAIL_SYS_QOVAUTH_FAILED",
    "FAIL_SYS_QOVAUTH_ACCESSTOKENEXPIRED_ERROR",
    "FAIL_SYS_QOVAUTH_TRAFFICLIMIT_ERROR",
    "FAIL_SYS_QOVUNAUTHAPI_ERROR",
    "FAIL_SYS_QOVAUTH_FAULT",
    "FAIL_SYS_RETMISSED_ERROR",
    "FAIL_SYS_PARAMINVALID_ERROR",
    "SYSTEM_ERROR",
    "FAIL_SYS_UNAUTHORIZED_ENTRANCE",
    "FAIL_SYS_SESSION_ERROR",
    "FAIL_SYS_MT_ODD_REQUEST",
    "FAIL_SYS_EXPIRED_REQUEST",
    "FAIL_SYS_PORTOCOLPARAM_INVALID",
    "FAIL_SYS_INVALID_PROTOCOLVERSION",
    "FAIL_SYS_ILLEGAL_ARGUMENT_CHTAG",
    "FAIL_SYS_PARAM_MISSING",
    "FAIL_SYS_PARAM_FORMAT_ERROR",
    "FAIL_SYS_ILLEGAL_ACCESS_TOKEN",
    "FAIL_SYS_ACCESS_TOKEN_STOP_SERVICE",
    "FAIL_SYS_ACCESS_TOKEN_INTERNAL_FAULT",
    "FAIL_SYS_ACCESS_TOKEN_TRAFFIC_LIMIT",
    "FAIL_SYS_ACCESS_TOKEN_EXPIRED",
    "FAIL_SYS_ACCESS_TOKEN_PARAM_INVALID",
    "FAIL_SYS_ACCESS_TOKEN_UNKNOWN_ERROR",
};
constexpr const char* serviceCodes[] = {
    // ES20000…
    "FAIL_SYS_SERVICE_NOT_EXIST",
    "FAIL_SYS_SERVICE_TIMEOUT",
    "FAIL_SYS_SERVICE_FAULT",
};
constexpr const char* forwardingCodes[] = {
    // ES30000…
    "FAIL_SYS_HTTP_QUERYIP_ERROR",    "FAIL_SYS_HTTP_REQUESTSUBMIT_FAILED", "FAIL_SYS_HTTP_INVOKE_ERROR",
    "FAIL_SYS_HTTP_RESPONSE_TIMEOUT", "FAIL_SYS_HTTP_CONNECT_TIMEOUT",
};
constexpr const char* innerCodes[] = {
    // ES40000…
    "UNKNOWN_FAIL_CODE",
    "FAIL_SYS_KDZ_THROWN_EXCEPTION",
    "FAIL_SYS_SERVICE_INNER_FAULT",
    "FAIL_SYS_HTTP_RESULT_FIELDMISSED",
};

// Codes that the client gives by itself. Those with "IOS_SYS_" are an older
// client's names for the same failures: nothing gives them any more, and a
// service that answers with one speaks for itself.
const QHash<QString, Mapping>& localMappings() {
    static const QHash<QString, Mapping> mappings = {
        {QStringLiteral("IOS_SYS_NO_NETWORK"), {QStringLiteral("IEC10000"), networkFailed}},
        {QStringLiteral("IOS_SYS_NETWORK_ERROR"), {QStringLiteral("IEC10001"), networkFailed}},
        {QStringLiteral("IOS_SYS_NETWORK_ERROR_DRUMO"), {QStringLiteral("IEC10002"), networkFailed}},
        {QStringLiteral("IOS_SYS_API_FLOW_LIMIT_LOCKED"), {QStringLiteral("IEC20000"), overloaded}},
        {QStringLiteral("IOS_SYS_API_41X_ANTI_ATTACK"), {QStringLiteral("IEC20001"), overloaded}},
        {QStringLiteral("IOS_SYS_JSONDATA_BLANK"), {QStringLiteral("IEC30000"), serviceFailed}},
        {QStringLiteral("IOS_SYS_JSONDATA_PARSE_ERROR"), {QStringLiteral("IEC30001"), serviceFailed}},
        {QStringLiteral("vnsdk request not network"), {QStringLiteral("IEC10000"), networkFailed}},
        {QStringLiteral("vnsdk request timeout"), {QStringLiteral("IEC10001"), networkFailed}},
        {QStringLiteral("FAIL_DRUMO"), {QStringLiteral("IEC10002"), networkFailed}},
        {QStringLiteral("302跳转次数过多"), {QStringLiteral("EC011003"), networkFailed}},
        {QStringLiteral("Wrong_Server_Response"), {QStringLiteral("IEC30001"), serviceFailed}},
        {QStringLiteral("FAIL_CLIENT_RESPONSE_FALSIFIED"), {QStringLiteral("IEC30002"), serviceFailed}},
        {QStringLiteral("FAIL"), {QStringLiteral("IEC30003"), serviceFailed}},
        {QStringLiteral("FAIL_LOCAL_ERROR_DUDO_RAR_URIR"), {QStringLiteral("IEC20000"), overloaded}},
    };
    return mappings;
}

const QHash<QString, Mapping>& mappings() {
    static const QHash<QString, Mapping> all = [] {
        QHash<QString, Mapping> table = localMappings();
        const auto add = [&table](std::span<const char* const> codes, int first) {
            for (const char* code : codes)
                table.insert(QString::fromLatin1(code), {u"ES%1"_qs.arg(first++), serviceFailed});
        };
        add(protocolCodes, 10000);
        add(serviceCodes, 20000);
        add(forwardingCodes, 30000);
        add(innerCodes, 40000);
        return table;
    }();
    return all;
}

// Failures of the system, as against an API that says no.
bool isSystemCode(const QString& code) {
    return code.startsWith(u"FAIL_SYS_") || code.startsWith(u"SYSTEM_ERROR") ||
           code.startsWith(u"UNKNOWN_FAIL_CODE") ||
           (localMappings().contains(code) && !code.startsWith(u"IOS_SYS_"));
}

} // namespace

LQError gatewayError(const WexoExtResponse& response) {
    if (response.failure == HttpOutcome::Failure::Network)
        return {QStringLiteral("LQNetwork"), 1, QStringLiteral("网络未连接/网络异常，请检查网络设置"), {}};

    LQError error{QStringLiteral("WEXOBIZERROR"), -900001, response.message, {}};
    if (isSystemCode(response.code)) {
        const Mapping mapping = mappings().value(response.code, {QStringLiteral("EO000000"), serviceFailed});
        error.domain = QStringLiteral("WEXOERROR");
        error.code = -900000;
        if (!response.failure) // those have a message of their own already
            error.message = mapping.message;
        error.details.insert(QStringLiteral("mappingCode"),
                             QString::number(response.httpResponseCode) + mapping.code);
    }

    // Each value has an older and a newer name; callers use both.
    const auto add = [&error](const QString& name, const QString& newerName, const QString& value) {
        error.details.insert(name, value);
        error.details.insert(newerName, value);
    };
    add(QStringLiteral("code"), QStringLiteral("errorCode"), response.code);
    add(QStringLiteral("msg"), QStringLiteral("errorMessage"), error.message);
    if (!response.failure) {
        add(QStringLiteral("subCode"), QStringLiteral("subErrorCode"), response.subCode);
        add(QStringLiteral("subMsg"), QStringLiteral("subErrorMessage"), response.subMessage);
    }
    error.details.insert(QStringLiteral("responseStatusCode"),
                         response.failure ? int(*response.failure) : response.httpResponseCode);
    if (!response.json.isEmpty())
        error.details.insert(QStringLiteral("json"), response.json);
    return error;
}
