#include "LQReachabilityManager.h"

#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "platform/NotificationCenter.h"

#include <QHostAddress>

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
    return statusOf(platform::Reachability::instance().network(),
                    VNSDKConfiguration::shareInstance().gateway());
}

LQReachabilityManager::Status LQReachabilityManager::statusOf(platform::Reachability::Network network,
                                                              const QUrl& service) {
    switch (network) {
    case platform::Reachability::Network::none:
        return service.host() == "localhost"_L1 || QHostAddress(service.host()).isLoopback() ? WiFi
                                                                                             : NotReachable;
    case platform::Reachability::Network::cellular:
        return Cellular;
    case platform::Reachability::Network::broadband:
        break;
    }
    return WiFi;
}
