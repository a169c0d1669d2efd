#include "VNSDKErrorResponse.h"

#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "GatewayErrors.h"
#include "WexoExtResponse.h"

using namespace Qt::StringLiterals;

VNSDKErrorResponse VNSDKErrorResponse::from(const WexoExtResponse& response) {
    VNSDKErrorResponse record;
    record.uikitError = gatewayError(response);
    record.errorCode = response.code;
    const QString custom = VNSDKConfiguration::shareInstance().customErrorMessage();
    const bool ofSystem = !isRefusal(record.uikitError);
    record.msg = ofSystem && !custom.isEmpty() ? custom : record.uikitError.message;
    record.sub_code = response.subCode;
    record.sub_msg = response.subMessage;
    record.mappingCode = record.uikitError.details.value(u"mappingCode"_s).toString();
    return record;
}

VNSDKErrorResponse VNSDKErrorResponse::modelWithJSON(const QVariantMap& json) {
    const auto text = [&json](const char* name) { return json.value(QString::fromLatin1(name)).toString(); };
    VNSDKErrorResponse record;
    record.errorCode = text("code");
    record.msg = text("msg");
    record.sub_code = text("sub_code");
    record.sub_msg = text("sub_msg");
    record.mappingCode = text("mappingCode");
    record.args = json.value(u"args"_s).toMap();
    record.raw = json.value(u"raw"_s, json).toMap();
    return record;
}

bool VNSDKErrorResponse::isNetWorkError() const {
    return errorCode == u"httprequest-timeout" || errorCode == u"networkerror";
}

bool VNSDKErrorResponse::isQovAuthenticationError() const {
    return errorCode == u"26" || errorCode == u"27";
}

bool VNSDKErrorResponse::isInvalidSIDError() const {
    return errorCode == u"ERR_SID_INVALID" || errorCode == u"FAIL_SYS_SESSION_EXPIRED";
}

bool VNSDKErrorResponse::isAuthRejectError() const {
    return errorCode == u"ERRCODE_AUTH_REJECT" || errorCode == u"FAIL_SYS_ILEGEL_SIGN";
}

bool VNSDKErrorResponse::isResponseDataParseError() const {
    return errorCode == u"responsedataparseerror";
}

bool VNSDKErrorResponse::isResponseDataIsHtmlOrScriptError() const {
    return isResponseDataParseError() && sub_code == u"responsedataishtmlOrscript";
}

bool VNSDKErrorResponse::isResponseDataUnknowTypeError() const {
    return isResponseDataParseError() && sub_code == u"responsedataunknowtype";
}

QString VNSDKErrorResponse::description() const {
    return u"\nmsg:%1\nerrorCode:%2\nsub_msg:%3\nsub_code:%4"_s.arg(msg, errorCode, sub_msg, sub_code);
}
