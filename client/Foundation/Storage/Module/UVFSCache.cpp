#include "UVFSCache.h"

#include "CleaningOrder.h"
#include "Storage/Files/UVFSFileStore.h"
#include "UVFSSQLiteStore.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

UVFSCache::UVFSCache(const QString& module)
    : module(module), values(UVFSPerformanceLogger::SQLiteCache, std::make_unique<UVFSSQLiteStore>(module)),
      files(UVFSPerformanceLogger::FileCache, std::make_unique<UVFSFileStore>(module, UVFSFileStore::Files)),
      levelFiles(UVFSPerformanceLogger::LevelFileCache,
                 std::make_unique<UVFSFileStore>(module, UVFSFileStore::LevelFiles)),
      streams(module) {}

void UVFSCache::setConfig(const UVFSCacheConfig& config) {
    const std::lock_guard lock(mutex);
    limits = config;
}

UVFSCacheConfig UVFSCache::config() {
    const std::lock_guard lock(mutex);
    return limits;
}

void UVFSCache::trim() {
    const UVFSCacheConfig config = this->config();
    if (config.cachePolicy == UVFSCacheConfig::NoTrim)
        return;
    const auto everyCache = [&](auto action) {
        action(files);
        action(levelFiles);
        action(values);
        action(streams);
    };
    if (config.limitAge > 0)
        everyCache([&](auto& cache) { cache.trimToTime(double(config.limitAge)); });
    quint64 total = 0;
    everyCache([&](auto& cache) { total += cache.totalByte(); });
    if (total <= quint64(std::max<qint64>(config.limitSize, 0)))
        return;
    const double share = double(config.limitSize) / double(total);
    everyCache([&](auto& cache) { cache.trimToBytes(quint64(share * double(cache.totalByte()))); });
}

void UVFSCache::clean() {
    const UVFSCacheConfig config = this->config();
    if (config.cachePolicy == UVFSCacheConfig::NoTrim)
        return;
    for (UVFSObjectCache* cache : {&values, &files, &levelFiles})
        cache->saveReadTimes();
    const auto entries = CleaningOrder::entriesOf(module);
    qint64 total = 0;
    for (const auto& entry : entries)
        total += entry.size;
    if (total <= config.limitSize)
        return;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    for (const auto& entry : CleaningOrder::entriesToClean(entries, config.limitAge, config.limitSize, now)) {
        UVFSObjectCache& cache = entry.source == CleaningOrder::Files        ? files
                                 : entry.source == CleaningOrder::LevelFiles ? levelFiles
                                                                             : values;
        cache.removeObjectForKey(entry.key);
    }
}

void UVFSCache::forgetMemory() {
    memory.removeAllObjects();
    values.forgetMemory();
    files.forgetMemory();
    levelFiles.forgetMemory();
}
