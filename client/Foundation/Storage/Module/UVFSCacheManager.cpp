/*
 * Keeps one cache per module and does background trimming, cleaning and clearing on one serial
 * queue. caches_ finds a cache that is still alive through weak pointers, while kept_ holds a few
 * so that they survive between calls. mutex_ guards both and the watched folders; the queued trims
 * and cleans run without it. A notice about a written entry leads through cacheForModule() to
 * clean(), and trimInBackground() queues the folders first, then the live caches.
 */
#include "UVFSCacheManager.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include "Storage/Files/DirectoryTrim.h"

#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QCoreApplication>
#include <QDir>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {
constexpr size_t keptCaches = 5;
}

UVFSCacheManager::UVFSCacheManager() : trimQueue_(u"com.tessaly.uvfs.trim"_s) {
    UVFSDatabaseManager::sharedManager(); // has to outlive the caches, which write when they end
}

UVFSCacheManager& UVFSCacheManager::sharedManager() {
    static UVFSCacheManager manager;
    return manager;
}

// Call it with mutex_ held. Null for an unknown module and for one whose cache has ended.
std::shared_ptr<UVFSCache> UVFSCacheManager::liveCache(const QString& module) const {
    return caches_.value(module).lock();
}

std::shared_ptr<UVFSCache> UVFSCacheManager::cacheForModule(const QString& module) {
    if (module.isEmpty())
        return nullptr;
    const std::lock_guard lock(mutex_);
    auto cache = liveCache(module);
    if (!cache)
        caches_.insert(module, cache = std::make_shared<UVFSCache>(module));
    // A cache that fell out of kept_ but is still held elsewhere comes back at the end. One
    // already in it keeps its place, so the order is by entry, not by use.
    if (std::ranges::find(kept_, cache) == kept_.end())
        kept_.push_back(cache);
    if (kept_.size() > keptCaches) {
        // The reference moves into the task, so a cache that nobody else holds ends there and not
        // under mutex_.
        trimQueue_.async([oldest = std::move(kept_.front())] {}); // its end may write
        kept_.pop_front();
    }
    return cache;
}

std::shared_ptr<UVFSCache> UVFSCacheManager::defaultCache() {
    return cacheForModule(UVFSCacheUtility::defaultModule);
}

bool UVFSCacheManager::cacheExistForModule(const QString& module) {
    const std::lock_guard lock(mutex_);
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    // The test for an empty path matters: QDir would take it for the current directory, which
    // exists.
    return liveCache(module) || (!folder.isEmpty() && QDir(folder).exists());
}

bool UVFSCacheManager::removeCacheForModule(const QString& module) {
    const bool isRemoved = UVFSDatabaseManager::sharedManager().removeModule(module);
    const std::lock_guard lock(mutex_);
    if (const auto cache = liveCache(module)) {
        cache->forgetMemory(); // last: a read that was on its way may have filled it
        std::erase(kept_, cache);
    }
    return isRemoved;
}

void UVFSCacheManager::clearCache() {
    trimQueue_.async([this] {
        platform::NotificationCenter::defaultCenter().post(VNClearCacheNotification);
        removeCacheForModule(u"VNAVPlayer"_s);
        // The three seconds start after the module is removed, not with the call.
        platform::runOnMainThread([] {
            // Observers may clear in the background; nobody knows when the last one is done.
            platform::runOnMainThreadAfter(3s, qApp, [] {
                platform::NotificationCenter::defaultCenter().post(DidFinishClearAllCacheNotification);
            });
        });
    });
}

void UVFSCacheManager::monitorDirectory(const QString& path, const UVFSCacheConfig& config) {
    const std::lock_guard lock(mutex_);
    watched_.insert(path, config);
}

void UVFSCacheManager::trimInBackground() {
    const std::lock_guard lock(mutex_);
    for (auto folder = watched_.cbegin(); folder != watched_.cend(); ++folder)
        trimQueue_.async([path = folder.key(), config = *folder] { cleanDirectory(path, config); });
    for (const auto& live : std::as_const(caches_))
        if (const auto cache = live.lock())
            trimQueue_.async([cache] { cache->trim(); });
}

void UVFSCacheManager::cleanDirectory(const QString& path, const UVFSCacheConfig& config) {
    if (config.cachePolicy != UVFSCacheConfig::AllLevels && config.cachePolicy != UVFSCacheConfig::OneLevel)
        return;
    const auto depth =
        config.cachePolicy == UVFSCacheConfig::OneLevel ? DirectoryTrim::OneLevel : DirectoryTrim::AllLevels;
    // Old files go first, so that the size limit is applied to what is left.
    DirectoryTrim::toAge(path, config.limitAge, depth);
    DirectoryTrim::toBytes(path, config.limitSize, depth);
}

void UVFSCacheManager::notifyModule(const QString& module, quint64 notice) {
    if (notice == Used || notice == Removed)
        return;
    // cacheForModule() locks mutex_, so it must not be held here. A cache made just now has no
    // policy yet, and its clean() returns at once.
    if (const auto cache = cacheForModule(module))
        trimQueue_.async([cache] { cache->clean(); });
}
