#pragma once

#include "PlinthAppConfig.h"
#include "PlinthConfig.h"

#include <QMap>

// The table of apps: what the service announces and what is installed.
struct PlinthPackageConfig : PlinthConfig {
    QMap<QString, PlinthAppConfig> apps;

    const PlinthAppConfig* app(const QString& name) const; // null: none
    QList<PlinthAppConfig> installedApps() const;
    QList<PlinthAppConfig> validOptionalApps() const;

    static const std::vector<QZVProperty<PlinthPackageConfig>>& properties();
};

// Which apps of the first generation hold a file, the newest first.
using PlinthMap = QHash<QString, QStringList>;

// One change of the table and the map: made on copies, which are published as a whole.
class PlinthPackageConfigBuilder {
public:
    PlinthPackageConfigBuilder(PlinthPackageConfig config, PlinthMap map)
        : config(std::move(config)), plinthMap(std::move(map)) {}

    // Takes what a document announces; what is installed stays known.
    void mergeConfig(const PlinthPackageConfig& document);
    void mergeAppConfig(PlinthAppConfig app);

    // Each does nothing for an app that isn't in the table.
    void setStatus(const QString& name, PlinthAppConfig::Status status);
    void markAppDelete(const QString& name);
    void setInstalled(const QString& name, const QString& version, quint64 seq, const PlinthAppInfo& info);
    void removeAppInstallationInfo(const QString& name);
    void removeApp(const QString& name);

    void updatePlinth(const QString& name, const QStringList& digests, bool isIncrement);
    void removePlinthMap(const QString& name);
    void removeInvalidPlinthMap(); // names that are no app of the first generation any more

    PlinthPackageConfig config;
    PlinthMap plinthMap;
};
