#pragma once

#include "Base/Core/LQError.h"
#include "LQHTTPAuthToken.h"
#include "LQUser.h"

#include <functional>

class QWidget;

// Signs users in and out. Main thread only.
class LQAccount {
public:
    // The user, null if cancelled. `signedInNow`: through the window that this request opened.
    using LoginCompletion = std::function<void(LQUser* user, bool signedInNow, bool cancelled)>;
    using Success = std::function<void(LQUser& user)>;
    using Failure = std::function<void(const LQError& error)>;

    static bool authorized() { return LQUser::currentUser().isLogin(); }

    // Runs `completion` at once if someone is signed in, else when the sign-in
    // window closes. A second request takes the pending one's place, which then
    // never hears.
    static void checkLoginWithCompletion(LoginCompletion completion);
    static void dismissLogin();

    // With what an earlier sign-in left. Its outcome is announced.
    static void autoLogin();
    static void authorizeUser(const QString& account, const QString& password, Success success,
                              Failure failure);
    static void loginWithToken(const LQHTTPAuthToken& token, Success success, Failure failure);
    static void logout();

    // The profile, below this view.
    static void showUserInfo(QWidget* view);
    static void dismissUserInfo();
};
