#pragma once

#include "platform/UserDefaults.h"

#include <QHash>

class LoginAdapter;

// The gateway session of the signed-in user. What isn't set here is answered by
// the login module's session. Each value is kept enciphered in the user
// defaults. Main thread only.
//
// A session that an earlier release left is handed to the login module, once:
// who it was stays known here, the session itself is forgotten.
class VNSDKAccountInfo {
public:
    enum Field {
        AppToken,
        Pubkey,
        QovSession,
        Sid,
        Nick,
        UserId,
        LoginToken,
        Ecode,
        Logintime,
        Cookies, // as JSON text
        SsoToken,
        Password,
        LoginKey,
        SidInvalidTime,
    };

    static VNSDKAccountInfo& shareInstance();
    VNSDKAccountInfo(platform::UserDefaults& defaults, LoginAdapter& login);

    QString value(Field field) const;
    // An empty value removes the entry. Another user's id posts
    // "kVNSDKLoginSuccessNotifation" half a second later.
    void setValue(Field field, const QString& value);

    QString sid() const { return value(Sid); }
    QString userId() const { return value(UserId); }

    // Forgets the session and posts "kVNSDKLogoutNotifation" on the next turn of
    // the event loop. Nick, user id, password and login key stay.
    void clearAccountInfo();

private:
    void handOverOlderSession();
    void forgetSession();
    QString stored(Field field) const;

    platform::UserDefaults& defaults_;
    LoginAdapter& login_;
    QHash<Field, QString> values_;
};
