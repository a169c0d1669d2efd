#pragma once

#include "platform/Reachability.h"

#include <QUrl>

// On every change, with the status before it under "preStatus".
inline const QString LQNetworkStatusChangedNotification =
    QStringLiteral("LQNetworkStatusChangedNotification");

// Whether songs can be streamed now. Main thread only.
class LQReachabilityManager {
public:
    enum Status : quint64 { NotReachable = 0, Cellular = 1, WiFi = 2 }; // WiFi: cable too

    static LQReachabilityManager& sharedIntance();

    Status networkStatus() const;
    // A service on this machine can be reached without a network.
    static Status statusOf(platform::Reachability::Network network, const QUrl& service);
    bool isReachable() const { return networkStatus() != NotReachable; }

private:
    LQReachabilityManager();
    Status preStatus_;
};
