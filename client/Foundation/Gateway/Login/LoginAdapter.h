#pragma once

#include "LoginProtocol.h"

#include <memory>
#include <vector>

// The gateway's way to the login module: one sign-in at a time, for all calls
// that wait for it. Without a module nobody is signed in and no sign-in starts.
// Main thread only.
class LoginAdapter {
public:
    enum class Attempt {
        Impossible = 0, // no module, or too many are waiting: `waiter` is dropped
        Waiting = 1,    // for the sign-in that is running already
        Started = 2,
        AlreadyValid = 3, // nothing to wait for: `waiter` is dropped
    };

    static LoginAdapter& sharedInstantce();

    // Set it before the first call, so that it hears of an earlier release's
    // session. Gives back the module that was there.
    std::shared_ptr<LoginProtocol> setCustomLoginModule(std::shared_ptr<LoginProtocol> module);

    bool isValidLogin() const { return module_ && module_->isValidLogin(); }
    QVariantMap currentSession() const { return module_ ? module_->currentSession() : QVariantMap(); }
    bool isProcessingLogin() const { return module_ && module_->isProcessingLogin(); }
    void logout();
    void markInvalidLogin();
    void storeSessionWithLoginResult(const QVariantMap& session);

    // `waiter` runs once, on a later turn of the main event loop. `force`: also with a valid session.
    Attempt tryLogin(int option, const QVariantMap& extraInfo, LoginProtocol::Finished waiter,
                     bool force = false);

private:
    void finish(LoginOutcome outcome);

    std::shared_ptr<LoginProtocol> module_;
    std::vector<LoginProtocol::Finished> waiters_;
    bool running_ = false;
};
