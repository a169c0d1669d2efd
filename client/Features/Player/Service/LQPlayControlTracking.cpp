#include "LQPlayControlTracking.h"

#include "Base/Core/LQLogFactory.h"
#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto property = "playcontrol_userInfo";

} // namespace

void LQPlayControlTracking::setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo) {
    control->setProperty(property, userInfo);
}

std::optional<QVariantMap> LQPlayControlTracking::playcontrol_userInfo(const QObject* control) {
    const QVariant userInfo = control ? control->property(property) : QVariant();
    return userInfo.isValid() ? std::optional(userInfo.toMap()) : std::nullopt;
}

void LQPlayControlTracking::track(const QObject* sender, Click click) {
    static const struct {
        QString control, action;
    } names[] = {
        {u"control.playpause"_s, u"play"_s},
        {u"control.playpause"_s, u"pause"_s},
        {u"control.prev"_s, {}},
        {u"control.next"_s, {}},
        {u"control.togglefav"_s, u"fav"_s},
        {u"control.togglefav"_s, u"unfav"_s},
    };
    auto parameters = playcontrol_userInfo(sender);
    if (!parameters)
        return;
    const auto& [control, action] = names[int(click)];
    if (!action.isNull())
        parameters->insert(u"action"_s, action);
    LQLog(u"Default"_s, u"==== [%1], (source: %2)"_s.arg(control, parameters->value(u"source"_s).toString()));
    LQStatistics::sendClickEvent(control, u"player"_s, *parameters);
}
