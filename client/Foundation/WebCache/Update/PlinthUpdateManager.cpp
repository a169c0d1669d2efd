/*
 * Keeps one sorted queue of package work and runs it one operation at a time. update() and
 * updateApp() fill the queue through makeTask() and add(), startNext() takes from it, and
 * completed(), called at the end of the work, frees the slot and starts the next. mutex_ guards
 * this state and isn't recursive, so operations are started and cancelled, and listeners called,
 * after it is released. makeTask(), add(), addRegular() and count() expect it to be held.
 */
#include "PlinthUpdateManager.h"

#include "InstallPackage.h"
#include "PlinthPreload.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

constexpr double removalPriority = 30'000, explicitPriority = 20'000;

// Apps that are used more go first: a priority of 3, if below maxPriority, and 12 accesses give
// 15. From maxPriority on 10,000 is added, which keeps those apps ahead unless accesses make up
// the difference.
double weightedPriority(const PlinthAppConfig& app, const PlinthStatistics& statistics) {
    const auto priority = double(app.priority());
    return (priority < PlinthAppConfig::maxPriority ? priority : priority + 10'000) +
           statistics.accessCount(app.name);
}

void cancelAll(const std::vector<QZVOperation::Ptr>& operations) {
    for (const auto& operation : operations)
        operation->cancel();
}

} // namespace

// operation_ is given cleanUp_, which therefore has to stay declared before it.
PlinthUpdateManager::PlinthUpdateManager(PlinthStore& store, PlinthConfigUpdater& updater,
                                         QZVOperationQueue& queue)
    : store_(store), queue_(queue), cleanUp_(store), operation_(store, updater, cleanUp_),
      tasks_([](const Task& a, const Task& b) {
          return a.priority != b.priority ? a.priority > b.priority : a.number < b.number;
      }) {}

std::optional<PlinthUpdateManager::Task> PlinthUpdateManager::makeTask(const QString& appName,
                                                                       bool isExplicit) {
    const auto app = store_.app(appName);
    const AppWork work = appWork(app, isExplicit, store_.prefixes()->isValidAppName(appName));
    // Only an update needs a usable signature; cleaning and deleting go on without one.
    if (work == AppWork::Skip || (work == AppWork::Update && !store_.signature.isUsable()))
        return {};
    const double priority = work != AppWork::Update ? removalPriority
                            : isExplicit            ? explicitPriority
                                                    : weightedPriority(*app, store_.statistics);
    // The task's own handle, for the progress that its work makes.
    const auto handle = std::make_shared<std::weak_ptr<QZVOperation>>();
    // The operation owns this closure, so the handle in it is weak: a strong one would keep the
    // operation alive for ever. It is filled in below, before anybody can start the operation.
    const auto operation = queue_.operation([this, handle, appName, isExplicit](
                                                const std::stop_token& stop) -> QZVOperation::Result {
        const auto outcome =
            operation_.run({appName, isExplicit}, stop, [operation = *handle](double fraction) {
                if (const auto self = operation.lock())
                    self->setProgress(fraction);
            });
        // Comes before the error is looked at, so that a failure frees the slot for the next task
        // too.
        completed(appName, outcome);
        if (outcome.error)
            return *outcome.error;
        return QVariantMap{{u"downloadTime"_s, outcome.downloadTime}, {u"unzipTime"_s, outcome.unzipTime}};
    });
    *handle = operation;
    return Task{appName, work, isExplicit, priority, ++lastNumber_, operation};
}

// Keeps at most one waiting task for an app: the new one replaces it, and the caller cancels the
// old operation.
void PlinthUpdateManager::add(Task task, Removed& removed) {
    tasks_.removeByPredicate([&](const Task& waiting) {
        if (waiting.appName != task.appName)
            return false;
        removed.push_back(waiting.operation);
        return true;
    });
    tasks_.enqueue(std::move(task));
}

void PlinthUpdateManager::addRegular(const QString& appName, Removed& removed) {
    if (pausedApps_.contains(appName) || appName == updatingTask_)
        return;
    const auto waiting = std::ranges::find(tasks_.items(), appName, &Task::appName);
    const bool isWaiting = waiting != tasks_.items().end();
    if (isWaiting && waiting->isExplicit)
        return; // somebody waits for its end
    auto task = makeTask(appName, false);
    if (!task)
        return;
    // With the same priority the waiting task keeps its place and the new operation is dropped. If
    // the priority has changed, say through more accesses, the new task takes over.
    if (isWaiting && waiting->priority == task->priority)
        removed.push_back(task->operation);
    else
        add(*std::move(task), removed);
}

void PlinthUpdateManager::update() {
    // Called without the lock, as cleanInvalidApps() takes it. Recovery runs even when package
    // downloads are switched off.
    errorRecovery();
    if (!(store_.settings.status & PlinthSettings::PackageDownloads))
        return;
    Removed removed;
    {
        const std::lock_guard lock(mutex_);
        updateLimit_ = store_.common.currentConfig()->packageDownloadLimit;
        for (const QString& name : store_.packages.current()->config.apps.keys())
            addRegular(name, removed);
    }
    cancelAll(removed);
    startNext();
}

QZVOperation::Ptr PlinthUpdateManager::updateApp(const QString& appName) {
    Removed removed;
    QZVOperation::Ptr operation;
    {
        const std::lock_guard lock(mutex_);
        // Asking twice shares one operation. A regular task doesn't count here; add() replaces it
        // with the explicit one.
        for (const Task& waiting : tasks_.items()) {
            if (waiting.appName == appName && waiting.isExplicit)
                return waiting.operation;
        }
        auto task = makeTask(appName, true);
        if (!task)
            return nullptr;
        operation = task->operation;
        add(*std::move(task), removed);
        // Makes room for this task beyond the limit of the pass: with 0 left, it can still start.
        ++updateLimit_;
    }
    cancelAll(removed);
    startNext();
    return operation;
}

// The slot is checked and taken under one lock, so two threads can't both get a task.
QZVOperation::Ptr PlinthUpdateManager::takeNext() {
    const std::lock_guard lock(mutex_);
    if (!updatingTask_.isEmpty())
        return nullptr;
    const auto next = updateLimit_ > 0 ? tasks_.dequeue() : std::nullopt;
    if (!next) {
        // Out of tasks or of room: the counts gathered so far are sent and begin again from zero.
        std::exchange(stat_, {}).commit();
        return nullptr;
    }
    updatingTask_ = next->appName;
    return next->operation;
}

// Goes on until an operation starts or takeNext() has none to give. The lock ends with each round,
// before takeNext() takes it again.
void PlinthUpdateManager::startNext() {
    while (const QZVOperation::Ptr next = takeNext()) {
        if (next->start())
            return;
        const std::lock_guard lock(mutex_); // cancelled while it waited
        updatingTask_.clear();
    }
}

void PlinthUpdateManager::completed(const QString& appName, const PlinthAppOperation::Outcome& outcome) {
    std::vector<Listener> listeners;
    Removed removed;
    {
        const std::lock_guard lock(mutex_);
        updatingTask_.clear();
        // A failed update uses up the limit as well; cleaning and deleting don't, and no listener
        // hears of them.
        if (outcome.isValid && outcome.work == AppWork::Update) {
            --updateLimit_;
            listeners = listeners_.value(appName);
        }
        if (outcome.isValid)
            count(outcome);
        // Not after an error, or a failing app could be queued again and again. updatingTask_ has
        // to be cleared by now, else addRegular() would skip the app.
        if (outcome.isValid && !outcome.error)
            addRegular(appName, removed); // there may be more to do by now
    }
    cancelAll(removed);
    for (const auto& listener : listeners)
        (*listener)(appName);
    startNext();
}

void PlinthUpdateManager::count(const PlinthAppOperation::Outcome& outcome) {
    const auto add = [&](quint64& all, quint64& successful) {
        ++all;
        successful += !outcome.error;
    };
    if (outcome.work == AppWork::Update)
        add(stat_.updateCount, stat_.successCount);
    else if (outcome.work == AppWork::Clean)
        add(stat_.cleanCount, stat_.successCleanCount);
    else if (outcome.work == AppWork::Delete)
        add(stat_.deleteCount, stat_.successDeleteCount);
}

void PlinthUpdateManager::registerUpdateListener(const QString& appName, Listener listener) {
    const std::lock_guard lock(mutex_);
    if (auto& listeners = listeners_[appName]; std::ranges::find(listeners, listener) == listeners.end())
        listeners.push_back(std::move(listener));
}

void PlinthUpdateManager::downloadNotSupported(const PlinthAppConfig& app) {
    const std::lock_guard lock(mutex_);
    unsupportedSeqs_[app.name] = app.seq;
}

bool PlinthUpdateManager::getIsDownloadSupported(const PlinthAppConfig& app) const {
    const std::lock_guard lock(mutex_);
    const auto found = unsupportedSeqs_.constFind(app.name);
    // The note holds for one seq: noted at 7, the app counts as supported again at 8.
    return found == unsupportedSeqs_.cend() || *found != app.seq;
}

void PlinthUpdateManager::pauseUpdate(const QString& appName) {
    const std::lock_guard lock(mutex_);
    pausedApps_.insert(appName);
}

void PlinthUpdateManager::resumeUpdate(const QString& appName) {
    const std::lock_guard lock(mutex_);
    pausedApps_.remove(appName);
}

void PlinthUpdateManager::errorRecovery() {
    const double interval = double(store_.common.currentConfig()->recoveryInterval) / 1000;
    if (!QZVUtils::checkAndMark(u"PackageReinstall"_s, interval))
        return;
    const QStringList broken = store_.statistics.needReinstallApps();
    store_.statistics.resetError();
    quint64 damagedCount = 0;
    (void)store_.packages.updateSync([&](PlinthPackageConfigBuilder& builder) {
        for (PlinthAppConfig& app : builder.config.apps) {
            // An app is also damaged when it counts as installed but its files are gone from the
            // disk.
            if (broken.contains(app.name) || (app.isInstalled() && !QFile::exists(store_.appInnerPath(app))))
                app.isDamaged = true;
            damagedCount += app.isDamaged;
        }
        builder.removeInvalidPlinthMap();
    });
    if (damagedCount > 0 && !store_.signature.isUsable()) { // no other package may replace them
        PlinthPreload::reset(store_);
        PlinthPreload::install(store_);
    }
    const quint64 cleanCount = cleanInvalidApps(false) + cleanInvalidApps(true);
    PlinthRecoveryMonitorInfo{damagedCount, cleanCount}.commit();
}

// Returns how many whole folders were removed; old versions of an app that stays aren't counted. A
// folder goes when its app is unknown, not installed, or installed as the other kind.
quint64 PlinthUpdateManager::cleanInvalidApps(bool isPlinth1) {
    // No app may start to be installed meanwhile.
    const std::lock_guard lock(mutex_);
    quint64 count = 0;
    for (const QString& name : store_.files.appFolders(isPlinth1)) {
        const auto app = store_.app(name);
        if (name == updatingTask_)
            continue;
        if (app && app->isInstalled() && app->isPlinth1() == isPlinth1) {
            removeOtherVersions(store_.appPath(*app), app->installedVersion);
            continue;
        }
        QDir(store_.files.appPath(name, isPlinth1)).removeRecursively();
        ++count;
    }
    return count;
}
