#pragma once

#include "PlinthConfigMeta.h"
#include "PlinthPackageConfig.h"
#include "platform/SerialQueue.h"

// What readers see of the apps at one moment.
struct PlinthPackages {
    PlinthPackageConfig config;
    PlinthMap plinthMap;
};

// The one place where the table of apps changes: one change after the other, each
// from the latest table, on the disk before it is seen.
class PlinthPackageConfigMeta {
public:
    using Change = std::function<void(PlinthPackageConfigBuilder&)>;

    PlinthPackageConfigMeta(const QZVFile& files, const PlinthPackageConfig& defaultConfig);

    std::shared_ptr<const PlinthPackages> current() const { return current_.get(); }

    void update(Change change);
    // Waits. False: the change couldn't be saved, and wasn't made.
    [[nodiscard]] bool updateSync(const Change& change);
    // Takes a document; its number of apps.
    quint64 updateConfig(const QJsonObject& document);
    void resetConfig(); // the files stay

private:
    bool apply(const Change& change);

    const QZVFile& files_;
    const PlinthPackageConfig default_;
    Published<PlinthPackages> current_;
    platform::SerialQueue queue_{QStringLiteral("com.mirrak.plinth.package")}; // last: its tasks use the rest
};
