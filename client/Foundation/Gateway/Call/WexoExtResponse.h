#pragma once

#include "Gateway/Transport/HttpMessage.h"

#include <QVariantMap>

// What came back for a call. The gateway answers with an envelope
// {"ret": ["CODE::message", "SUB::submessage"], "data": {...}}; failures that
// never brought one have codes of our own.
struct WexoExtResponse {
    // Reads an outcome; never fails, since an unreadable answer is a result too.
    static WexoExtResponse from(const HttpOutcome& outcome);
    // For a call that needed a session and was never sent.
    static WexoExtResponse withoutSession(bool loginCancelled);

    bool isSucceed() const { return httpResponseCode == 200 && code == u"SUCCESS"; }

    bool isNetworkError() const {
        return code == u"vnsdk request timeout" || code == u"vnsdk request not network";
    }
    bool isResponseDataParseError() const { return code == u"Wrong_Server_Response"; }

    QString body() const { return QString::fromUtf8(rawbody); }
    // Call and answer in many lines, for a developer's eyes: the session is among them.
    QString description() const;

    int httpResponseCode = 0; // 0 when no answer arrived
    HttpHeaders headers;
    QByteArray rawbody;
    QVariantMap json;    // the whole envelope
    HttpRequest request; // as it was sent
    QString code;
    QString message;
    QString subCode;
    QString subMessage;
    std::optional<HttpOutcome::Failure> failure;
    bool isLoginCancel = false; // the user was asked to sign in and didn't want to
};
