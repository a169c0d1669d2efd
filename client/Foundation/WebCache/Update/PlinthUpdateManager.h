#pragma once

#include "PlinthAppOperation.h"
#include "PlinthCleanUpManager.h"
#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/Operation/QZVPriorityQueue.h"

#include <QSet>

#include <mutex>

// Which apps' packages are brought up to date, and when: one at a time, the most
// important first, and no more than the service allows in one pass. Any thread.
class PlinthUpdateManager {
public:
    PlinthUpdateManager(PlinthStore& store, PlinthConfigUpdater& updater, QZVOperationQueue& queue);

    // A pass: repairs what is broken, then all that is out of date.
    void update();
    // One app, now. It may wait for another; null when there is nothing to do.
    QZVOperation::Ptr updateApp(const QString& appName);

    // Called in the background after each update of the app, also a failed one; the same
    // listener once, however often it is registered.
    using Listener = std::shared_ptr<const std::function<void(const QString& appName)>>;
    void registerUpdateListener(const QString& appName, Listener listener);
    // Notes that this package can't be fetched over the present network, until there is another.
    void downloadNotSupported(const PlinthAppConfig& app);
    bool getIsDownloadSupported(const PlinthAppConfig& app) const;
    // Somebody reads the app's files: only an explicit update may change them.
    void pauseUpdate(const QString& appName);
    void resumeUpdate(const QString& appName);

private:
    struct Task {
        QString appName;
        AppWork work;
        bool isExplicit;
        double priority;
        quint64 number; // equal ones in their order
        QZVOperation::Ptr operation;
    };
    using Removed = std::vector<QZVOperation::Ptr>; // to be cancelled without the lock

    std::optional<Task> makeTask(const QString& appName, bool isExplicit);
    void add(Task task, Removed& removed);
    void addRegular(const QString& appName, Removed& removed);
    QZVOperation::Ptr takeNext();
    void startNext();
    void completed(const QString& appName, const PlinthAppOperation::Outcome& outcome);
    void count(const PlinthAppOperation::Outcome& outcome);
    void errorRecovery();
    quint64 cleanInvalidApps(bool isPlinth1);

    PlinthStore& store_;
    QZVOperationQueue& queue_;
    PlinthCleanUpManager cleanUp_;
    PlinthAppOperation operation_;

    mutable std::mutex mutex_; // of all below
    qint64 updateLimit_ = 0;
    quint64 lastNumber_ = 0;
    QZVPriorityQueue<Task> tasks_;
    QString updatingTask_; // empty: none
    PlinthQueueMonitorInfo stat_;
    QSet<QString> pausedApps_;
    QHash<QString, std::vector<Listener>> listeners_;
    QHash<QString, quint64> unsupportedSeqs_;
};
