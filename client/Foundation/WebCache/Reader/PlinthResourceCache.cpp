/*
 * Keeps the parsed file list of each app's package in memory, one entry per app, and loads it anew
 * when folder or sequence number differ. The mutex guards the entries and size counters, but not
 * the loading. Each load saves the sizes to the user defaults, where the next run's constructor
 * picks them up.
 */
#include "PlinthResourceCache.h"

#include "WebCache/Monitor/PlinthMonitorInfo.h"
#include "platform/UserDefaults.h"

#include <QElapsedTimer>

#include <algorithm>

using namespace Qt::StringLiterals;

static const QString maxSizeKey = u"Plinth_VerifyCache_MaxSize"_s,
                     sumSizeKey = u"Plinth_VerifyCache_SumSize"_s;

PlinthResourceCache::PlinthResourceCache(const PackageSignature& signature) : signature_(signature) {
    auto& defaults = platform::UserDefaults::standard();
    const PlinthVerifyCacheMonitorInfo last{defaults.value(maxSizeKey).toLongLong(),
                                            defaults.value(sumSizeKey).toLongLong()};
    if (last.maxCacheSize <= 0 || last.sumCacheSize <= 0)
        return;
    last.commit();
    // Removed once reported, or a run that loads no list would leave them to be reported again.
    defaults.remove(maxSizeKey);
    defaults.remove(sumSizeKey);
}

std::shared_ptr<const PlinthResource> PlinthResourceCache::getResource(const QString& folder,
                                                                       const QString& appName, quint64 seq,
                                                                       double* loadTime) {
    {
        const std::lock_guard lock(mutex_);
        if (const Entry* const entry = entries_[appName];
            entry && entry->folder == folder && entry->seq == seq)
            return entry->resource;
    }
    QElapsedTimer timer;
    timer.start();
    const auto resource = std::make_shared<const PlinthResource>(folder, appName, seq, signature_);
    if (loadTime)
        *loadTime += double(timer.nsecsElapsed()) / 1e6;
    const std::lock_guard lock(mutex_);
    // A package larger than the cache would otherwise be checked for every file.
    const auto cost = std::clamp<qsizetype>(resource->count(), 1, entries_.maxCost());
    // QCache drops at once what costs more than its maximum: a list of 1500 files counts as 1000
    // and pushes out all others, an empty one counts as 1.
    entries_.insert(appName, new Entry{folder, seq, resource}, cost);
    sumSize_ += cost;
    maxSize_ = std::max<qint64>(maxSize_, entries_.totalCost());
    platform::UserDefaults::standard().setValue(sumSizeKey, sumSize_);
    platform::UserDefaults::standard().setValue(maxSizeKey, maxSize_);
    return resource;
}

void PlinthResourceCache::removeCache(const QString& appName) {
    const std::lock_guard lock(mutex_);
    // The same version installed again can have the same folder and number, which getResource
    // would take for a hit.
    entries_.remove(appName);
}
