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

UVFSCacheManager::UVFSCacheManager() : trimQueue(u"com.tessaly.uvfs.trim"_s) {
    UVFSDatabaseManager::sharedManager(); // has to outlive the caches, which write when they end
}

UVFSCacheManager& UVFSCacheManager::sharedManager() {
    static UVFSCacheManager manager;
    return manager;
}

std::shared_ptr<UVFSCache> UVFSCacheManager::liveCache(const QString& module) const {
    return caches.value(module).lock();
}

std::shared_ptr<UVFSCache> UVFSCacheManager::cacheForModule(const QString& module) {
    if (module.isEmpty())
        return nullptr;
    const std::lock_guard lock(mutex);
    auto cache = liveCache(module);
    if (!cache)
        caches.insert(module, cache = std::make_shared<UVFSCache>(module));
    if (std::ranges::find(kept, cache) == kept.end())
        kept.push_back(cache);
    if (kept.size() > keptCaches) {
        trimQueue.async([oldest = std::move(kept.front())] {}); // its end may write
        kept.pop_front();
    }
    return cache;
}

std::shared_ptr<UVFSCache> UVFSCacheManager::defaultCache() {
    return cacheForModule(UVFSCacheUtility::defaultModule);
}

bool UVFSCacheManager::cacheExistForModule(const QString& module) {
    const std::lock_guard lock(mutex);
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    return liveCache(module) || (!folder.isEmpty() && QDir(folder).exists());
}

bool UVFSCacheManager::removeCacheForModule(const QString& module) {
    if (UVFSCacheUtility::moduleCachePathForModule(module).isEmpty())
        return false;
    const bool isRemoved = UVFSDatabaseManager::sharedManager().removeModule(module);
    const std::lock_guard lock(mutex);
    if (const auto cache = liveCache(module)) {
        cache->forgetMemory(); // last: a read that was on its way may have filled it
        std::erase(kept, cache);
    }
    return isRemoved;
}

void UVFSCacheManager::clearCache() {
    trimQueue.async([this] {
        platform::NotificationCenter::defaultCenter().post(VNClearCacheNotification);
        removeCacheForModule(u"VNAVPlayer"_s);
        platform::runOnMainThread([] {
            // Observers may clear in the background; nobody knows when the last one is done.
            platform::runOnMainThreadAfter(3s, qApp, [] {
                platform::NotificationCenter::defaultCenter().post(DidFinishClearAllCacheNotification);
            });
        });
    });
}

void UVFSCacheManager::monitorDirectory(const QString& path, const UVFSCacheConfig& config) {
    const std::lock_guard lock(mutex);
    watched.insert(path, config);
}

void UVFSCacheManager::trimInBackground() {
    const std::lock_guard lock(mutex);
    for (auto folder = watched.cbegin(); folder != watched.cend(); ++folder)
        trimQueue.async([path = folder.key(), config = *folder] { cleanDirectory(path, config); });
    for (const auto& live : std::as_const(caches))
        if (const auto cache = live.lock())
            trimQueue.async([cache] { cache->trim(); });
}

void UVFSCacheManager::cleanDirectory(const QString& path, const UVFSCacheConfig& config) {
    if (config.cachePolicy != UVFSCacheConfig::AllLevels && config.cachePolicy != UVFSCacheConfig::OneLevel)
        return;
    const auto depth =
        config.cachePolicy == UVFSCacheConfig::OneLevel ? DirectoryTrim::OneLevel : DirectoryTrim::AllLevels;
    DirectoryTrim::toAge(path, config.limitAge, depth);
    DirectoryTrim::toBytes(path, config.limitSize, depth);
}

void UVFSCacheManager::cleanInBackground(const QString& module) {
    if (const auto cache = cacheForModule(module))
        trimQueue.async([cache] { cache->clean(); });
}
