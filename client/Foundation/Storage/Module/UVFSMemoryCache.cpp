#include "UVFSMemoryCache.h"

#include <limits>

namespace {
constexpr quint64 noLimit = std::numeric_limits<quint64>::max();
}

QVariant UVFSMemoryCache::objectForKey(const QString& key) {
    const std::lock_guard lock(mutex);
    const auto found = byKey.constFind(key);
    if (found == byKey.constEnd())
        return {};
    entries.splice(entries.begin(), entries, *found);
    return entries.front().object;
}

bool UVFSMemoryCache::containsObjectForKey(const QString& key) const {
    const std::lock_guard lock(mutex);
    return byKey.contains(key);
}

void UVFSMemoryCache::setObject(const QVariant& object, const QString& key, quint64 newCost) {
    if (key.isEmpty())
        return;
    const std::lock_guard lock(mutex);
    if (const auto found = byKey.find(key); found != byKey.end()) {
        if (!object.isValid() && trimBlock)
            announce({{key, (*found)->object}});
        remove(found);
    }
    if (!object.isValid())
        return;
    entries.push_front({key, object, newCost});
    byKey.insert(key, entries.begin());
    cost += newCost;
    trim(countLimit, bytesLimit);
}

void UVFSMemoryCache::removeObjectForKey(const QString& key) {
    setObject({}, key);
}

void UVFSMemoryCache::removeAllObjects() {
    trimToCount(0);
}

void UVFSMemoryCache::remove(QHash<QString, std::list<Entry>::iterator>::iterator entry) {
    const auto place = *entry;
    cost -= place->cost;
    byKey.erase(entry);
    entries.erase(place);
}

void UVFSMemoryCache::trim(quint64 count, quint64 bytes) {
    QVariantMap removed;
    while (entries.size() > count || cost > bytes) {
        if (trimBlock)
            removed.insert(entries.back().key, entries.back().object);
        remove(byKey.find(entries.back().key));
    }
    if (!removed.isEmpty())
        announce(std::move(removed));
}

void UVFSMemoryCache::announce(QVariantMap removed) {
    trimQueue.async([block = trimBlock, removed = std::move(removed)] { block(removed); });
}

void UVFSMemoryCache::registerTrimBlock(TrimBlock block) {
    const std::lock_guard lock(mutex);
    trimBlock = std::move(block);
}

quint64 UVFSMemoryCache::totalCount() const {
    const std::lock_guard lock(mutex);
    return entries.size();
}

quint64 UVFSMemoryCache::totalBytes() const {
    const std::lock_guard lock(mutex);
    return cost;
}

void UVFSMemoryCache::trimToCount(quint64 count) {
    const std::lock_guard lock(mutex);
    trim(count, noLimit);
}

void UVFSMemoryCache::trimToBytes(quint64 bytes) {
    const std::lock_guard lock(mutex);
    trim(noLimit, bytes);
}

void UVFSMemoryCache::setCountLimit(quint64 limit) {
    const std::lock_guard lock(mutex);
    countLimit = limit;
}

void UVFSMemoryCache::setBytesLimit(quint64 limit) {
    const std::lock_guard lock(mutex);
    bytesLimit = limit;
}
