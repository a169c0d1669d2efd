#pragma once

#include <QObject>
#include <QVariantMap>

#include <optional>

// Counts clicks on whatever moves the player. A control or menu item is counted
// once it has a user info, which names its place under "source", such as
// "dockmenu" or "touchbar".
class LQPlayControlTracking {
public:
    enum class Click { Play, Pause, Previous, Next, Favorite, Unfavorite }; // what the click will do

    // Stays with the control until it is replaced.
    static void setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo);
    static std::optional<QVariantMap> playcontrol_userInfo(const QObject* control);

    static void track(const QObject* sender, Click click);
};
