#include "LoginAdapter.h"

#include "platform/MainThread.h"

namespace {

constexpr size_t mostWaiters = 256; // more calls than that are a fault, not a busy page

} // namespace

LoginAdapter& LoginAdapter::sharedInstantce() {
    static LoginAdapter adapter;
    return adapter;
}

std::shared_ptr<LoginProtocol> LoginAdapter::setCustomLoginModule(std::shared_ptr<LoginProtocol> module) {
    return std::exchange(module_, std::move(module));
}

void LoginAdapter::logout() {
    if (module_)
        module_->logout();
}

void LoginAdapter::markInvalidLogin() {
    if (module_)
        module_->markInvalidLogin();
}

void LoginAdapter::storeSessionWithLoginResult(const QVariantMap& session) {
    if (module_)
        module_->storeSessionWithLoginResult(session);
}

LoginAdapter::Attempt LoginAdapter::tryLogin(int option, const QVariantMap& extraInfo,
                                             LoginProtocol::Finished waiter, bool force) {
    if (!module_ || waiters_.size() >= mostWaiters)
        return Attempt::Impossible;
    if (!running_ && !force && module_->isValidLogin())
        return Attempt::AlreadyValid;
    waiters_.push_back(std::move(waiter));
    if (std::exchange(running_, true))
        return Attempt::Waiting;
    module_->loginWithLoginOption(option, extraInfo, [this](LoginOutcome outcome) {
        platform::runOnMainThread([this, outcome] { finish(outcome); });
    });
    return Attempt::Started;
}

void LoginAdapter::finish(LoginOutcome outcome) {
    // Over before anyone hears of it: a waiter may need the next sign-in.
    running_ = false;
    for (const LoginProtocol::Finished& waiter : std::exchange(waiters_, {}))
        waiter(outcome);
}
