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
    return std::exchange(m_module, std::move(module));
}

void LoginAdapter::markInvalidLogin() {
    if (m_module)
        m_module->markInvalidLogin();
}

void LoginAdapter::storeSessionWithLoginResult(const QVariantMap& session) {
    if (m_module)
        m_module->storeSessionWithLoginResult(session);
}

LoginAdapter::Attempt LoginAdapter::tryLogin(int option, const QVariantMap& extraInfo,
                                             LoginProtocol::Finished waiter) {
    if (!m_module || m_waiters.size() >= mostWaiters)
        return Attempt::Impossible;
    if (!m_running && m_module->isValidLogin())
        return Attempt::AlreadyValid;
    m_waiters.push_back(std::move(waiter));
    if (std::exchange(m_running, true))
        return Attempt::Waiting;
    m_module->loginWithLoginOption(option, extraInfo, [this](LoginOutcome outcome) {
        platform::runOnMainThread([this, outcome] { finish(outcome); });
    });
    return Attempt::Started;
}

void LoginAdapter::finish(LoginOutcome outcome) {
    // Over before anyone hears of it: a waiter may need the next sign-in.
    m_running = false;
    for (const LoginProtocol::Finished& waiter : std::exchange(m_waiters, {}))
        waiter(outcome);
}
