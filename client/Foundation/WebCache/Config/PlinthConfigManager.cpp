/*
 * Decides when the configuration is updated and hands the work to the operation queue. Timer,
 * activation and callers meet in update(), which checks the permission and then the schedule; push
 * messages need the permission but pass by the schedule. Both paths end in start(), whose flag
 * lets one piece of work through at a time.
 */
#include "PlinthConfigManager.h"

#include "Base/Core/LQLogFactory.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"
#include "platform/ApplicationLifecycle.h"

#include <cmath>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

bool UpdateSchedule::start(double now, qint64 interval, bool isForced) {
    const std::lock_guard lock(mutex_);
    // A start that lies further ahead than that is of a clock that was set back.
    if (!isForced && double(interval) > std::abs(now - updateTime_) * 1000)
        return false;
    // Noted at the start and not at the end, so that other threads are turned away while the
    // update still runs.
    updateTime_ = now;
    return true;
}

void UpdateSchedule::failed(double now, qint64 interval) {
    const std::lock_guard lock(mutex_);
    // Moves the last start back by four fifths: for 300000 ms that is 240 s ago, which leaves 60 s
    // to wait.
    updateTime_ = now - 0.8 * double(interval) / 1000;
}

PlinthConfigManager::PlinthConfigManager(PlinthStore& store, PlinthConfigUpdater& updater,
                                         QZVOperationQueue& queue, std::function<void()> updated)
    : store_(store), updater_(updater), queue_(queue), updated_(std::move(updated)) {
    // The window and its first page come first.
    constexpr auto firstTick = 5s, tick = 60s;
    timer_.setTimerType(Qt::VeryCoarseTimer);
    timer_.start(firstTick);
    connect(&timer_, &QTimer::timeout, this, [this, tick, trigger = UpdateTrigger::Active]() mutable {
        // The first tick counts as an activation and slows the timer from 5 s to 60 s; the later
        // ones are plain timer ticks.
        timer_.setInterval(tick);
        update(std::exchange(trigger, UpdateTrigger::Timer));
    });
    auto& application = platform::ApplicationLifecycle::instance();
    connect(&application, &platform::ApplicationLifecycle::didResignActive, &timer_, &QTimer::stop);
    connect(&application, &platform::ApplicationLifecycle::didBecomeActive, this, [this] {
        store_.activeTime = QZVUtils::now();
        update(UpdateTrigger::Active);
        if (!timer_.isActive())
            timer_.start();
    });
}

bool PlinthConfigManager::checkAllowUpdateConfig() const {
    return (store_.settings.status & PlinthSettings::ConfigUpdates) && store_.settings.isValidAppKey();
}

void PlinthConfigManager::update(UpdateTrigger trigger) {
    const qint64 day = QDateTime::currentSecsSinceEpoch() / (24 * 3600);
    // The exchange lets one caller per UTC day report, even where updates are switched off.
    if (overviewDay_.exchange(day) != day)
        PlinthMonitor::reportDiurnalOverview(store_);
    const bool isForced = trigger == UpdateTrigger::User;
    if (!checkAllowUpdateConfig()) {
        // Empty work still makes start() call updated_.
        if (isForced) // packages may still be fetched
            start([](const std::stop_token&) { return QZVOperation::Result(); });
        return;
    }
    const qint64 interval = store_.common.currentConfig()->configUpdateInterval;
    if (!schedule_.start(QZVUtils::now(), interval, isForced))
        return;
    start([this, interval, trigger](const std::stop_token& stop) -> QZVOperation::Result {
        const auto error = updater_.update(trigger, stop);
        if (!error)
            return {};
        // A stopped update is no failure: the full interval counts from its start.
        if (!stop.stop_requested())
            schedule_.failed(QZVUtils::now(), interval);
        return *error;
    });
}

void PlinthConfigManager::updateWithMessage(const QByteArray& message) {
    LQLog(u"Plinth"_s, u"Plinth: Receive message: "_s + QString::fromUtf8(message));
    const auto versions = versionsOfMessage(message, store_.settings.appVersion);
    if (!versions.isEmpty() && checkAllowUpdateConfig())
        start([this, versions](const std::stop_token& stop) -> QZVOperation::Result {
            updater_.update(versions, UpdateTrigger::Message, stop);
            return {};
        });
}

void PlinthConfigManager::start(QZVOperation::Work work) {
    // Work that comes while another runs is dropped, not queued.
    if (configUpdating_.exchange(true))
        return;
    queue_
        .operation([this, work = std::move(work)](const std::stop_token& stop) {
            const auto result = work(stop);
            if (!stop.stop_requested())
                updated_();
            // Cleared after updated_, so the next update can't overlap with it, and also after a
            // stop, or no update could start again.
            configUpdating_ = false;
            return result;
        })
        ->start();
}
