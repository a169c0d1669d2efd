#pragma once

#include "PlinthConfigUpdater.h"

#include <QObject>
#include <QTimer>

#include <mutex>

class PlinthStore;

// When the configuration may be brought up to date. Times in seconds, intervals in ms.
class UpdateSchedule {
public:
    // Whether the interval has passed since the last start. If so, this is one.
    bool start(double now, qint64 interval, bool isForced);
    void failed(double now, qint64 interval); // the next may start after a fifth of it

private:
    std::mutex mutex_;
    double updateTime_ = 0;
};

// Keeps the configuration current: when the application becomes active, while it
// is, and when pages ask for files; one update at a time. Lives on the main thread.
class PlinthConfigManager : public QObject {
    Q_OBJECT
public:
    // `updated` runs in the background after each update, whatever came of it.
    PlinthConfigManager(PlinthStore& store, PlinthConfigUpdater& updater, QZVOperationQueue& queue,
                        std::function<void()> updated);

    // Any thread. Only when the interval has passed, unless the user wants it: cheap enough for every
    // request.
    void update(UpdateTrigger trigger = UpdateTrigger::Timer);
    void updateWithMessage(const QByteArray& message); // a push message

private:
    bool checkAllowUpdateConfig() const;
    void start(QZVOperation::Work work);

    PlinthStore& store_;
    PlinthConfigUpdater& updater_;
    QZVOperationQueue& queue_;
    const std::function<void()> updated_;
    UpdateSchedule schedule_;
    std::atomic<bool> configUpdating_ = false;
    std::atomic<qint64> overviewDay_ = 0; // of the daily report
    QTimer timer_;
};
