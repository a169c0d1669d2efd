#pragma once

#include <httplib.h>

#include <QByteArray>
#include <QStringList>

#include <mutex>
#include <optional>
#include <vector>

namespace service {

struct TelemetryEvent {
    QStringList session; // who sent it
    QStringList trace;   // what happened
    size_t bodySize;     // of the request
};

// The telemetry service: POST /rest/ur takes one event a request. Keeps only
// whole, undamaged packages.
class Telemetry {
public:
    explicit Telemetry(httplib::Server& server);

    std::vector<TelemetryEvent> events() const;
    void reset();
    // What senders are told from now on; usually that all is well.
    void setAnswer(const std::string& answer);

private:
    mutable std::mutex mutex_;
    std::vector<TelemetryEvent> events_;
    std::string answer_;
};

// The two texts of a package; nothing when it is damaged.
std::optional<std::pair<QByteArray, QByteArray>> readTelemetryPackage(const QByteArray& package);

} // namespace service
