#pragma once

#include "UVFSMemoryCache.h"
#include "UVFSStore.h"

// Any value that can be archived, by key: a memory front of the hundred keys used
// last over one of the module's stores. Writes go through at once. Failures are
// logged; a value that can't be read is an invalid one. From any thread.
class UVFSObjectCache {
public:
    // `title` begins the log's messages.
    UVFSObjectCache(QString title, std::unique_ptr<UVFSStore> store);
    ~UVFSObjectCache() { saveReadTimes(); }

    bool containsObjectForKey(const UVFSKey& key);
    QVariant objectForKey(const UVFSKey& key, bool skipMemory = false);
    // `options` are those of UVFSOption. An invalid object removes the key.
    void setObject(const QVariant& object, const UVFSKey& key, quint64 options);
    void removeObjectForKey(const UVFSKey& key);
    void removeAllObjects();
    // After the files went away beneath the cache.
    void forgetMemory();

    QStringList allKeys() { return store->allKeys(); }
    QStringList extendKeysForKey(const QString& key) { return store->extendKeysForKey(key); }
    void saveReadTimes() { store->saveReadTimes(); }
    quint64 totalCount() { return store->totalCount(); }
    quint64 totalByte() { return store->totalByte(); }

    // The entries used longest ago go first. They may stay in memory.
    void trimToCount(quint64 count);
    void trimToBytes(quint64 bytes);
    void trimToTime(double ageInSeconds);

private:
    bool clean(const UVFSKey& key);
    void trim(quint64 total, quint64 limit, bool byBytes);
    void log(const QString& message) const;

    const QString title;
    const std::unique_ptr<UVFSStore> store;
    UVFSMemoryCache memory;
    // Held from the memory front's change to the store's, and while a value is on
    // its way from the store to the front: both always hold the same.
    std::mutex mutex;
};
