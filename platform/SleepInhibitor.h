#pragma once

#include <QObject>

#include <optional>

namespace platform {

// Keeps the display awake. Requests go out at once and are answered later; a
// refused one is made again with the next call. Main thread only.
class SleepInhibitor : public QObject {
    Q_OBJECT
public:
    // The desktop shows the reason to the user.
    explicit SleepInhibitor(const QString& reason, QObject* parent = nullptr);

    void preventSleep(); // nothing when it is prevented already
    void allowSleep();   // nothing when it isn't

signals:
    // One of the two requests, by its name: "prevent" or "allow".
    void refused(const QString& request);

private:
    void settle();

    const QString reason_;
    bool wanted_ = false;
    bool waits_ = false; // for an answer
    std::optional<uint> cookie_;
};

} // namespace platform
