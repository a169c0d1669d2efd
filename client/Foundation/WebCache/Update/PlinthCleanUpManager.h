#pragma once

#include "WebCache/Config/PlinthPackageConfig.h"

#include <QSet>

#include <mutex>

class PlinthStore;
struct PlinthCommonConfig;

// How many apps may be installed with so many bytes free and so many installed.
quint64 storageCapacity(quint64 freeBytes, quint64 installedApps, quint64 packageMaxAppCount);

// The apps worth keeping, the best first, up to the capacity. Those of the first
// generation and of high priority always are.
QStringList appsToKeep(QList<PlinthAppConfig> apps, quint64 capacity, double priorityWeight,
                       const std::function<double(const QString&)>& accessCount);

// Keeps the number of installed apps within what the disk has room for. Any thread.
class PlinthCleanUpManager {
public:
    explicit PlinthCleanUpManager(PlinthStore& store) : store_(store) {}

    // Whether there is room. Apps that aren't worth theirs are ignored from now on.
    bool canInstall(const PlinthAppConfig& app);
    QStringList cleanUp(); // now; the names of the apps that stay

private:
    void cleanUp(bool isForced);
    QStringList keepValidApps(const QString& cause);

    PlinthStore& store_;
    std::mutex mutex_;
};
