/*
 * Registers the commands that pages reach by URL, and passes the application's activation on to
 * the event center. A command does its work within exec() and answers through numberedReply(),
 * under the ticket's number. Events take the other way: the lifecycle's signal becomes a
 * notification, under the name that the event bridge was built with.
 */
#include "BridgeCommands.h"

#include "Bridge/Command/LQApiCommand.h"
#include "Bridge/Command/LQUploadImageCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "Gateway/LQReachabilityManager.h"
#include "Shell/Command/LQCommandManager.h"
#include "platform/ApplicationLifecycle.h"

using namespace Qt::StringLiterals;

namespace {

// The bridge is built with this name and the lifecycle's handler posts under it, so both must go
// on sharing it.
const QString becameActive = u"NSApplicationDidBecomeActiveNotification"_s;

// eventName: the page hears of it until it unsubscribes or goes.
class LQHybridEventSubscribeCommand : public LQBaseHybridCommand {
    // Private here, yet the executor reaches it, as it calls through LQHybridCommand, where exec()
    // is public.
    void exec(PontelWebView& view, const QVariantMap& param) override {
        LQHybridEventCenter::sharedInstance().subscribe(param.value(u"eventName"_s).toString(), view);
        numberedReply(view, param).responseSuccess(QVariantMap{{u"message"_s, u"订阅成功"_s}});
    }
};

class LQHybridEventUnSubscribeCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        LQHybridEventCenter::sharedInstance().unsubscribe(param.value(u"eventName"_s).toString(), view);
        numberedReply(view, param).responseSuccess(QVariantMap{{u"message"_s, u"取消订阅成功"_s}});
    }
};

class LQNetworkHybridCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        const auto status = LQReachabilityManager::sharedIntance().networkStatus();
        // The state at the moment of the call. Pages get these numbers, so they must stay even if
        // the enumeration changes; whatever is neither WiFi nor cellular counts as 0.
        const int answer = status == LQReachabilityManager::WiFi       ? 1
                           : status == LQReachabilityManager::Cellular ? 2
                                                                       : 0;
        numberedReply(view, param).responseSuccess(QVariantMap{{u"status"_s, answer}});
    }
};

class LQApplicationActiveEventBridge : public LQBaseEventBridge {
public:
    LQApplicationActiveEventBridge() : LQBaseEventBridge(u"AppStateChangedEvent"_s, becameActive) {}
    // What came with the notification is dropped: the base class gets active = true each time.
    QVariantMap payload(const QVariantMap&) const override {
        return LQBaseEventBridge::payload({{u"active"_s, true}});
    }
};

} // namespace

void registerBridgeCommands() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    // Accepts commands that derive from LQHybridCommand and finds the view to hand them.
    manager.registerCommandExecutor(std::make_unique<LQHybridCommandExecutor>());
    // The two event commands are the classes above. Including LQEventCommands.h here would make
    // their names ambiguous.
    manager.registerCommand<LQHybridEventSubscribeCommand>(u"lqhybrid://event/subscribe"_s);
    manager.registerCommand<LQHybridEventUnSubscribeCommand>(u"lqhybrid://event/unsubscribe"_s);
    manager.registerCommand<LQApiCommand>(u"lqhybrid://wexo/send"_s);
    manager.registerCommand<LQUploadImageCommand>(u"lqhybrid://upload/image"_s);
    manager.registerCommand<LQNetworkHybridCommand>(u"lqcommand://network/getNetworkStatus"_s);

    LQHybridEventCenter& events = LQHybridEventCenter::sharedInstance();
    events.registerEventBridge(std::make_unique<LQApplicationActiveEventBridge>());
    auto& lifecycle = platform::ApplicationLifecycle::instance();
    // The event center as context ends the connection with it. Calling this function twice would
    // connect twice and post two notifications for each activation.
    QObject::connect(&lifecycle, &platform::ApplicationLifecycle::didBecomeActive, &events,
                     [] { platform::NotificationCenter::defaultCenter().post(becameActive); });
}
