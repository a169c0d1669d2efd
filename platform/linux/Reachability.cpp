#include "platform/Reachability.h"

#include <QCoreApplication>
#include <QNetworkInformation>
#include <QNetworkInterface>
#include <QTimer>

#include <algorithm>

namespace platform {

namespace {

bool anyInterfaceUp() {
    return std::ranges::any_of(QNetworkInterface::allInterfaces(), [](const QNetworkInterface& interface) {
        const auto flags = interface.flags();
        return flags.testFlag(QNetworkInterface::IsUp) && flags.testFlag(QNetworkInterface::IsRunning) &&
               !flags.testFlag(QNetworkInterface::IsLoopBack) && !interface.addressEntries().isEmpty();
    });
}

QNetworkInformation* systemInformation() {
    if (!QNetworkInformation::loadBackendByFeatures(QNetworkInformation::Feature::Reachability))
        return nullptr;
    auto* const information = QNetworkInformation::instance();
    return information->reachability() == QNetworkInformation::Reachability::Unknown ? nullptr : information;
}

} // namespace

Reachability& Reachability::instance() {
    static auto* const reachability = new Reachability; // goes with the application object
    return *reachability;
}

Reachability::Reachability() : QObject(qApp) {
    if (auto* const information = systemInformation()) {
        connect(information, &QNetworkInformation::reachabilityChanged, this, &Reachability::update);
        connect(information, &QNetworkInformation::transportMediumChanged, this, &Reachability::update);
    } else {
        // Without a network service nothing tells of changes. Five seconds is
        // soon enough for a notice and too rare to be seen in the processor time.
        auto* const timer = new QTimer(this);
        timer->setTimerType(Qt::VeryCoarseTimer);
        connect(timer, &QTimer::timeout, this, &Reachability::update);
        timer->start(5000);
    }
    update();
}

Reachability::Network Reachability::network() const {
    return network_;
}

void Reachability::update() {
    auto network = Network::none;
    const auto* const information = QNetworkInformation::instance();
    if (information && information->reachability() != QNetworkInformation::Reachability::Unknown) {
        if (information->reachability() != QNetworkInformation::Reachability::Disconnected)
            network = information->transportMedium() == QNetworkInformation::TransportMedium::Cellular
                          ? Network::cellular
                          : Network::broadband;
    } else if (anyInterfaceUp()) {
        network = Network::broadband;
    }
    if (std::exchange(network_, network) != network)
        emit changed(network);
}

} // namespace platform
