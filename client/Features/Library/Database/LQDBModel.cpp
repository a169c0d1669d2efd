/*
 * Keeps a row as a map from column to value and builds insert, replace and delete statements from
 * it. The table's description decides which columns are accepted. Names go into the statement's
 * text, while the row's values are bound in the order of the map's keys.
 */
#include "LQDBModel.h"

#include "LQDBManager.h"

using namespace Qt::StringLiterals;

namespace {
const QString autoId = u"auto_id"_s;
}

// An underscore is dropped and raises the next character: volume_balance_f becomes volumeBalanceF.
QString LQDBModel::convertToCamelCaseFromSnakeCase(const QString& name) {
    QString result;
    bool upper = false;
    for (const QChar character : name) {
        if (character != u'_')
            result += upper ? character.toUpper() : character;
        upper = character == u'_';
    }
    return result;
}

// Zeros go in first so that given values replace them. The table is kept by pointer and must
// outlive the row.
LQDBModel::LQDBModel(const LQDBTable& table, const QVariantMap& values) : table_(&table) {
    for (const QString& column : table.numbers)
        values_.insert(column, 0);
    updateWithDictionary(values);
}

void LQDBModel::updateWithDictionary(const QVariantMap& values) {
    if (values.isEmpty())
        return;
    for (const QString& column : table_->columns) {
        // The column's own name wins if the map has both forms.
        auto value = values.constFind(column);
        if (value == values.constEnd())
            value = values.constFind(convertToCamelCaseFromSnakeCase(column));
        if (value == values.constEnd())
            continue;
        // A null clears the column: back to 0 for a number, otherwise out of the map and so out of
        // the next statement.
        if (!value->isNull())
            values_.insert(column, *value);
        else if (table_->numbers.contains(column))
            values_.insert(column, 0);
        else
            values_.remove(column);
    }
}

QVariantMap LQDBModel::dictionary() const {
    QVariantMap result;
    for (auto value = values_.begin(); value != values_.end(); ++value)
        result.insert(convertToCamelCaseFromSnakeCase(value.key()), *value);
    return result;
}

bool LQDBModel::saveToDB(bool replace) {
    if (values_.isEmpty())
        return false;
    // keys() and values() both follow the map's order, so each place meets its own value.
    const QStringList columns = values_.keys(), places(columns.size(), u"?"_s);
    const auto result = musicDatabase().execUpdate(
        u"%1 into %2 (%3) values (%4)"_s.arg(replace ? u"replace"_s : u"insert"_s, table_->name,
                                             columns.join(u','), places.join(u',')),
        values_.values());
    if (!result.error && table_->takesAutoId && value(autoId).toLongLong() < 1)
        values_.insert(autoId, qint64(result.lastInsertRowId));
    return !result.error;
}

bool LQDBModel::deleteFromDBWithKeys(const QStringList& columns) const {
    QVariantMap values;
    for (const QString& column : columns)
        values.insert(column, value(column));
    return deleteRows(*table_, values);
}

bool LQDBModel::deleteRows(const LQDBTable& table, const QString& condition, const QVariantList& arguments) {
    return !musicDatabase()
                .execUpdate(u"delete from %1 where %2"_s.arg(table.name, condition), arguments)
                .error;
}

// For song_id and quality the condition reads "quality = ? and song_id = ?", in key order.
bool LQDBModel::deleteRows(const LQDBTable& table, const QVariantMap& values) {
    // No value to compare with isn't every row.
    return !values.isEmpty() &&
           deleteRows(table, values.keys().join(u" = ? and "_s) + u" = ?"_s, values.values());
}
