/*
 * Counts clicks on the player's controls for the usage statistics. The user info is read once, at
 * construction, from a property of the control, or is made from a bare source name; track() adds
 * the action to a copy of it and sends the event. Without user info nothing is logged or sent.
 */
#include "LQPlayControlTracking.h"

#include "Base/Core/LQLogFactory.h"
#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto property = "playcontrol_userInfo";

} // namespace

LQPlayControlTracking::LQPlayControlTracking(const QObject* control) {
    if (const QVariant userInfo = control ? control->property(property) : QVariant(); userInfo.isValid())
        userInfo_ = userInfo.toMap();
}

LQPlayControlTracking::LQPlayControlTracking(const QString& source) : userInfo_({{u"source"_s, source}}) {}

void LQPlayControlTracking::setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo) {
    control->setProperty(property, userInfo);
}

void LQPlayControlTracking::track(Click click) const {
    // Indexed by Click, so the rows must keep the order of that enum: Pause is 1 and gives the
    // second row. A null action adds no parameter.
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
    if (!userInfo_)
        return;
    QVariantMap parameters = *userInfo_;
    const auto& [control, action] = names[int(click)];
    if (!action.isNull())
        parameters.insert(u"action"_s, action);
    LQLog(u"Default"_s, u"==== [%1], (source: %2)"_s.arg(control, parameters.value(u"source"_s).toString()));
    LQStatistics::sendClickEvent(control, u"player"_s, parameters);
}
