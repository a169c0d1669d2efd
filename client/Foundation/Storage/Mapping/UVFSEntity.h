#pragma once

#include "Storage/Database/UlvoDB.h"
#include "Storage/Module/UVFSCacheUtility.h"

#include <mutex>

class UVFSEntity;

struct UVFSProperty {
    enum Type {
        Integer, // 0 unless set
        Boolean, // false unless set
        Number,
        Text,
        Date,     // a QDateTime, stored as seconds since 1970
        Data,     // a QByteArray, stored as it is
        Image,    // a QImage, stored as PNG
        Archived, // anything else that can be archived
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
// An entity with a `parent` has the parent's properties too, and its options but for
// those that it sets itself; the objects of each stand in a table of their own.
//
// Lives as long as the program. From any thread.
class UVFSEntity {
public:
    struct Options {
        QString module = {};               // the default module unless set
        QStringList uniqueProperties = {}; // no two objects share all of these values
        QList<UVFSIndex> indexes = {};
        const UVFSEntity* parent = nullptr;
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

    mutable std::mutex mutex_;
    mutable UlvoDB prepared_;
};
