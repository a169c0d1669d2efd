#pragma once

#include "CipherDatabase.h"

#include <QDateTime>
#include <QVariantMap>

#include <map>

// The rows of a query, read one after the other:
//
//     for (auto rows = db.execQuery(sql).resultSet; rows.next();)
//         names << rows.stringForColumn(u"name");
//
// No write of the same database starts until it is closed. It closes itself
// after the last row and when its last copy goes, so a loop that reads to the
// end needs no close(). From within a transaction it ends with the transaction,
// in a callback with that.
//
// A NULL column reads as 0, a null text or null bytes, an invalid value. So does
// a column that the query lacks, except that its numbers are -1.
class UlvoDBResultSet {
public:
    UlvoDBResultSet() = default;
    UlvoDBResultSet(CipherStatement statement, std::function<void()> onClose);

    bool next();
    // Tells a failure from the end of the rows after next() answered false.
    std::optional<LQError> lastError() const;
    void close();

    int intForColumn(QStringView name) const { return intForColumnIndex(columnIndexForName(name)); }
    qint64 longForColumn(QStringView name) const { return longForColumnIndex(columnIndexForName(name)); }
    double doubleForColumn(QStringView name) const { return doubleForColumnIndex(columnIndexForName(name)); }
    QString stringForColumn(QStringView name) const { return stringForColumnIndex(columnIndexForName(name)); }
    QByteArray dataForColumn(QStringView name) const { return dataForColumnIndex(columnIndexForName(name)); }
    QVariant objectForColumn(QStringView name) const {
        return objectForColumnIndex(columnIndexForName(name));
    }

    bool boolForColumn(QStringView name) const { return boolForColumnIndex(columnIndexForName(name)); }
    QDateTime dateForColumn(QStringView name) const { return dateForColumnIndex(columnIndexForName(name)); }
    int typeForColumn(QStringView name) const { return typeForColumnIndex(columnIndexForName(name)); }

    int intForColumnIndex(int index) const;
    qint64 longForColumnIndex(int index) const;
    double doubleForColumnIndex(int index) const;
    QString stringForColumnIndex(int index) const;
    QByteArray dataForColumnIndex(int index) const;
    QVariant objectForColumnIndex(int index) const; // a 64-bit integer, double, text or bytes

    // The lowest byte decides: 256 reads as false.
    bool boolForColumnIndex(int index) const { return (intForColumnIndex(index) & 0xFF) != 0; }
    QDateTime dateForColumnIndex(int index) const; // a number of seconds since 1970
    int typeForColumnIndex(int index) const;       // 1 integer, 2 double, 3 text, 4 bytes, 5 NULL

    int columnCount() const;
    int columnIndexForName(QStringView name) const; // the last of that name; -1 for none
    QString columnNameForIndex(int index) const;
    QVariantMap resultDictionary() const; // the current row; of two equal names the later column

private:
    friend class DBOperationScheduler;
    struct Rows {
        CipherStatement statement;
        std::function<void()> onClose;
        int failure = 0;
        std::map<QString, int, std::less<>> columns = {}; // by name, filled when first asked

        ~Rows() { close(); }
        void close();
    };
    sqlite3_stmt* column(int index) const; // null when there is no such column
    std::shared_ptr<Rows> rows_;
};
