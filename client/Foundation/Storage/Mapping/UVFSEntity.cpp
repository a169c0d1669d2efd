#include "UVFSEntity.h"

#include "Storage/Module/UVFSDatabaseManager.h"
#include "UVFSValue.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

QLatin1StringView columnType(UVFSProperty::Type type) {
    switch (type) {
    case UVFSProperty::Integer:
    case UVFSProperty::Boolean:
    case UVFSProperty::Entity:
        return "INTEGER"_L1;
    case UVFSProperty::Number:
        return "NUMBER"_L1;
    case UVFSProperty::Text:
        return "TEXT"_L1;
    case UVFSProperty::Date:
        return "DATETIME"_L1;
    case UVFSProperty::Data:
    case UVFSProperty::Image:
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

QList<UVFSProperty> withInherited(QList<UVFSProperty> properties, const UVFSEntity* parent) {
    if (parent)
        for (const UVFSProperty& inherited : parent->properties)
            if (std::ranges::find(properties, inherited.name, &UVFSProperty::name) == properties.end())
                properties << inherited;
    return properties;
}

UVFSEntity::Options withInherited(UVFSEntity::Options options) {
    const UVFSEntity::Options inherited =
        options.parent ? options.parent->options
                       : UVFSEntity::Options{.module = UVFSCacheUtility::defaultModule};
    if (options.module.isEmpty())
        options.module = inherited.module;
    if (options.uniqueProperties.isEmpty())
        options.uniqueProperties = inherited.uniqueProperties;
    if (options.indexes.isEmpty())
        options.indexes = inherited.indexes;
    return options;
}

} // namespace

UVFSEntity::UVFSEntity(QString name, QList<UVFSProperty> properties)
    : UVFSEntity(std::move(name), std::move(properties), Options()) {}

UVFSEntity::UVFSEntity(QString name, QList<UVFSProperty> properties, Options options)
    : name(std::move(name)), properties(withInherited(std::move(properties), options.parent)),
      options(withInherited(std::move(options))) {}

const UVFSProperty* UVFSEntity::property(const QString& wanted) const {
    const auto found = std::ranges::find(properties, wanted, &UVFSProperty::name);
    return found == properties.end() ? nullptr : &*found;
}

UlvoDB UVFSEntity::database() const {
    UlvoDB db = UVFSDatabaseManager::sharedManager().databaseForModule(options.module);
    if (!db.isOpen() || isPrepared(db))
        return db;
    // Whole or not at all: a new column whose default didn't reach the old rows would stay so.
    bool complete = false;
    const auto result = db.inTransaction([&](UlvoDB& open, bool& rollback) {
        complete = prepareTable(open);
        rollback = !complete;
    });
    if (result.error && result.error->code == DatabaseTransactionInProgress)
        prepareTable(db); // goes with the caller's transaction if that is rolled back
    const std::lock_guard lock(mutex_);
    if (complete && !result.error)
        prepared_ = db;
    return db;
}

bool UVFSEntity::clearRecords() const {
    return !database().execUpdate("DELETE FROM "_L1 + name).error;
}

bool UVFSEntity::isPrepared(const UlvoDB& db) const {
    const std::lock_guard lock(mutex_);
    return db == prepared_;
}

bool UVFSEntity::prepareTable(UlvoDB& db) const {
    if (db.execUpdate(u"CREATE TABLE IF NOT EXISTS %1 (Id INTEGER PRIMARY KEY AUTOINCREMENT)"_s.arg(name))
            .error)
        return false;
    QStringList columns;
    for (auto rows = db.execQuery(u"PRAGMA table_info(%1)"_s.arg(name)).resultSet; rows.next();)
        columns << rows.stringForColumn(u"name");
    for (const UVFSProperty& property : properties) {
        if (columns.contains(property.name))
            continue;
        const auto add =
            u"ALTER TABLE %1 ADD COLUMN %2 %3"_s.arg(name, property.name, columnType(property.type));
        const auto fill = u"UPDATE %1 SET %2 = ?"_s.arg(name, property.name);
        if (db.execUpdate(add).error ||
            (property.defaultValue.isValid() &&
             db.execUpdate(fill, {UVFSValue::toColumn(property, property.defaultValue)}).error))
            return false;
    }
    for (const UVFSIndex& index : options.indexes) {
        const auto result = db.execUpdate(u"CREATE INDEX IF NOT EXISTS idx_%1_%2 ON %1 (%2 %3)"_s.arg(
            name, index.property, orderText(index.order)));
        if (result.error) // costs time only
            qWarning().noquote() << "UlvoVfsORM - 索引创建错误 ：" << result.error->message;
    }
    return true;
}
