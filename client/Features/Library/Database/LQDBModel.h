#pragma once

#include "Storage/Database/UlvoDB.h"

#include <QVariantMap>

struct LQDBTable {
    QString name;
    QStringList columns;
    bool takesAutoId = false; // the database numbers its rows in auto_id
    QStringList numbers = {}; // columns that are 0 rather than empty
};

// A row of the music database as it was read or is to be written: the columns that
// have a value. Statements run at once on the calling thread, within its
// transaction if it has one.
class LQDBModel {
public:
    // Sets the columns that the map names, as song_id or songId; ignores the rest.
    void updateWithDictionary(const QVariantMap& values);
    QVariant value(const QString& column) const { return values_.value(column); }
    const QVariantMap& sqlDictionary() const { return values_; }
    QVariantMap dictionary() const; // by their names in songId's form

    // Inserts the row; with `replace` in place of one with the same key. A row that
    // the database numbers then knows its auto_id. False when nothing was stored.
    [[nodiscard]] bool saveToDB(bool replace = true);
    // The rows that equal this one in these columns.
    [[nodiscard]] bool deleteFromDBWithKeys(const QStringList& columns) const;

    static QString convertToCamelCaseFromSnakeCase(const QString& name);

protected:
    LQDBModel(const LQDBTable& table, const QVariantMap& values);
    static bool deleteRows(const LQDBTable& table, const QString& condition, const QVariantList& arguments);
    static bool deleteRows(const LQDBTable& table, const QVariantMap& values);

private:
    const LQDBTable* table_;
    QVariantMap values_;
};

template <const LQDBTable& Table>
class LQDBRecord : public LQDBModel {
public:
    explicit LQDBRecord(const QVariantMap& values = {}) : LQDBModel(Table, values) {}

    static const QString& tableName() { return Table.name; }
    // "?" in the condition stands for one of the arguments, in order.
    [[nodiscard]] static bool deleteFromDBWhereSQL(const QString& condition,
                                                   const QVariantList& arguments = {}) {
        return deleteRows(Table, condition, arguments);
    }
    // The rows with all of these values.
    [[nodiscard]] static bool deleteFromDBWhere(const QVariantMap& values) {
        return deleteRows(Table, values);
    }
};
