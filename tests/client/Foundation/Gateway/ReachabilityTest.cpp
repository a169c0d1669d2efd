/*
 * Feeds changes of the network into the process-wide Reachability by emitting its signal directly,
 * so the results don't depend on the machine's real connection. One path leads from there to a
 * notification with the status before the change, another to the monitors added to LQHTTPManager.
 * Two further tests check plain mappings, from network and address to a status and from an
 * environment type to a gateway.
 */
#include "platform/Reachability.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/LQHTTPManager.h"
#include "Gateway/LQReachabilityManager.h"
#include "platform/NotificationCenter.h"

#include <gmock/gmock.h>

using platform::Reachability;

TEST(LQReachabilityManager, TellsWhatWasBeforeAChange) {
    QObject observer;
    QList<quint64> before;
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, "LQNetworkStatusChangedNotification", [&](const platform::Notification& notification) {
            before.append(notification.userInfo["preStatus"].toULongLong());
        });
    // The manager is fetched before the signal is emitted, since it has to exist to hear it.
    const LQReachabilityManager& manager = LQReachabilityManager::sharedIntance();
    // The network reported is the one already there, so the status before the change equals the
    // one the manager has now.
    emit Reachability::instance().changed(Reachability::instance().network());
    EXPECT_EQ(before, QList<quint64>{manager.networkStatus()});
}

TEST(LQReachabilityManager, ReachesAServiceOnThisMachineWithoutANetwork) {
    using enum Reachability::Network;
    using Manager = LQReachabilityManager;
    // An address on this machine counts as WiFi even without a network. Anything else needs a
    // network, and broadband is told as WiFi.
    const struct {
        Reachability::Network network;
        const char* service;
        Manager::Status status;
    } cases[] = {{none, "https://gw.pelora.example", Manager::NotReachable},
                 {none, "http://127.0.0.1:8001", Manager::WiFi},
                 {none, "http://localhost:8001", Manager::WiFi},
                 {cellular, "https://gw.pelora.example", Manager::Cellular},
                 {broadband, "https://gw.pelora.example", Manager::WiFi}};
    for (const auto& [network, service, status] : cases)
        EXPECT_EQ(Manager::statusOf(network, QUrl(service)), status) << service;
}

TEST(LQHTTPManager, TellsMonitorsOfTheNetwork) {
    QStringList heard;
    for (const char* name : {"first", "second"}) {
        // The name is captured by value because the loop variable is gone when the monitors run.
        LQHTTPManager::manager().addNetworkMonitor([&heard, name](bool reachable, bool wifi) {
            heard.append(QString("%1 %2%3").arg(name).arg(reachable).arg(wifi));
        });
    }
    for (const auto network :
         {Reachability::Network::none, Reachability::Network::cellular, Reachability::Network::broadband})
        emit Reachability::instance().changed(network);
    // The digits are reachable and wifi, so cellular gives 10. Both monitors hear each change, in
    // the order they were added.
    EXPECT_EQ(heard,
              QStringList({"first 00", "second 00", "first 10", "second 10", "first 11", "second 11"}));
    // Without arguments this removes all receivers of the object's signals, not just these two.
    Reachability::instance().disconnect(); // the monitors refer to this test
}

TEST(LQHTTPManager, ChoosesTheGatewayOfAnEnvironment) {
    VNSDKConfiguration& configuration = VNSDKConfiguration::shareInstance();
    // An address set by hand is taken away first, so that the environment type decides.
    configuration.setGateway({});
    const std::pair<quint64, QUrl> cases[] = {
        {0, QUrl("http://gw-test.pelora.example")},
        {1, QUrl("https://gw-pre.pelora.example")},
        {2, QUrl("https://gw.pelora.example")},
        {5, QUrl("https://gw.pelora.example")},
    };
    // Types without a gateway of their own, such as 5, get the same one as type 2.
    for (const auto& [type, gateway] : cases) {
        LQHTTPManager::manager().setEnvironmentType(type);
        EXPECT_EQ(configuration.gateway(), gateway) << type;
    }
}
