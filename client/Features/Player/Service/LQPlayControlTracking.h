#pragma once

#include <QObject>
#include <QVariantMap>

#include <optional>

// What a control or menu item tells with each click on the player's behalf:
// its place under "source", such as "dockmenu" or "touchbar". Controls without
// it are not counted.
class LQPlayControlTracking {
public:
    // Stays with the control until it is replaced.
    static void setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo);
    static std::optional<QVariantMap> playcontrol_userInfo(const QObject* control);
};
