#pragma once

#include "UVFSEntity.h"

#include <atomic>
#include <unordered_set>

class UVFSObjectContext;

// One row of an entity's table in memory. Objects that others refer to are saved
// before them and loaded when first asked for. Values may be read and set from any
// thread, also while another saves the object; all else is for one thread at a time.
class UVFSObject {
public:
    using Pointer = std::shared_ptr<UVFSObject>;

    explicit UVFSObject(const UVFSEntity& entity); // new, with the entity's defaults
    // The stored one, or a new one that will be stored under this key.
    static Pointer withId(const UVFSEntity& entity, qint64 id);

    const UVFSEntity& entity;
    qint64 id() const { return key_; } // 0 before the first save, unless set
    void setId(qint64 id) { key_ = id; }
    bool isStored() const { return stored_; }

    QVariant value(const QString& property) const; // "Id" is the key, invalid for 0
    void setValue(const QString& property, const QVariant& value);
    Pointer related(const QString& property);
    void setRelated(const QString& property, Pointer object);

    // False, with a line in the log, when the row could not be written, when
    // another one has the same unique values, and for an object in a context.
    [[nodiscard]] bool save();
    // Afterwards the object is new again. In a context it goes with the next
    // commit, and this answers false.
    [[nodiscard]] bool remove();
    // In one transaction. False when one of them could not be removed.
    [[nodiscard]] static bool removeAll(const std::vector<Pointer>& objects);

private:
    friend class UVFSQuery;
    friend class UVFSObjectContext;
    using Visited = std::unordered_set<const UVFSObject*>;
    bool write(Visited& visited);
    bool removeRow();
    bool isUnique() const;
    QVariant keyValue() const;

    std::atomic<qint64> key_ = 0;
    bool stored_ = false;
    UVFSObjectContext* context_ = nullptr;
    bool markedForDeletion_ = false;
    mutable std::mutex mutex_; // for the two below
    QVariantMap values_;       // for a related object its Id
    QHash<QString, Pointer> objects_;
};

// Objects that are saved and removed together, in one transaction.
class UVFSObjectContext {
public:
    UVFSObjectContext() = default;
    ~UVFSObjectContext();
    UVFSObjectContext(const UVFSObjectContext&) = delete;
    UVFSObjectContext& operator=(const UVFSObjectContext&) = delete;

    // Takes the object's last place; it leaves another context.
    void insertObject(const UVFSObject::Pointer& object);
    void deleteObject(const UVFSObject::Pointer& object); // from the context only
    bool containsObject(const UVFSObject::Pointer& object) const;
    const std::vector<UVFSObject::Pointer>& objects() const { return members_; }

    // Saves the objects in their order, and removes those whose remove() was called.
    // They stay in the context. False when one of them failed; the others are
    // stored all the same.
    [[nodiscard]] bool commit();

private:
    std::vector<UVFSObject::Pointer> members_;
};
