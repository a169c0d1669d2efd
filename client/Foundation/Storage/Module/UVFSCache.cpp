/*
 * Holds the memory, value, file, level file and stream caches of one module and keeps those on
 * disk within its limits. trim() has each cache drop old data and then shrink in proportion, while
 * clean() compares single entries across three of them and removes by one common order. Both work
 * on a copy of the limits, and mutex_ guards nothing but those.
 */
#include "UVFSCache.h"

#include "CleaningOrder.h"
#include "Storage/Files/UVFSFileStore.h"
#include "UVFSSQLiteStore.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

UVFSCache::UVFSCache(const QString& module)
    : module_(module), values_(UVFSPerformanceLogger::SQLiteCache, std::make_unique<UVFSSQLiteStore>(module)),
      files_(UVFSPerformanceLogger::FileCache, std::make_unique<UVFSFileStore>(module, UVFSFileStore::Files)),
      levelFiles_(UVFSPerformanceLogger::LevelFileCache,
                  std::make_unique<UVFSFileStore>(module, UVFSFileStore::LevelFiles)),
      streams_(module) {}

void UVFSCache::setConfig(const UVFSCacheConfig& config) {
    const std::lock_guard lock(mutex_);
    limits_ = config;
}

UVFSCacheConfig UVFSCache::config() {
    const std::lock_guard lock(mutex_);
    return limits_;
}

void UVFSCache::trim() {
    const UVFSCacheConfig config = this->config();
    if (config.cachePolicy == UVFSCacheConfig::NoTrim)
        return;
    const auto everyCache = [&](auto action) {
        action(files_);
        action(levelFiles_);
        action(values_);
        action(streams_);
    };
    // Age goes first, so that the total below counts what is left.
    if (config.limitAge > 0)
        everyCache([&](auto& cache) { cache.trimToTime(double(config.limitAge)); });
    quint64 total = 0;
    everyCache([&](auto& cache) { total += cache.totalByte(); });
    if (total <= quint64(std::max<qint64>(config.limitSize, 0)))
        return;
    // With a limit of 100 and a total of 400 the share is 0.25: a cache with 200 bytes shrinks to
    // 50.
    const double share = double(config.limitSize) / double(total);
    everyCache([&](auto& cache) { cache.trimToBytes(quint64(share * double(cache.totalByte()))); });
}

void UVFSCache::clean() {
    const UVFSCacheConfig config = this->config();
    if (config.cachePolicy == UVFSCacheConfig::NoTrim)
        return;
    // The order and the age check use the times in the database, so the read times have to be
    // there before entriesOf() looks.
    for (UVFSObjectCache* cache : {&values_, &files_, &levelFiles_})
        cache->saveReadTimes();
    // Streams are not among these entries, so unlike in trim() they do not count toward the total.
    const auto entries = CleaningOrder::entriesOf(module_);
    qint64 total = 0;
    for (const auto& entry : entries)
        total += entry.size;
    if (total <= config.limitSize)
        return;
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    for (const auto& entry : CleaningOrder::entriesToClean(entries, config.limitAge, config.limitSize, now)) {
        UVFSObjectCache& cache = entry.source == CleaningOrder::Files        ? files_
                                 : entry.source == CleaningOrder::LevelFiles ? levelFiles_
                                                                             : values_;
        cache.removeObjectForKey(entry.key);
    }
}

void UVFSCache::forgetMemory() {
    memory_.removeAllObjects();
    values_.forgetMemory();
    files_.forgetMemory();
    levelFiles_.forgetMemory();
}
