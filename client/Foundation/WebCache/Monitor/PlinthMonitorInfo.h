#pragma once

#include "Base/Core/LQError.h"

#include <QStringList>

#include <optional>

class PlinthStore;

// How the cache does its work. Each record becomes a row of the statistics' table
// that bears its point's name; what failed names its error there. Times in
// milliseconds. Any thread.

struct PlinthConfigMonitorInfo { // "Config": a document that was to be brought up to date
    QString name = {};
    int from = 0; // why, as UpdateTrigger
    double updateTime = 0;
    quint64 updateCount = 0; // apps that it brought
    std::optional<LQError> error = {};
    bool isReachable = true; // whether there was a network at all
    void commit() const;
};

struct PlinthAppUpdateMonitorInfo { // "PackageApp": a package, from its download to its place
    QString appName = {};
    quint64 seq = 0;
    bool online = false; // published while the application was in use
    bool isIncr = false;
    double downloadTime = 0;
    double unzipTime = 0;
    double verifyTime = 0;
    double diskTime = 0;
    double updateTime = 0;       // all together, after a success
    double notificationTime = 0; // since it was published, until it was known here
    double publishTime = 0;      // the same, until it was installed
    std::optional<LQError> error = {};
    void commit() const;
};

struct PlinthAppVisitMonitorInfo { // "PackageAppVisit": a file that a page got
    QString pkgName = {};
    quint64 seq = 0;
    double time = 0; // all together
    double matchTime = 0;
    double readTime = 0;
    double readAppResTime = 0; // of the package's list, when it wasn't in memory
    double verifyTime = 0;
    void commit() const;
};

struct PlinthQueueMonitorInfo { // "PackageQueue": what was done until nothing was left
    quint64 cleanCount = 0, successCleanCount = 0;
    quint64 deleteCount = 0, successDeleteCount = 0;
    quint64 updateCount = 0, successCount = 0;
    void commit() const; // nothing without updates
};

struct PlinthRecoveryMonitorInfo { // "PackageRecovery"
    quint64 reinstallCount = 0;
    quint64 cleanCount = 0; // folders that belonged to no app
    void commit() const;    // nothing when there was nothing to repair
};

struct PlinthCleanUpMonitorInfo { // "PackageCleanUp"
    QString cleanCause = {};      // null: somebody asked for it
    QString expectedApps = {};    // how many there is room for; null: enough
    quint64 freeDiskSpace = 0;    // MiB
    quint64 installedApps = 0;
    quint64 targetApps = 0;
    double accessCount = 0; // of the apps that stay
    quint64 accessedAppCount = 0;
    double ignoredAccessCount = 0; // of those that go
    void commit() const;
};

struct PlinthVerifyCacheMonitorInfo { // "PackageVerifyCache": files in the lists of the last run
    qint64 maxCacheSize = 0;
    qint64 sumCacheSize = 0;
    void commit() const;
};

namespace PlinthMonitor {

// "PackageAppVisitAlarm": a page's request that the app couldn't serve, or its part in a
// combined one. Nothing was measured.
void reportAppVisit(const QString& appName, quint64 seq, const std::optional<LQError>& error);
void reportWarning(const QString& warning, const LQError& error);

// Which of the apps that the service watches are installed: once a day, else nothing.
void reportDiurnalOverview(const PlinthStore& store);

} // namespace PlinthMonitor
