#include "LQReachabilityManager.h"

#include "platform/NotificationCenter.h"
#include "platform/Reachability.h"

LQReachabilityManager& LQReachabilityManager::sharedIntance() {
    static LQReachabilityManager manager;
    return manager;
}

LQReachabilityManager::LQReachabilityManager() : m_preStatus(networkStatus()) {
    platform::Reachability& reachability = platform::Reachability::instance();
    QObject::connect(&reachability, &platform::Reachability::changed, &reachability, [this] {
        const Status before = std::exchange(m_preStatus, networkStatus());
        platform::NotificationCenter::defaultCenter().post(LQNetworkStatusChangedNotification, nullptr,
                                                           {{QStringLiteral("preStatus"), quint64(before)}});
    });
}

LQReachabilityManager::Status LQReachabilityManager::networkStatus() const {
    switch (platform::Reachability::instance().network()) {
    case platform::Reachability::Network::none:
        return NotReachable;
    case platform::Reachability::Network::cellular:
        return Cellular;
    case platform::Reachability::Network::broadband:
        break;
    }
    return WiFi;
}
