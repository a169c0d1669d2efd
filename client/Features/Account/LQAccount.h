#pragma once

#include "Base/Core/LQError.h"
#include "LQHTTPAuthToken.h"
#include "LQUser.h"

#include <functional>

class QWidget;

// Posted when the sign-in window has closed, whatever came of it.
inline const QString LQAccountLoginDismissNotification = QStringLiteral("account.login.dismiss");

// Signs users in and out, keeps them signed in over restarts, and announces it:
// LQUserDidChangeNotification, after LQUser::currentUser() has changed.
// Main thread only.
class LQAccount {
public:
    // `user`: null if cancelled. `signedInNow`: with the window that this request opened.
    using LoginCompletion = std::function<void(const LQUser* user, bool signedInNow, bool cancelled)>;
    using Success = std::function<void(const LQUser& user)>;
    using Failure = std::function<void(const LQError& error)>;

    static bool authorized() { return LQUser::currentUser().isLogin(); }

    // Runs `completion` at once if someone is signed in, else when the sign-in
    // window has closed. A later request takes the place of one that waits,
    // which then never hears.
    static void checkLoginWithCompletion(LoginCompletion completion);
    static void dismissLogin();

    // With what an earlier sign-in left. Goes on trying while only the network
    // or the service fails.
    static void autoLogin();
    // For when nobody is signed in. An answer that comes after someone else has
    // signed in, or after signing out, is dropped: neither function runs then.
    static void authorizeUser(const QString& account, const QString& password, Success success,
                              Failure failure);
    static void loginWithToken(const LQHTTPAuthToken& token, Success success, Failure failure);
    static void logout();

    // The profile, below this view.
    static void showUserInfo(QWidget* view);
    static void dismissUserInfo();
};
