#pragma once

#include "UVFSCache.h"

#include "platform/SerialQueue.h"

#include <deque>

inline const QString VNClearCacheNotification = QStringLiteral("VNClearCacheNotification");
inline const QString DidFinishClearAllCacheNotification =
    QStringLiteral("NOTIFICATION_DID_FINISH_CLEAR_ALL_CACHE");

// Hands out the modules' caches. It keeps the five that were made last; one that
// a caller still holds stays the cache of its module all the same, so that a
// module never has two. From any thread.
class UVFSCacheManager {
public:
    static UVFSCacheManager& sharedManager();

    std::shared_ptr<UVFSCache> cacheForModule(const QString& module); // null for an empty name
    std::shared_ptr<UVFSCache> defaultCache();                        // for what has no module of its own
    bool cacheExistForModule(const QString& module);
    // Deletes all that the module has, in memory and on disk. False when something is left.
    bool removeCacheForModule(const QString& module);
    // Asks everybody to drop what can be fetched again, by VNClearCacheNotification
    // from another thread, and removes the old player's module. Some seconds later
    // DidFinishClearAllCacheNotification follows on the main thread.
    void clearCache();

    // A folder that trimInBackground() keeps within limits.
    void monitorDirectory(const QString& path, const UVFSCacheConfig& config);
    // Trims the watched folders and the live modules that have a policy; for
    // moments when the user looks elsewhere.
    void trimInBackground();
    // One folder now, on the calling thread.
    static void cleanDirectory(const QString& path, const UVFSCacheConfig& config);
    // What happened to an entry of a module, as notices tell it.
    enum Notice : quint64 { Used = 1, Written = 2, Replaced = 3, Removed = 4 };
    // After anything but a use or a removal, what the module has beyond its limits goes,
    // in the background.
    void notifyModule(const QString& module, quint64 notice);

private:
    UVFSCacheManager();
    std::shared_ptr<UVFSCache> liveCache(const QString& module) const;

    std::mutex mutex_;
    QHash<QString, std::weak_ptr<UVFSCache>> caches_;
    std::deque<std::shared_ptr<UVFSCache>> kept_; // oldest first
    QHash<QString, UVFSCacheConfig> watched_;     // by folder
    platform::SerialQueue trimQueue_;
};
