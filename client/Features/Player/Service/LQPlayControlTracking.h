#pragma once

#include <QObject>
#include <QVariantMap>

#include <optional>

// Where a click on the player's behalf came from, for the usage statistics: a
// control or menu item, which is counted once it has a user info that names its
// place under "source"; or that place itself, such as "dockmenu".
class LQPlayControlTracking {
public:
    enum class Click { Play, Pause, Previous, Next, Favorite, Unfavorite }; // what the click will do

    LQPlayControlTracking(const QObject* control);
    LQPlayControlTracking(const QString& source);

    // Stays with the control until it is replaced.
    static void setPlaycontrol_userInfo(QObject* control, const QVariantMap& userInfo);

    void track(Click click) const;

private:
    std::optional<QVariantMap> userInfo_;
};
