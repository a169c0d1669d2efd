#include "LQCommon.h"

#include "platform/NotificationCenter.h"

namespace LQCommon {
namespace {

std::function<void(QObject*, const QString&)>& clickHandler() {
    static std::function<void(QObject*, const QString&)> handler;
    return handler;
}

} // namespace

void registerHrefClickHandler(std::function<void(QObject*, const QString&)> handler) {
    clickHandler() = std::move(handler);
}

void postHrefDidClick(QObject* sender, const QString& href) {
    platform::NotificationCenter::defaultCenter().post(LQHrefDidClickNotification, sender,
                                                       {{LQHrefKey, href}});
    if (clickHandler())
        clickHandler()(sender, href);
}

} // namespace LQCommon
