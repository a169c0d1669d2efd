#include "PlinthCleanUpManager.h"

#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "WebCache/PlinthStore.h"
#include "WebCache/QZVUtils.h"

#include <tuple>

using namespace Qt::StringLiterals;

quint64 storageCapacity(quint64 freeBytes, quint64 installedApps, quint64 packageMaxAppCount) {
    constexpr quint64 megabyte = 1024 * 1024, bytesOfAnApp = 700 * 1024;
    const quint64 room = freeBytes + installedApps * bytesOfAnApp;
    if (room < 50 * megabyte)
        return 30;
    return room < 100 * megabyte ? 50 : packageMaxAppCount;
}

QStringList appsToKeep(QList<PlinthAppConfig> apps, quint64 capacity, double priorityWeight,
                       const std::function<double(const QString&)>& accessCount) {
    if (quint64(apps.size()) > capacity) {
        const auto isAlwaysKept = [](const PlinthAppConfig& app) {
            return app.isPlinth1() || app.priority() >= PlinthAppConfig::maxPriority;
        };
        QHash<QString, double> scores; // counts may change meanwhile
        for (const PlinthAppConfig& app : apps)
            scores[app.name] = (double(app.priority()) * priorityWeight + 1) * accessCount(app.name);
        const auto rank = [&](const PlinthAppConfig& app) {
            return std::tuple(!app.isPlinth1(), !isAlwaysKept(app), -scores[app.name],
                              -qint64(app.priority()), app.status != PlinthAppConfig::Normal, app.isOptional);
        };
        std::ranges::stable_sort(apps, {}, rank);
        const auto kept = quint64(std::ranges::count_if(apps, isAlwaysKept));
        apps.resize(qsizetype(std::max(capacity, kept)));
    }
    QStringList names;
    for (const PlinthAppConfig& app : apps)
        names << app.name;
    return names;
}

bool PlinthCleanUpManager::canInstall(const PlinthAppConfig& app) {
    const auto common = store_.common.currentConfig();
    if (app.installedSeq != 0 || !common->isCheckCleanup) {
        cleanUp(false);
        return true;
    }
    const auto installed = quint64(store_.packages.current()->config.installedApps().size());
    const quint64 capacity = storageCapacity(store_.freeBytes(), installed, common->packageMaxAppCount);
    if (installed < (capacity < 31 ? capacity : capacity * 3 / 2))
        return true;
    const bool isImportant = app.priority() >= PlinthAppConfig::maxPriority;
    if (isImportant || !app.isPlinth1())
        cleanUp(isImportant);
    return isImportant || app.isPlinth1();
}

QStringList PlinthCleanUpManager::cleanUp() {
    const std::lock_guard lock(mutex_);
    return keepValidApps({});
}

void PlinthCleanUpManager::cleanUp(bool isForced) {
    const std::lock_guard lock(mutex_);
    const double interval = double(store_.common.currentConfig()->packageRemoveInterval) / 1000;
    if (isForced || QZVUtils::checkAndMark(u"PackageCleanUp"_s, interval))
        keepValidApps(isForced ? u"1"_s : u"0"_s);
}

QStringList PlinthCleanUpManager::keepValidApps(const QString& cause) {
    const auto common = store_.common.currentConfig();
    const auto packages = store_.packages.current();
    QList<PlinthAppConfig> apps = packages->config.apps.values();
    apps.removeIf([](const PlinthAppConfig& app) { return app.isDeleted(); });
    const auto installed = quint64(packages->config.installedApps().size());
    const quint64 capacity = common->isCheckCleanup
                                 ? storageCapacity(store_.freeBytes(), installed, common->packageMaxAppCount)
                                 : quint64(apps.size());
    const QStringList kept =
        appsToKeep(apps, capacity, common->packagePriorityWeight,
                   [this](const QString& name) { return store_.statistics.accessCount(name); });
    PlinthCleanUpMonitorInfo record{
        .cleanCause = cause, .freeDiskSpace = store_.freeBytes() / (1024 * 1024), .installedApps = installed};
    if (quint64(apps.size()) > capacity) {
        record.expectedApps = QString::number(capacity);
        record.targetApps = quint64(kept.size());
        for (const PlinthAppConfig& app : apps) {
            const double count = store_.statistics.accessCount(app.name);
            (kept.contains(app.name) ? record.accessCount : record.ignoredAccessCount) += count;
            record.accessedAppCount += count > 0;
        }
        store_.statistics.resetAccess();
    }
    record.commit();
    if (kept.isEmpty())
        return {};
    store_.packages.update([names = QSet(kept.begin(), kept.end())](PlinthPackageConfigBuilder& builder) {
        for (const QString& name : builder.config.apps.keys())
            builder.setStatus(name,
                              names.contains(name) ? PlinthAppConfig::Normal : PlinthAppConfig::Ignored);
    });
    return kept;
}
