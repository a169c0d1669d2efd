#pragma once

#include "Config/PlinthCommonConfig.h"
#include "Config/PlinthConfigMeta.h"
#include "Config/PlinthPackageConfigMeta.h"
#include "Config/PlinthPrefixesConfig.h"
#include "Files/PackageSignature.h"
#include "Files/QZVFile.h"
#include "PlinthSettings.h"
#include "QZVUtils.h"
#include "Reader/PlinthResourceCache.h"
#include "Reader/PlinthStatistics.h"

#include <shared_mutex>

// What the cache knows and has: readers look at it, updates change it. Any thread.
class PlinthStore {
public:
    explicit PlinthStore(const PlinthSettings& settings);

    const PlinthSettings settings;
    const QZVFile files;
    const PackageSignature signature;
    PlinthConfigMeta<PlinthCommonConfig> common;
    PlinthConfigMeta<PlinthCustomsConfig> customs;
    PlinthStatistics statistics;
    PlinthResourceCache resources;
    PlinthPackageConfigMeta packages;
    // Shared while a file is read and checked; exclusive while a version takes its place.
    std::shared_mutex installedFiles;

    std::shared_ptr<const PlinthPrefixesConfig> prefixes() const { return prefixes_.get(); }
    // Takes a document, whole or not at all. Apps that a full one doesn't name are withdrawn.
    std::optional<LQError> updatePrefixes(const QJsonObject& document);

    bool isReachable() const { return isReachable_; } // the network
    void setReachable(bool isReachable) { isReachable_ = isReachable; }
    quint64 freeBytes() const; // on the cache's volume
    // When the user last turned to the application: seconds since 1970.
    std::atomic<double> activeTime = QZVUtils::now();

    // Nothing: no such app.
    std::optional<PlinthAppConfig> app(const QString& name) const;
    QString appPath(const PlinthAppConfig& app) const { return files.appPath(app.name, app.isPlinth1()); }
    QString appInnerPath(const PlinthAppConfig& app) const {
        return appPath(app) + u'/' + app.installedVersion;
    }

    // A page uses an app that isn't here: the next update asks for it.
    void registerApp(const QString& name);

    void resetConfig(); // as if nothing had ever been announced; the files stay

private:
    std::atomic<bool> isReachable_ = true;
    std::mutex prefixesMutex_; // one merge after the other
    Published<PlinthPrefixesConfig> prefixes_;
};
