/*
 * Passes native notifications on to the pages that subscribed to them. Subscribing translates the
 * event name into a notification name, under which the ids of the views are kept, and the first
 * view starts the observer. A posted notification is brought to the main thread, translated back
 * through its bridge and sent as a script to each view still found by its id. When the last view
 * leaves, the observer goes too.
 */
#include "LQHybridEventCenter.h"

#include "Base/Core/LQLogFactory.h"
#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Command/PageJson.h"
#include "Bridge/WebView/PontelWebView.h"
#include "platform/MainThread.h"

#include <ranges>

using namespace Qt::StringLiterals;

QVariantMap LQBaseEventBridge::payload(const QVariantMap& userInfo) const {
    QVariantMap payload{{u"event"_s, hybridEventName_}};
    // Goes in second and wins on equal keys, so an "event" in the notification would replace the
    // name set above.
    payload.insert(userInfo);
    return payload;
}

LQHybridEventCenter& LQHybridEventCenter::sharedInstance() {
    static LQHybridEventCenter center;
    return center;
}

void LQHybridEventCenter::registerEventBridge(std::unique_ptr<LQBaseEventBridge> bridge) {
    bridges_.push_back(std::move(bridge));
}

// A name without a bridge is returned unchanged, so a page may also subscribe by the
// notification's own name.
QString LQHybridEventCenter::notificationOf(const QString& eventName) const {
    for (const auto& bridge : bridges_ | std::views::reverse) {
        if (bridge->hybridEventName() == eventName)
            return bridge->bridgeEventName();
    }
    return eventName;
}

LQBaseEventBridge* LQHybridEventCenter::bridgeOf(const QString& notification) const {
    for (const auto& bridge : bridges_ | std::views::reverse) {
        if (bridge->bridgeEventName() == notification)
            return bridge.get();
    }
    return nullptr;
}

void LQHybridEventCenter::subscribe(const QString& eventName, const PontelWebView& view) {
    const QString notification = notificationOf(eventName);
    if (notification.isEmpty())
        return;
    // Has to be tested before the lookup with [] below, which creates the entry. The entry thus
    // stands for a running observer, and there is one for each notification, however many views
    // listen.
    if (!subscribers_.contains(notification)) {
        platform::NotificationCenter::defaultCenter().addObserver(
            this, notification, [this](const platform::Notification& posted) {
                // The subscriber table has no lock, so other threads only hand over a copy of the
                // notification.
                if (platform::isMainThread())
                    notify(posted);
                else
                    platform::runOnMainThread([this, posted] { notify(posted); });
            });
    }
    QSet<QString>& subscribers = subscribers_[notification];
    // A repeated subscription stops here and doesn't call the bridge again.
    if (subscribers.contains(view.uuid()))
        return;
    subscribers.insert(view.uuid());
    if (LQBaseEventBridge* const bridge = bridgeOf(notification))
        bridge->onEverySubscribeEvent();
}

void LQHybridEventCenter::unsubscribe(const QString& eventName, const PontelWebView& view) {
    unsubscribeFrom(notificationOf(eventName), view.uuid());
}

void LQHybridEventCenter::unsubscribeAll(const QString& webViewId) {
    // keys() is a copy, which lets the call below erase entries during the loop.
    for (const QString& notification : subscribers_.keys())
        unsubscribeFrom(notification, webViewId);
}

void LQHybridEventCenter::unsubscribeFrom(const QString& notification, const QString& webViewId) {
    const auto subscribers = subscribers_.find(notification);
    if (subscribers == subscribers_.end())
        return;
    subscribers->remove(webViewId);
    if (subscribers->isEmpty()) {
        // Entry and observer go together; if the entry stayed, the next subscription would not
        // start an observer.
        subscribers_.erase(subscribers);
        platform::NotificationCenter::defaultCenter().removeObserver(this, notification);
        if (LQBaseEventBridge* const bridge = bridgeOf(notification))
            bridge->onAllUnSubscribeEvent();
    }
}

void LQHybridEventCenter::notify(const platform::Notification& notification) {
    const LQBaseEventBridge* const bridge = bridgeOf(notification.name);
    const QString name = bridge ? bridge->hybridEventName() : notification.name;
    const QVariantMap payload = bridge ? bridge->payload(notification.userInfo) : notification.userInfo;
    // Both texts go in with one arg call, so a "%2" inside the name is left alone.
    const QString script =
        u"LqHybrid.fireEvent(%1,%2)"_s.arg(PageJson::literal(name), PageJson::lenient(payload));
    LQLog(u"Pontel"_s, u"Hybrid Event Callback: "_s + script);
    // A copy, so the loop holds even if subscriptions change meanwhile. It is empty when a
    // notification handed over from another thread arrives after the last view has left.
    const QSet<QString> subscribers = subscribers_.value(notification.name);
    for (const QString& webViewId : subscribers) {
        if (PontelWebView* const view = LQHybridCommandExecutor::lookupWebView(webViewId))
            view->tellPage(script);
    }
}
