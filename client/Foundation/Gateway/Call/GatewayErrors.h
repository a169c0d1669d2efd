#pragma once

#include "Base/Core/LQError.h"

#include <QHash>

struct WexoExtResponse;

// What callers are told of a failed call.
//
// "LQNetwork" 1: the network can't be reached. "WEXOERROR" -900000: the network,
// the gateway or the client failed; the message is a short one for users.
// "WEXOBIZERROR" -900001: the API itself said no, in its own words. The details
// hold "errorCode", "errorMessage", "subErrorCode", "subErrorMessage",
// "responseStatusCode", the whole answer under "json" and, for system failures,
// "mappingCode", which support staff find them by.
LQError gatewayError(const WexoExtResponse& response);

// How failures of the system are put to users and to support staff, by their code. May be
// replaced.
struct GatewayMapping {
    QString code;
    QString message;
};
QHash<QString, GatewayMapping>& mappingCodeTable();

bool isOffline(const LQError& error); // the first of these
bool isRefusal(const LQError& error); // the last
