#pragma once

#include "WebCache/Config/PlinthAppConfig.h"
#include "WebCache/Operation/QZVOperation.h"

class PlinthCleanUpManager;
class PlinthConfigUpdater;
class PlinthStore;
struct PlinthAppUpdateMonitorInfo;

// What an app needs, by its record.
enum class AppWork { Update, Clean, Delete, Skip };
AppWork appWork(const std::optional<PlinthAppConfig>& app, bool updateImmediately, bool isValidAppName);

// Brings one app's files in line with its record: downloads, checks and installs
// its package, or removes it. Each call blocks; one at a time for an app.
class PlinthAppOperation {
public:
    struct Request {
        QString appName;
        bool updateImmediately = false; // somebody asked for it: no question of room or time
    };
    struct Outcome {
        AppWork work = AppWork::Skip;
        bool isValid = true; // false: there is no room, or this isn't the time
        std::optional<LQError> error = {};
        double downloadTime = 0, unzipTime = 0; // s
    };

    PlinthAppOperation(PlinthStore& store, PlinthConfigUpdater& updater, PlinthCleanUpManager& cleanUp)
        : store_(store), updater_(updater), cleanUp_(cleanUp) {}

    Outcome run(const Request& request, const std::stop_token& stop,
                const std::function<void(double)>& progress);

private:
    bool checkUpdateStatus(const PlinthAppConfig& app);
    // `record` takes what each step needed.
    std::optional<LQError> updateApp(const PlinthAppConfig& app, PlinthAppUpdateMonitorInfo& record,
                                     const std::stop_token& stop,
                                     const std::function<void(double)>& progress);
    void report(const PlinthAppConfig& app, PlinthAppUpdateMonitorInfo record) const;
    // Unpacks what was downloaded into the folder.
    std::optional<LQError> unpack(const PlinthAppConfig& app, const QString& download, const QString& folder);
    std::optional<LQError> install(const PlinthAppConfig& app, const QString& folder, const QString& url,
                                   PlinthAppUpdateMonitorInfo& record, const std::stop_token& stop);
    std::optional<LQError> remove(const PlinthAppConfig& app);

    PlinthStore& store_;
    PlinthConfigUpdater& updater_;
    PlinthCleanUpManager& cleanUp_;
};
