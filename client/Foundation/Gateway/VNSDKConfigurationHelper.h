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

    void ajustTime();
    // Tries again after one step, two steps, and so on, until there is one.
    void initDeviceInfo();

signals:
    void timeAdjusted();

private:
    QVariantMap deviceDescription() const;

    WexoService& m_service;
    VNSDKConfiguration& m_configuration;
    VNSDKPersistentStorage& m_storage;
    platform::UserDefaults& m_defaults;
    const std::chrono::milliseconds m_retryStep;
    std::chrono::milliseconds m_retryDelay{0};
};
