/*
 * Keeps values in a list ordered by use, with a hash from each key to its place in the list.
 * Reading or storing puts an entry at the front, and trim() takes entries from the back until
 * count and cost fit. The list, the hash and cost_ change together under one mutex, which isn't
 * recursive, so the private methods expect it held and take no lock.
 */
#include "UVFSMemoryCache.h"

#include <limits>

namespace {
constexpr quint64 noLimit = std::numeric_limits<quint64>::max();
}

QVariant UVFSMemoryCache::objectForKey(const QString& key) {
    const std::lock_guard lock(mutex_);
    const auto found = byKey_.constFind(key);
    if (found == byKey_.constEnd())
        return {};
    // Moving the node within the list keeps the iterator in byKey_ valid.
    entries_.splice(entries_.begin(), entries_, *found);
    return entries_.front().object;
}

bool UVFSMemoryCache::containsObjectForKey(const QString& key) const {
    const std::lock_guard lock(mutex_);
    return byKey_.contains(key);
}

void UVFSMemoryCache::setObject(const QVariant& object, const QString& key, quint64 newCost) {
    if (key.isEmpty())
        return;
    const std::lock_guard lock(mutex_);
    if (const auto found = byKey_.find(key); found != byKey_.end()) {
        if (!object.isValid() && trimBlock_)
            announce({{key, (*found)->object}});
        remove(found);
    }
    if (!object.isValid())
        return;
    entries_.push_front({key, object, newCost});
    byKey_.insert(key, entries_.begin());
    cost_ += newCost;
    // A value that alone costs more than bytesLimit_ pushes out all others and then itself: with
    // 1048576 allowed and a cost of 2000000, the list ends up empty.
    trim(countLimit_, bytesLimit_);
}

void UVFSMemoryCache::removeObjectForKey(const QString& key) {
    setObject({}, key);
}

void UVFSMemoryCache::removeAllObjects() {
    trimToCount(0);
}

void UVFSMemoryCache::remove(QHash<QString, std::list<Entry>::iterator>::iterator entry) {
    // Copied first, as erasing the hash entry ends what the iterator points to.
    const auto place = *entry;
    cost_ -= place->cost;
    byKey_.erase(entry);
    entries_.erase(place);
}

void UVFSMemoryCache::trim(quint64 count, quint64 bytes) {
    QVariantMap removed;
    while (entries_.size() > count || cost_ > bytes) {
        if (trimBlock_)
            removed.insert(entries_.back().key, entries_.back().object);
        remove(byKey_.find(entries_.back().key));
    }
    if (!removed.isEmpty())
        announce(std::move(removed));
}

void UVFSMemoryCache::announce(QVariantMap removed) {
    // The task has its own copy of the block, so unregistering doesn't stop calls already queued.
    trimQueue_.async([block = trimBlock_, removed = std::move(removed)] { block(removed); });
}

void UVFSMemoryCache::registerTrimBlock(TrimBlock block) {
    const std::lock_guard lock(mutex_);
    trimBlock_ = std::move(block);
}

quint64 UVFSMemoryCache::totalCount() const {
    const std::lock_guard lock(mutex_);
    return entries_.size();
}

quint64 UVFSMemoryCache::totalBytes() const {
    const std::lock_guard lock(mutex_);
    return cost_;
}

void UVFSMemoryCache::trimToCount(quint64 count) {
    const std::lock_guard lock(mutex_);
    trim(count, noLimit);
}

void UVFSMemoryCache::trimToBytes(quint64 bytes) {
    const std::lock_guard lock(mutex_);
    trim(noLimit, bytes);
}

void UVFSMemoryCache::setCountLimit(quint64 limit) {
    const std::lock_guard lock(mutex_);
    countLimit_ = limit;
}

void UVFSMemoryCache::setBytesLimit(quint64 limit) {
    const std::lock_guard lock(mutex_);
    bytesLimit_ = limit;
}
