#pragma once

#include <QObject>

namespace platform {

// Whether and how the machine is connected. Never "unknown": callers refuse to
// stream then.
class Reachability : public QObject {
    Q_OBJECT
public:
    enum class Network { none, cellular, broadband };
    Q_ENUM(Network)

    static Reachability& instance(); // main thread, after the application object
    Network network() const;

signals:
    void changed(platform::Reachability::Network network);

private:
    Reachability();
    void update();
    Network network_ = Network::broadband;
};

} // namespace platform
