/*
 * Connects the account to the command manager and the event centre. The login command goes through
 * LQAccount and then runs a follow-up command, while getUserInfo and the event bridge both hand
 * out the current user's record.
 */
#include "AccountCommands.h"

#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "LQAccount.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQShell.h"

using namespace Qt::StringLiterals;

namespace {

// Signs in, then runs the command that had to wait for it.
class LQAccountCommand : public LQStaticCommand {
    void exec(const QVariantMap& param) override {
        // `param` is captured by value because the completion may run long after exec has
        // returned, when the sign-in window closes.
        LQAccount::checkLoginWithCompletion([param](const LQUser*, bool, bool cancelled) {
            if (!cancelled)
                LQShell::sharedInstance().exec(param.value(u"_returnAlias"_s).toString(),
                                               param.value(u"_returnParam"_s).toMap());
        });
    }
};

class LQUserHybridCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap&, Answer success, Answer) override {
        // This succeeds with nobody signed in too; the record is then empty.
        success(LQUser::currentUser().source());
    }
};

// Who is signed in now, whatever the notification says.
class LQUserChangedEventBridge : public LQBaseEventBridge {
public:
    LQUserChangedEventBridge() : LQBaseEventBridge(u"UserChangedEvent"_s, LQUserDidChangeNotification) {}
    QVariantMap payload(const QVariantMap&) const override {
        return LQBaseEventBridge::payload(LQUser::currentUser().source());
    }
};

} // namespace

void registerAccountCommands() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommand<LQAccountCommand>(u"lqcommand://account/login"_s);
    // Pages use both schemes.
    manager.registerCommand<LQUserHybridCommand>(u"lqybrid://account/getUserInfo"_s);
    // Both addresses lead to the same class, so a change to its answer reaches pages of either
    // kind.
    manager.registerCommand<LQUserHybridCommand>(u"lqhybrid://account/getUserInfo"_s);
    LQHybridEventCenter::sharedInstance().registerEventBridge(std::make_unique<LQUserChangedEventBridge>());
}
