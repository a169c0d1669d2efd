#pragma once

#include "UVFSEntity.h"

#include <unordered_set>

// One row of an entity's table in memory. Objects that others refer to are saved
// before them and loaded when first asked for. For one thread at a time.
class UVFSObject {
public:
    using Pointer = std::shared_ptr<UVFSObject>;

    explicit UVFSObject(const UVFSEntity& entity);              // new, with the entity's defaults
    static Pointer withId(const UVFSEntity& entity, qint64 id); // null when there is none

    const UVFSEntity& entity;
    qint64 id() const { return key; } // 0 before the first save, unless set
    void setId(qint64 id) { key = id; }
    bool isStored() const { return stored; }

    QVariant value(const QString& property) const;
    void setValue(const QString& property, const QVariant& value);
    Pointer related(const QString& property);
    void setRelated(const QString& property, Pointer object);

    // False, with a line in the log, when the row could not be written or when
    // another one has the same unique values.
    [[nodiscard]] bool save();
    [[nodiscard]] bool remove(); // afterwards the object is new again

private:
    friend class UVFSQuery;
    friend class UVFSObjectContext;
    using Visited = std::unordered_set<const UVFSObject*>;
    bool write(Visited& visited);
    bool isUnique() const;

    qint64 key = 0;
    bool stored = false;
    QVariantMap values; // for a related object its Id
    QHash<QString, Pointer> objects;
};

// Objects that are saved and removed together, in one transaction.
class UVFSObjectContext {
public:
    void insertObject(const UVFSObject::Pointer& object); // to be saved
    void deleteObject(const UVFSObject::Pointer& object); // to be removed
    // False when one of them failed; the others are stored all the same.
    [[nodiscard]] bool commit();

private:
    struct Change {
        UVFSObject::Pointer object;
        bool isRemoval;
    };
    void add(const UVFSObject::Pointer& object, bool isRemoval);
    std::vector<Change> changes;
};
