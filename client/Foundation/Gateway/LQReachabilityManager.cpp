#include "LQReachabilityManager.h"

#include "platform/NotificationCenter.h"
#include "platform/Reachability.h"

using namespace Qt::StringLiterals;

LQReachabilityManager& LQReachabilityManager::sharedIntance() {
    static LQReachabilityManager manager;
    return manager;
}

LQReachabilityManager::LQReachabilityManager() : preStatus_(networkStatus()) {
    platform::Reachability& reachability = platform::Reachability::instance();
    QObject::connect(&reachability, &platform::Reachability::changed, &reachability, [this] {
        const Status before = std::exchange(preStatus_, networkStatus());
        platform::NotificationCenter::defaultCenter().post(LQNetworkStatusChangedNotification, nullptr,
                                                           {{u"preStatus"_s, quint64(before)}});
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
