#pragma once

#include <QString>
#include <QVariantMap>

#include <memory>

class UVFSCache;

// Small state that outlives the run, by module and key. Each write is on disk
// when it returns; reads come from memory once a key was used. What can't be
// stored or read is logged. From any thread.
//
//     LQStorage::storageForName(u"settings"_s).setObject(keys, u"player.play"_s);
//
// Values are what platform::archive takes: numbers, texts, bytes, dates, lists,
// maps and registered types.
class LQStorage {
public:
    // A name that can't be one folder, and "unknown", keeps its values in memory only.
    static LQStorage storageForName(const QString& name);
    // Keeps its values encrypted, readable on this machine only.
    static LQStorage securityStorageForName(const QString& name);
    // Deletes the module with all that it holds. False when something is left.
    static bool removeStorageForName(const QString& name);

    QVariant objectForKey(const QString& key) const; // invalid when there is none
    // An invalid object removes the key. True when it is on disk, or gone from there.
    bool setObject(const QVariant& object, const QString& key);
    // Several objects by key, in one write: all are stored or none.
    bool setObjects(const QVariantMap& objects);
    QString name() const;

private:
    LQStorage(const QString& name, bool security);

    quint64 options() const;

    std::shared_ptr<UVFSCache> cache_; // null for an empty name
    bool security_;
};
