/*
 * Builds an entity's table in its module's database and brings it up to the entity's description
 * before the database is handed out. database() fetches the module's connection and, under the
 * mutex, runs prepareTable() unless this connection was the last one prepared. Preparation adds
 * missing columns and indexes; it drops and retypes nothing.
 */
#include "UVFSEntity.h"

#include "Module/UVFSDatabaseManager.h"
#include "UVFSValue.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QLatin1StringView columnType(UVFSProperty::Type type) {
    switch (type) {
    case UVFSProperty::Integer:
    case UVFSProperty::Entity:
        return "INTEGER"_L1;
    case UVFSProperty::Number:
        return "NUMBER"_L1;
    case UVFSProperty::Text:
        return "TEXT"_L1;
    case UVFSProperty::Date:
        return "DATETIME"_L1;
    case UVFSProperty::Archived:
        return "BLOB"_L1;
    }
    return {};
}

QLatin1StringView orderText(UVFSIndex::Order order) {
    return order == UVFSIndex::Ascending    ? "asc"_L1
           : order == UVFSIndex::Descending ? "desc"_L1
                                            : "collate nocase"_L1;
}

} // namespace

UVFSEntity::UVFSEntity(QString name, QList<UVFSProperty> properties)
    : UVFSEntity(std::move(name), std::move(properties), Options()) {}

UVFSEntity::UVFSEntity(QString name, QList<UVFSProperty> properties, Options options)
    : name(std::move(name)), properties(std::move(properties)), options(std::move(options)) {}

// The pointer leads into the entity's own list, so it must not outlive the entity.
const UVFSProperty* UVFSEntity::property(const QString& wanted) const {
    const auto found = std::ranges::find(properties, wanted, &UVFSProperty::name);
    return found == properties.end() ? nullptr : &*found;
}

UlvoDB UVFSEntity::database() const {
    UlvoDB db = UVFSDatabaseManager::sharedManager().databaseForModule(options.module);
    const std::lock_guard lock(mutex);
    // A database that isn't open is returned as it is and not remembered, so a later call prepares
    // it once it is open.
    if (db.isOpen() && db != prepared) {
        prepareTable(db);
        prepared = db;
    }
    return db;
}

void UVFSEntity::prepareTable(UlvoDB& db) const {
    // The table starts with its Id alone; the loop below adds the rest, for new and old tables
    // alike.
    db.execUpdate(u"CREATE TABLE IF NOT EXISTS %1 (Id INTEGER PRIMARY KEY AUTOINCREMENT)"_s.arg(name));
    QStringList columns;
    for (auto rows = db.execQuery(u"PRAGMA table_info(%1)"_s.arg(name)).resultSet; rows.next();)
        columns << rows.stringForColumn(u"name");
    for (const UVFSProperty& property : properties) {
        if (columns.contains(property.name))
            continue;
        db.execUpdate(
            u"ALTER TABLE %1 ADD COLUMN %2 %3"_s.arg(name, property.name, columnType(property.type)));
        // Rows from before the new column would hold NULL in it. This runs only when the column is
        // added, so it never overwrites later values.
        if (property.defaultValue.isValid())
            db.execUpdate(u"UPDATE %1 SET %2 = ?"_s.arg(name, property.name),
                          {UVFSValue::toColumn(property, property.defaultValue)});
    }
    // After the columns, which the indexes refer to. An ascending index on title in Song becomes
    // idx_Song_title ON Song (title asc).
    for (const UVFSIndex& index : options.indexes)
        db.execUpdate(u"CREATE INDEX IF NOT EXISTS idx_%1_%2 ON %1 (%2 %3)"_s.arg(name, index.property,
                                                                                  orderText(index.order)));
}
