#include "LQPlayControlTracking.h"

namespace {
constexpr auto property = "playcontrol_userInfo";
}

void LQPlayControlTracking::setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo) {
    control->setProperty(property, userInfo);
}

std::optional<QVariantMap> LQPlayControlTracking::playcontrol_userInfo(const QObject* control) {
    const QVariant userInfo = control ? control->property(property) : QVariant();
    return userInfo.isValid() ? std::optional(userInfo.toMap()) : std::nullopt;
}
