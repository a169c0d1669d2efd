#pragma once

#include <QVariantMap>

#include <functional>

enum class LoginOutcome { SignedIn, Failed, Cancelled };

// What a module that signs users in to the gateway offers. It owns the session:
// "sid", "userId", "nick", "loginToken", "ecode", "loginTime", "cookie",
// "ssoToken" and "sidInvalidTime". Called on the main thread. After each sign-in and
// sign-out it calls WexoService::userChanged().
class LoginProtocol {
public:
    using Finished = std::function<void(LoginOutcome)>;

    virtual ~LoginProtocol() = default;

    virtual bool isValidLogin() const = 0;
    virtual QVariantMap currentSession() const = 0; // empty when nobody is signed in
    // Signs the user in by option 1 or 2. `extraInfo` tells which call found the
    // session expired, if one did. `finished` may come at any time, from any thread.
    virtual void loginWithLoginOption(int option, const QVariantMap& extraInfo, Finished finished) = 0;

    virtual bool isProcessingLogin() const { return false; }
    virtual void logout() {}

    // The gateway no longer takes the session.
    virtual void markInvalidLogin() {}
    // A session that an earlier release of the client left.
    virtual void storeSessionWithLoginResult(const QVariantMap&) {}
};
