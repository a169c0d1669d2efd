#pragma once

#include "Storage/Database/UlvoDB.h"
#include "Storage/Module/UVFSCacheUtility.h"

#include <mutex>

class UVFSEntity;

struct UVFSProperty {
    enum Type {
        Integer, // 0 unless set
        Number,
        Text,
        Date,     // a QDateTime, stored as seconds since 1970
        Archived, // anything that can be archived
        Entity,   // another object, stored as its Id
    };
    QString name;
    Type type = Text;
    QVariant defaultValue = {};         // of new objects, and of old rows when the column is new
    const UVFSEntity* target = nullptr; // for Entity
};

struct UVFSIndex {
    enum Order { Ascending, Descending, CaseInsensitive };
    QString property;
    Order order = Ascending;
};

// A kind of object and the table of its name in a module's plain database, with a
// column "Id" and one for each property:
//
//     const UVFSEntity album(u"Album"_s, {{u"title"_s}});
//     const UVFSEntity song(u"Song"_s, {{u"title"_s}, {u"album"_s, UVFSProperty::Entity, {}, &album}});
//
// Lives as long as the program. From any thread.
class UVFSEntity {
public:
    struct Options {
        QString module = UVFSCacheUtility::defaultModule;
        QStringList uniqueProperties = {}; // no two objects share all of these values
        QList<UVFSIndex> indexes = {};
    };
    UVFSEntity(QString name, QList<UVFSProperty> properties);
    UVFSEntity(QString name, QList<UVFSProperty> properties, Options options);

    const QString name;
    const QList<UVFSProperty> properties;
    const Options options;

    const UVFSProperty* property(const QString& name) const; // null when there is none
    // With the table as the properties need it: columns are added, never removed.
    UlvoDB database() const;
    [[nodiscard]] bool clearRecords() const; // removes every stored object

private:
    bool isPrepared(const UlvoDB& db) const;
    bool prepareTable(UlvoDB& db) const;

    mutable std::mutex mutex;
    mutable UlvoDB prepared;
};
