#include "GatewayErrors.h"

#include "WexoExtResponse.h"

#include <span>

using namespace Qt::StringLiterals;

namespace {

const QString serviceFailed = u"服务竟然出错了"_s;
const QString networkFailed = u"网络竟然崩溃了"_s;
const QString overloaded = u"竟然被挤爆了"_s;

const QString offline = u"LQNetwork"_s;
const QString refusal = u"WEXOBIZERROR"_s;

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
const QHash<QString, GatewayMapping>& localMappings() {
    static const QHash<QString, GatewayMapping> mappings = {
        {u"IOS_SYS_NO_NETWORK"_s, {u"IEC10000"_s, networkFailed}},
        {u"IOS_SYS_NETWORK_ERROR"_s, {u"IEC10001"_s, networkFailed}},
        {u"IOS_SYS_NETWORK_ERROR_DRUMO"_s, {u"IEC10002"_s, networkFailed}},
        {u"IOS_SYS_API_FLOW_LIMIT_LOCKED"_s, {u"IEC20000"_s, overloaded}},
        {u"IOS_SYS_API_41X_ANTI_ATTACK"_s, {u"IEC20001"_s, overloaded}},
        {u"IOS_SYS_JSONDATA_BLANK"_s, {u"IEC30000"_s, serviceFailed}},
        {u"IOS_SYS_JSONDATA_PARSE_ERROR"_s, {u"IEC30001"_s, serviceFailed}},
        {u"vnsdk request not network"_s, {u"IEC10000"_s, networkFailed}},
        {u"vnsdk request timeout"_s, {u"IEC10001"_s, networkFailed}},
        {u"FAIL_DRUMO"_s, {u"IEC10002"_s, networkFailed}},
        {u"302跳转次数过多"_s, {u"EC011003"_s, networkFailed}},
        {u"Wrong_Server_Response"_s, {u"IEC30001"_s, serviceFailed}},
        {u"FAIL_CLIENT_RESPONSE_FALSIFIED"_s, {u"IEC30002"_s, serviceFailed}},
        {u"FAIL"_s, {u"IEC30003"_s, serviceFailed}},
        {u"FAIL_LOCAL_ERROR_DUDO_RAR_URIR"_s, {u"IEC20000"_s, overloaded}},
    };
    return mappings;
}

// Failures of the system, as against an API that says no. Success under a failed status
// is one too.
bool isSystemCode(const QString& code) {
    return code == u"SUCCESS" || code.startsWith(u"FAIL_SYS_") || code.startsWith(u"SYSTEM_ERROR") ||
           code.startsWith(u"UNKNOWN_FAIL_CODE") ||
           (localMappings().contains(code) && !code.startsWith(u"IOS_SYS_"));
}

} // namespace

QHash<QString, GatewayMapping>& mappingCodeTable() {
    static QHash<QString, GatewayMapping> all = [] {
        QHash<QString, GatewayMapping> table = localMappings();
        const auto add = [&table](std::span<const char* const> codes, int first) {
            for (const char* code : codes)
                table.insert(QString::fromLatin1(code), {u"ES%1"_s.arg(first++), serviceFailed});
        };
        add(protocolCodes, 10000);
        add(serviceCodes, 20000);
        add(forwardingCodes, 30000);
        add(innerCodes, 40000);
        return table;
    }();
    return all;
}

LQError gatewayError(const WexoExtResponse& response) {
    if (response.failure == HttpOutcome::Failure::Network)
        return {offline, 1, u"网络未连接/网络异常，请检查网络设置"_s, {}};

    LQError error{refusal, -900001, response.message, {}};
    if (isSystemCode(response.code)) {
        const GatewayMapping mapping =
            mappingCodeTable().value(response.code, {u"EO000000"_s, serviceFailed});
        error.domain = u"WEXOERROR"_s;
        error.code = -900000;
        if (!response.failure) // those have a message of their own already
            error.message = mapping.message;
        error.details.insert(u"mappingCode"_s, QString::number(response.httpResponseCode) + mapping.code);
    }

    // Each value has an older and a newer name; callers use both.
    const auto add = [&error](const QString& name, const QString& newerName, const QString& value) {
        error.details.insert(name, value);
        error.details.insert(newerName, value);
    };
    add(u"code"_s, u"errorCode"_s, response.code);
    add(u"msg"_s, u"errorMessage"_s, error.message);
    if (!response.failure) {
        add(u"subCode"_s, u"subErrorCode"_s, response.subCode);
        add(u"subMsg"_s, u"subErrorMessage"_s, response.subMessage);
    }
    error.details.insert(u"responseStatusCode"_s,
                         response.failure ? int(*response.failure) : response.httpResponseCode);
    if (!response.json.isEmpty())
        error.details.insert(u"json"_s, response.json);
    return error;
}

bool isOffline(const LQError& error) {
    return error.domain == offline;
}

bool isRefusal(const LQError& error) {
    return error.domain == refusal;
}
