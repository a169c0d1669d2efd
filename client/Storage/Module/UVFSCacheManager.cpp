/*
 * Hands out one shared cache for each module, so that callers at the same time work on the same
 * object. The map holds weak pointers, while a short queue of strong ones keeps some caches alive
 * between uses. The mutex guards both.
 */
#include "UVFSCacheManager.h"

#include "UVFSCacheUtility.h"
#include "UVFSDatabaseManager.h"

#include <QDir>

namespace {
constexpr size_t keptCaches = 5;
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
    // The sixth module pushes out the first one queued; asking again for a queued cache doesn't
    // move it back. The name is copied first, since pop_front() may destroy the cache. While a
    // caller still holds it, its map entry stays, or a second cache would be made for the module.
    if (kept.size() > keptCaches) {
        const QString oldest = kept.front()->moduleName();
        kept.pop_front();
        if (!liveCache(oldest))
            caches.remove(oldest);
    }
    return cache;
}

bool UVFSCacheManager::cacheExistForModule(const QString& module) {
    const std::lock_guard lock(mutex);
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    return liveCache(module) || (!folder.isEmpty() && QDir(folder).exists());
}

void UVFSCacheManager::removeCacheForModule(const QString& module) {
    const QString folder = UVFSCacheUtility::moduleCachePathForModule(module);
    // QDir takes an empty path for the current directory, which would then be removed.
    if (folder.isEmpty())
        return;
    UVFSDatabaseManager::sharedManager().removeDatabasesForModule(module);
    QDir(folder).removeRecursively();
    const std::lock_guard lock(mutex);
    if (const auto cache = liveCache(module)) {
        cache->forgetMemory(); // last: a read that was on its way may have filled it
        std::erase(kept, cache);
    }
}
