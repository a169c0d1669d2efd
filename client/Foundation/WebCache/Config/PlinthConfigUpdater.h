#pragma once

#include "ConfigMessage.h"
#include "PlinthAppConfig.h"
#include "WebCache/Operation/QZVOperation.h"

#include <atomic>
#include <variant>

class PlinthStore;

// Fetches configuration documents and puts them in force. Its calls block; any thread.
class PlinthConfigUpdater {
public:
    explicit PlinthConfigUpdater(PlinthStore& store) : store_(store) {}

    // Asks which versions there are, then for what is newer than what is known.
    // Only the first question can fail: each document stands for itself.
    std::optional<LQError> update(UpdateTrigger trigger, const std::stop_token& stop);
    void update(const AnnouncedVersions& versions, UpdateTrigger trigger, const std::stop_token& stop);

    // The record of one optional app; a withdrawn one is marked deleted.
    std::variant<PlinthAppConfig, LQError> downloadAppConfig(const QString& name, const QString& version,
                                                             const std::stop_token& stop);
    // Also from a file.
    using Document = std::variant<QJsonObject, LQError>;
    Document downloadConfig(const QString& url, bool checkVersion, const std::stop_token& stop);
    std::optional<LQError> updatePrefixWithURL(const QString& url, const std::stop_token& stop);

    // A time of the service in local milliseconds.
    qint64 serverIntervalToLocal(qint64 time) const { return time + offset_; }

private:
    // Both count the apps or rules that they bring.
    std::optional<LQError> install(ConfigKind kind, const Document& answer, quint64& updateCount);
    std::optional<LQError> loadCustoms(const ConfigVersions& versions, quint64& updateCount,
                                       const std::stop_token& stop);
    Document downloadKind(ConfigKind kind, const ConfigVersions& versions, const std::stop_token& stop);
    Document callGateway(ConfigKind kind, const ConfigVersions& versions, const std::stop_token& stop);
    // The gateway has one document for everything: the apps, the rules and the newest versions.
    std::optional<LQError> updateNewPackageConfig(UpdateTrigger trigger, const std::stop_token& stop);
    std::optional<ConfigVersions> versionsToAsk(ConfigKind kind, const QString& next) const;

    PlinthStore& store_;
    std::atomic<qint64> offset_ = 0;
};
