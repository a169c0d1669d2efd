#pragma once

#include "platform/NotificationCenter.h"

#include <QHash>
#include <QObject>
#include <QSet>

class PontelWebView;

// Carries one native notification to pages, under a name that they know.
class LQBaseEventBridge {
public:
    LQBaseEventBridge(const QString& hybridEventName, const QString& bridgeEventName)
        : hybridEventName_(hybridEventName), bridgeEventName_(bridgeEventName) {}
    virtual ~LQBaseEventBridge() = default;

    QString hybridEventName() const { return hybridEventName_; }
    QString bridgeEventName() const { return bridgeEventName_; }
    // What pages get: "event", then what the notification says.
    virtual QVariantMap payload(const QVariantMap& userInfo) const;
    virtual void onEverySubscribeEvent() {} // a page begins to hear
    virtual void onAllUnSubscribeEvent() {} // no page hears any more

private:
    QString hybridEventName_;
    QString bridgeEventName_;
};

// Which page wants to hear of what. A notification is observed only while a
// page has subscribed to it; one without a bridge goes to pages as it is, under
// its own name. Main thread only, except for the notifications themselves.
class LQHybridEventCenter : public QObject {
    Q_OBJECT
public:
    static LQHybridEventCenter& sharedInstance();

    void registerEventBridge(std::unique_ptr<LQBaseEventBridge> bridge);

    void subscribe(const QString& eventName, const PontelWebView& view);
    void unsubscribe(const QString& eventName, const PontelWebView& view);
    void unsubscribeAll(const QString& webViewId);

private:
    QString notificationOf(const QString& eventName) const;
    LQBaseEventBridge* bridgeOf(const QString& notification) const; // null: it has none
    void unsubscribeFrom(const QString& notification, const QString& webViewId);
    void notify(const platform::Notification& notification);

    std::vector<std::unique_ptr<LQBaseEventBridge>> bridges_; // later ones go first
    QHash<QString, QSet<QString>> subscribers_;               // by notification
};
