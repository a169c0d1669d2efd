/*
 * Subscribes a page's view to a named event or ends that, then confirms it to the page under the
 * ticket's number. The confirmation doesn't depend on what the event center made of the name.
 */
#include "LQEventCommands.h"

#include "Bridge/Event/LQHybridEventCenter.h"

using namespace Qt::StringLiterals;

void LQHybridEventSubscribeCommand::exec(PontelWebView& view, const QVariantMap& param) {
    LQHybridEventCenter::sharedInstance().subscribe(param.value(u"eventName"_s).toString(), view);
    numberedReply(view, param).responseSuccess(QVariantMap{{u"message"_s, u"订阅成功"_s}});
}

void LQHybridEventUnSubscribeCommand::exec(PontelWebView& view, const QVariantMap& param) {
    LQHybridEventCenter::sharedInstance().unsubscribe(param.value(u"eventName"_s).toString(), view);
    numberedReply(view, param).responseSuccess(QVariantMap{{u"message"_s, u"取消订阅成功"_s}});
}
