#pragma once

#include "TelemetryPackage.h"

#include <QUrl>

#include <mutex>

// Who sends, as every package says.
struct VNRestConfiguration {
    QString appkey;
    QString appVersion; // null: the application's
    QString channel;
    QString usernick;
};

// Sends events to the telemetry service, one at a time.
class VNRestSendService {
public:
    static VNRestSendService& shareInstance();

    // Before the first event, on the main thread: the machine is described here
    // too. Without an app key nothing changes, and it answers false.
    bool configBasicParamWithVNConfiguration(const VNRestConfiguration& configuration);

    // What it was configured with; none before.
    std::optional<VNRestConfiguration> obtainConfiguration() const;

    // Waits for the answer, up to 10 seconds: not for the main thread. True when
    // the service took the event.
    [[nodiscard]] bool sendLogSync(const telemetry::Event& event);
    // An event of the client's own kind.
    [[nodiscard]] bool sendLog(const QString& arg1, const QVariantMap& properties);
    // Sends to another address and gives back the answer's body, whatever it says.
    QByteArray sendLogWithUrl(const QUrl& url, const telemetry::Event& event);
    // From any thread, at once; a failure only shows in the log.
    void sendLogAsync(const telemetry::Event& event);

private:
    QString sessionText() const;
    std::optional<QByteArray> package(const telemetry::Event& event) const;

    std::mutex sending_; // held while an event is under way
    mutable std::mutex mutex_;
    VNRestConfiguration configuration_;
    struct {
        QString hardwareAddress, system, systemVersion, model, resolution, language, zkdid;
    } device_;
};

// Sends fields as a web form and gives back the answer's body. Not on the main thread.
QByteArray postTelemetryForm(const QUrl& url, const QMap<QString, QString>& fields);

// The identifier of a machine by its network hardware address; without one it
// is random and new each time.
QString telemetryDeviceIdentifier(const QString& hardwareAddress);
