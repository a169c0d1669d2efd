#pragma once

#include "platform/SerialQueue.h"

#include <QHash>
#include <QVariantMap>

#include <list>
#include <mutex>

// Values by key, the least recently used leaving first when there are more than
// countLimit() or their costs sum to more than bytesLimit(). From any thread.
class UVFSMemoryCache {
public:
    // An entry that is read stays longer. Invalid when there is none.
    QVariant objectForKey(const QString& key);
    bool containsObjectForKey(const QString& key) const;
    // An invalid value removes the key; an empty key does nothing.
    void setObject(const QVariant& object, const QString& key, quint64 cost = 0);
    void removeObjectForKey(const QString& key);
    void removeAllObjects();

    quint64 totalCount() const;
    quint64 totalBytes() const;
    void trimToCount(quint64 count);
    void trimToBytes(quint64 bytes);
    // Lower limits apply from the next setObject() on.
    void setCountLimit(quint64 limit);
    void setBytesLimit(quint64 limit);

    // Hears of all that leaves the cache, except for a new value's predecessor; one
    // call after the other, in the background.
    using TrimBlock = std::function<void(const QVariantMap& objectsByKey)>;
    void registerTrimBlock(TrimBlock block);
    void unregisterTrimBlock() { registerTrimBlock({}); }

private:
    struct Entry {
        QString key;
        QVariant object;
        quint64 cost;
    };
    // With the lock held:
    void remove(QHash<QString, std::list<Entry>::iterator>::iterator entry);
    void trim(quint64 count, quint64 bytes);
    void announce(QVariantMap removed);

    mutable std::mutex mutex_;
    std::list<Entry> entries_; // most recently used first
    QHash<QString, std::list<Entry>::iterator> byKey_;
    quint64 cost_ = 0;
    quint64 countLimit_ = 100;
    quint64 bytesLimit_ = 1 << 20;
    TrimBlock trimBlock_;
    platform::SerialQueue trimQueue_{QStringLiteral("com.tessaly.uvfs.memory")};
};
