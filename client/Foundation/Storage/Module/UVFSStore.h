#pragma once

#include "Storage/Database/UlvoDB.h"

#include <mutex>
#include <vector>

// What a write carries along. The whole word is stored with the entry.
enum UVFSOption : quint64 {
    UVFSEncrypted = 1,
    UVFSSkipMemory = 2,   // the memory front keeps what it had
    UVFSDigest = 4,       // files only: changed bytes are noticed
    UVFSNeverCleaned = 8, // trims leave it alone
};

// Level-file entries have both parts, all others only the first.
struct UVFSKey {
    QString key;
    QString extendKey = {};

    UVFSKey(const QString& key) : key(key) {}
    // A null part would be equal to nothing in the index.
    UVFSKey(const QString& key, const QString& extendKey)
        : key(key), extendKey(extendKey.isNull() ? QStringLiteral("") : extendKey) {}
};

// The entries of one kind in one module: bytes by key, with an index in the
// module's plain database. Writes to one entry must not overlap; the object cache
// in front sees to that. Reading creates nothing on disk.
class UVFSStore {
public:
    struct Item {
        UVFSKey key;
        qint64 size;
    };

    virtual ~UVFSStore() = default;
    const QString& moduleName() const { return module_; }

    virtual std::optional<QByteArray> dataForKey(const UVFSKey& key, std::optional<LQError>& error) = 0;
    virtual std::optional<LQError> setData(const QByteArray& data, const UVFSKey& key, quint64 options) = 0;
    virtual bool containsDataForKey(const UVFSKey& key);
    // False when something of it is left on disk.
    virtual bool removeDataForKey(const UVFSKey& key) = 0;
    virtual bool removeAllData() = 0;
    // Runs writes that belong together: all of them are stored or, where the store can't
    // see to that, as many as succeed. They answer whether all did.
    virtual bool together(quint64 /*options*/, const std::function<bool()>& writes) { return writes(); }
    // Removes the entry unless it is marked as never cleaned; true when it did.
    bool cleanDataForKey(const UVFSKey& key);

    QStringList allKeys();
    QStringList extendKeysForKey(const QString& key);
    quint64 totalCount();
    quint64 totalByte();
    // Stores when entries were last read. Only trims need to know, and a write for
    // each read would hold up the reads behind it, so it waits until it is asked for.
    void saveReadTimes();
    // In order of the last write or read, oldest first.
    std::vector<Item> oldestItems(int limit);
    std::vector<Item> itemsEarlierThan(qint64 milliseconds);

protected:
    virtual bool hasFolder() const { return true; } // without it a store has nothing, whatever the index says

    // `keyColumns` is "key" or "key, extend_key".
    UVFSStore(QString module, QLatin1StringView table, QLatin1StringView keyColumns);

    // "%1" in the statement is the table, "%2" the condition that selects the
    // entry, for which `key` gives the last arguments. What asks for one entry or
    // changes any also mends a damaged database.
    UlvoDBExecResult query(QLatin1StringView sql, const std::optional<UVFSKey>& key = {});
    std::optional<LQError> update(UlvoDB db, QLatin1StringView sql, const QVariantList& arguments,
                                  const UVFSKey& key);
    static std::optional<LQError> update(UlvoDB db, const QString& sql, const QVariantList& arguments = {});
    std::optional<QVariantList> row(UlvoDB db, QLatin1StringView sql, const UVFSKey& key,
                                    std::optional<LQError>& error);
    QVariantList keyValues(const UVFSKey& key) const;
    void touch(const UVFSKey& key); // it was read now
    UlvoDB existingDatabase() const;
    bool isRemoved(const std::optional<LQError>& error) const; // also where there is no database

    static LQError error(int code, const QString& message);

    const QString module_;
    const QLatin1StringView table_;
    const QLatin1StringView keyColumns_;

private:
    std::mutex mutex_;
    QHash<QStringList, qint64> readTimes_; // by key and extend key

    QString statement(QLatin1StringView sql) const;
    std::vector<Item> items(const QString& order, const QVariantList& arguments);
};
