/*
 * Stores each control's href in a dynamic property and sends clicks first to observers, then to
 * the one handler, if it is set.
 */
#include "LQHref.h"

#include "NotificationCenter.h"

#include <QVariant>

namespace LQHref {
namespace {

constexpr const char* property = "href";

std::function<void(QObject*, const QString&)>& clickHandler() {
    // Built at first use, so registering is possible even during static initialisation.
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

QString of(const QObject* control) {
    // An unset property gives a null string, by which set() knows that the control is not
    // connected yet.
    return control->property(property).toString();
}

void remember(QObject* control, const QString& href) {
    control->setProperty(property, href);
}

} // namespace LQHref
