#include "PlinthResourceCache.h"

#include <algorithm>

std::shared_ptr<const PlinthResource> PlinthResourceCache::getResource(const QString& folder,
                                                                       const QString& appName, quint64 seq) {
    {
        const std::lock_guard lock(mutex_);
        if (const Entry* const entry = entries_[appName];
            entry && entry->folder == folder && entry->seq == seq)
            return entry->resource;
    }
    const auto resource = std::make_shared<const PlinthResource>(folder, appName, seq, signature_);
    const std::lock_guard lock(mutex_);
    // A package larger than the cache would otherwise be checked for every file.
    const auto cost = std::clamp<qsizetype>(resource->count(), 1, entries_.maxCost());
    entries_.insert(appName, new Entry{folder, seq, resource}, cost);
    return resource;
}

void PlinthResourceCache::removeCache(const QString& appName) {
    const std::lock_guard lock(mutex_);
    entries_.remove(appName);
}
