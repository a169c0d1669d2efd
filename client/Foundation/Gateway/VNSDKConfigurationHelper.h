#pragma once

#include "platform/UserDefaults.h"

#include <QObject>

#include <chrono>

class VNSDKConfiguration;
class VNSDKPersistentStorage;
class WexoService;

// Asks the gateway for its time and for an identifier of this device, and keeps
// both for the next start. Main thread only.
//
// Calls work without either: a wrong clock is mended when the gateway first
// complains. The client therefore doesn't ask at launch.
class VNSDKConfigurationHelper : public QObject {
    Q_OBJECT
public:
    VNSDKConfigurationHelper(WexoService& service, VNSDKConfiguration& configuration,
                             VNSDKPersistentStorage& storage, platform::UserDefaults& defaults,
                             std::chrono::milliseconds retryStep = std::chrono::seconds(12));

    // For a client that does ask: when it starts, and each time it comes to the front.
    void appDidFinishLaunching();
    void appBecomeActive(); // the first time belongs to the start

    void ajustTime();
    // Tries again after one step, two steps, and so on, until there is one.
    void initDeviceInfo();

signals:
    void timeAdjusted();

private:
    QVariantMap deviceDescription() const;

    WexoService& service_;
    VNSDKConfiguration& configuration_;
    VNSDKPersistentStorage& storage_;
    platform::UserDefaults& defaults_;
    const std::chrono::milliseconds retryStep_;
    std::chrono::milliseconds retryDelay_{0};
    bool launched_ = false;
};
