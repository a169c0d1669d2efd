#pragma once

#include <QObject>

#include <memory>

namespace platform {

// Where the desktop's sound comes out.
class AudioOutputMonitor : public QObject {
    Q_OBJECT
public:
    enum Output { Headphones, Speaker, Bluetooth, Other }; // the first two: of the machine itself

    explicit AudioOutputMonitor(QObject* parent = nullptr);
    ~AudioOutputMonitor() override;

signals:
    // Soon after the start, then whenever the output may be another one; the same
    // one can come several times in a row.
    void outputChanged(platform::AudioOutputMonitor::Output output);

private:
    class Server;
    const std::unique_ptr<Server> server_;
};

} // namespace platform
