/*
 * Builds a token from the answer to a sign-in and tells the archive how to write one as a CBOR map
 * and read it back.
 */
#include "LQHTTPAuthToken.h"

#include "platform/Archive.h"

#include <QCborMap>

using namespace Qt::StringLiterals;

// Missing entries become empty strings and 0; LQAccount::loginWithToken checks for the empty ones.
LQHTTPAuthToken LQHTTPAuthToken::fromAnswer(const QVariantMap& answer) {
    return {answer[u"accessToken"_s].toString(), answer[u"userId"_s].toString(),
            answer[u"expires"_s].toDouble()};
}

void LQHTTPAuthToken::registerArchive() {
    platform::archive::registerType<LQHTTPAuthToken>(
        u"LQHTTPAuthToken"_s,
        [](const LQHTTPAuthToken& token) {
            return QCborMap{{u"token"_s, token.token},
                            {u"userId"_s, token.userId},
                            {u"expiresTime"_s, token.expiresTime}};
        },
        [](const QCborValue& value) {
            // These keys must match the ones written above, or a stored token reads back empty.
            const QCborMap map = value.toMap();
            return std::optional(LQHTTPAuthToken{map[u"token"_s].toString(), map[u"userId"_s].toString(),
                                                 map[u"expiresTime"_s].toDouble()});
        });
}
