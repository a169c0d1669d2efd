#pragma once

#include "UVFSMemoryCache.h"
#include "UVFSStore.h"

#include "Storage/Performance/UVFSPerformanceLogger.h"
#include "platform/SerialQueue.h"

#include <atomic>

// Any value that can be archived, by key: a memory front of the hundred keys used
// last over one of the module's stores. Writes go through at once. Failures are
// logged; a value that can't be read is an invalid one. From any thread.
class UVFSObjectCache {
public:
    using Kind = UVFSPerformanceLogger::Cache;
    template <class... Result>
    using Block = std::function<void(Result...)>;

    UVFSObjectCache(Kind kind, std::unique_ptr<UVFSStore> store);
    ~UVFSObjectCache() { saveReadTimes(); }

    bool containsObjectForKey(const UVFSKey& key);
    QVariant objectForKey(const UVFSKey& key, bool skipMemory = false);
    // `options` are those of UVFSOption. An invalid object removes the key. True
    // when it is on disk, or gone from there.
    bool setObject(const QVariant& object, const UVFSKey& key, quint64 options);
    // Several at once, by key, for the price of one: all are stored or none.
    bool setObjects(const QVariantMap& objects, quint64 options);
    bool removeObjectForKey(const UVFSKey& key);
    bool removeAllObjects();
    // After the files went away beneath the cache.
    void forgetMemory();

    QStringList allKeys() { return store_->allKeys(); }
    QStringList extendKeysForKey(const QString& key) { return store_->extendKeysForKey(key); }
    void saveReadTimes() { store_->saveReadTimes(); }
    quint64 totalCount() { return store_->totalCount(); }
    quint64 totalByte() { return store_->totalByte(); }
    // A note of the owner's, for trimToBytes(); the cache itself doesn't look at it.
    quint64 bytesLimit() const { return bytesLimit_; }
    void setBytesLimit(quint64 bytes) { bytesLimit_ = bytes; }

    // The entries used longest ago go first. They may stay in memory, but for those
    // of files that go by count.
    void trimToCount(quint64 count);
    void trimToBytes(quint64 bytes);
    void trimToTime(double ageInSeconds);

    // The same without waiting, one after the other in the background, where the
    // block hears the result. Without a block, only what changes a value is done.
    // If the cache goes in a block, the later ones get empty results.
    void containsObjectForKey(const UVFSKey& key, Block<bool> block);
    void objectForKey(const UVFSKey& key, bool skipMemory, Block<QVariant> block);
    void setObject(const QVariant& object, const UVFSKey& key, quint64 options, Block<> block);
    void removeObjectForKey(const UVFSKey& key, Block<> block);
    void removeAllObjects(Block<> block);
    void totalCount(Block<quint64> block);
    void totalByte(Block<quint64> block);
    void trimToCount(quint64 count, Block<> block);
    void trimToBytes(quint64 bytes, Block<> block);
    void trimToTime(double ageInSeconds, Block<> block);

private:
    bool write(const QVariant& object, const UVFSKey& key, quint64 options); // with the lock held
    bool clean(const UVFSKey& key);
    void trim(quint64 total, quint64 limit, bool byBytes);
    void log(const QString& message) const;
    bool reportRemoval(bool isRemoved) const;
    template <class Operation, class ResultBlock>
    void runLater(Operation operation, ResultBlock block);

    const Kind kind_;
    const std::unique_ptr<UVFSStore> store_;
    UVFSMemoryCache memory_;
    std::atomic<quint64> bytesLimit_ = 0;
    // Held from the memory front's change to the store's, and while a value is on
    // its way from the store to the front: both always hold the same.
    std::mutex mutex_;
    const std::shared_ptr<void> life_ = std::make_shared<char>();
    platform::SerialQueue queue_; // last: its end waits for tasks that use the rest
};
