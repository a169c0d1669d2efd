#pragma once

#include <QMetaType>
#include <QString>

// What a sign-in returns; with it the next start signs in without a password.
struct LQHTTPAuthToken {
    QString token;
    QString userId;
    double expiresTime = 0; // milliseconds since 1970; 0: the service didn't say

    // From the service's answer to a sign-in.
    static LQHTTPAuthToken fromAnswer(const QVariantMap& answer);
    // Lets the storage keep tokens; any number of times.
    static void registerArchive();

    bool operator==(const LQHTTPAuthToken&) const = default;
};

Q_DECLARE_METATYPE(LQHTTPAuthToken)
