#pragma once

#include "Base/Core/LQError.h"

struct WexoExtResponse;

// A failure as a flat record, the gateway's older form, with the kinds that its
// codes fall into.
struct VNSDKErrorResponse {
    static VNSDKErrorResponse from(const WexoExtResponse& response);
    // From {"code", "msg", "sub_code", "sub_msg", "args", "mappingCode", "raw"}; a
    // code may be a text or a number.
    static VNSDKErrorResponse modelWithJSON(const QVariantMap& json);

    bool isNetWorkError() const;
    bool isQovAuthenticationError() const;
    bool isInvalidSIDError() const;
    bool isAuthRejectError() const;
    bool isWEXOAuthenticationError() const { return isInvalidSIDError() || isAuthRejectError(); }
    bool isAuthenticationError() const { return isQovAuthenticationError() || isWEXOAuthenticationError(); }
    bool isResponseDataParseError() const;
    bool isResponseDataIsHtmlOrScriptError() const;
    bool isResponseDataUnknowTypeError() const;

    QString description() const; // for logs

    QString errorCode;
    QString msg;
    QString sub_code;
    QString sub_msg;
    QString mappingCode;
    QVariantMap args;
    QVariantMap raw;    // what the record was made from
    LQError uikitError; // what users are told
};
