/*
 * Keeps values in a memory front and, archived as bytes, in a store. A read tries the front
 * without the mutex; on a miss it takes the mutex, decodes the store's data and fills the front.
 * Writes and removals hold the mutex over both changes. Trimming works on the store alone, one
 * entry at a time, so that other threads get their turn in between.
 */
#include "UVFSObjectCache.h"

#include "Archive.h"

#include <QDateTime>

using namespace Qt::StringLiterals;

namespace {

// With the first part's length in front, no two pairs join to the same text.
QString memoryKey(const UVFSKey& key) {
    // The pair "a-b", "c" gives "3-a-b-c" and the pair "a", "b-c" gives "1-a-b-c"; without the
    // length both would be "a-b-c". A null extendKey differs from an empty one, which still gets
    // the length and the separators.
    return key.extendKey.isNull() ? key.key
                                  : QString::number(key.key.size()) + u'-' + key.key + u'-' + key.extendKey;
}

// How many of the oldest entries a trim looks at in one go.
constexpr int trimBatch = 16;

} // namespace

UVFSObjectCache::UVFSObjectCache(QString title, std::unique_ptr<UVFSStore> store)
    : title(std::move(title)), store(std::move(store)) {}

void UVFSObjectCache::log(const QString& message) const {
    qWarning().noquote() << "UlvoVfsSDK -" << message;
}

bool UVFSObjectCache::containsObjectForKey(const UVFSKey& key) {
    return !key.key.isEmpty() &&
           (memory.containsObjectForKey(memoryKey(key)) || store->containsDataForKey(key));
}

// With skipMemory the front is neither asked nor filled, so a read of many values doesn't push out
// those in use.
QVariant UVFSObjectCache::objectForKey(const UVFSKey& key, bool skipMemory) {
    if (key.key.isEmpty())
        return {};
    const QString front = memoryKey(key);
    if (!skipMemory)
        if (QVariant object = memory.objectForKey(front); object.isValid())
            return object;

    const std::lock_guard lock(mutex);
    std::optional<LQError> error;
    const auto data = store->dataForKey(key, error);
    if (error)
        log(error->message);
    if (!data)
        return {};
    const QVariant object = platform::archive::decode(*data).value_or(QVariant());
    if (!object.isValid())
        log(title + u"反序列化失败"_s);
    if (!skipMemory)
        memory.setObject(object, front);
    return object;
}

void UVFSObjectCache::setObject(const QVariant& object, const UVFSKey& key, quint64 options) {
    if (key.key.isEmpty())
        return;
    if (!object.isValid()) {
        removeObjectForKey(key);
        return;
    }
    const std::lock_guard lock(mutex);
    if (!(options & UVFSSkipMemory))
        memory.setObject(object, memoryKey(key));
    const QByteArray data = platform::archive::encode(object);
    // The bytes are decoded once as a trial, so that data which can't be read back is logged here
    // and doesn't reach the store.
    if (!platform::archive::decode(data).value_or(QVariant()).isValid())
        log(title + u"序列化失败"_s);
    else if (const auto error = store->setData(data, key, options))
        log(error->message);
}

void UVFSObjectCache::removeObjectForKey(const UVFSKey& key) {
    if (key.key.isEmpty())
        return;
    const std::lock_guard lock(mutex);
    memory.removeObjectForKey(memoryKey(key));
    store->removeDataForKey(key);
}

void UVFSObjectCache::removeAllObjects() {
    const std::lock_guard lock(mutex);
    memory.removeAllObjects();
    store->removeAllData();
}

void UVFSObjectCache::forgetMemory() {
    const std::lock_guard lock(mutex);
    memory.removeAllObjects();
}

bool UVFSObjectCache::clean(const UVFSKey& key) {
    const std::lock_guard lock(mutex); // for one entry at a time: others wait for it
    return store->cleanDataForKey(key);
}

void UVFSObjectCache::trim(quint64 total, quint64 limit, bool byBytes) {
    // A pass in which no entry could be cleaned ends the loop; otherwise the same oldest entries
    // would come back forever. By count, from 20 down to 3, the first pass cleans 16 and the
    // second 1.
    for (bool cleaned = true; total > limit && cleaned;) {
        cleaned = false;
        for (const UVFSStore::Item& item : store->oldestItems(trimBatch)) {
            if (total <= limit)
                break;
            if (!clean(item.key))
                continue;
            // The total is counted down here and not asked for again. Taking at most what is left
            // keeps the unsigned number from wrapping below zero.
            total -= std::min<quint64>(total, byBytes ? item.size : 1);
            cleaned = true;
        }
    }
}

void UVFSObjectCache::trimToCount(quint64 count) {
    trim(totalCount(), count, false);
}

void UVFSObjectCache::trimToBytes(quint64 bytes) {
    trim(totalByte(), bytes, true);
}

void UVFSObjectCache::trimToTime(double ageInSeconds) {
    const double cutOff = double(QDateTime::currentMSecsSinceEpoch()) - ageInSeconds * 1000;
    // An age that reaches back to 1970 or beyond leaves nothing old enough to clean.
    if (cutOff <= 0)
        return;
    for (const UVFSStore::Item& item : store->itemsEarlierThan(qint64(cutOff)))
        clean(item.key);
}
