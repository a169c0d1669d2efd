/*
 * Steps through the rows of a query and turns SQLite's column values into Qt types. Copies of a
 * result set share one Rows, and with it one position, one failure code and one close: what next()
 * or close() does to one copy holds for the others. next() has to answer true before columns are
 * read. After the last row or a failure it closes the statement, while the failure code stays
 * behind for lastError(). The typed readers get the statement through column(), which turns away
 * an index out of range.
 */
#include "UlvoDBResultSet.h"

#include <sqlite3.h>

void UlvoDBResultSet::Rows::close() {
    // The statement ends first, so that onClose finds the read finished. The exchange empties the
    // callback before the call, so closing again, as the destructor does after next() met the end,
    // doesn't report twice.
    statement.close();
    if (const auto closed = std::exchange(onClose, nullptr))
        closed();
}

UlvoDBResultSet::UlvoDBResultSet(CipherStatement statement, std::function<void()> onClose)
    : rows_(new Rows{std::move(statement), std::move(onClose)}) {}

bool UlvoDBResultSet::next() {
    if (!rows_ || !rows_->statement.get())
        return false;
    const int code = rows_->statement.step();
    if (code == SQLITE_ROW)
        return true;
    // Noted before the close, because lastError() is asked only once the statement is gone.
    if (code != SQLITE_DONE)
        rows_->failure = code;
    rows_->close();
    return false;
}

std::optional<LQError> UlvoDBResultSet::lastError() const {
    return rows_ && rows_->failure ? std::optional(databaseError(rows_->failure)) : std::nullopt;
}

void UlvoDBResultSet::close() {
    if (rows_)
        rows_->close();
}

sqlite3_stmt* UlvoDBResultSet::column(int index) const {
    // Without rows columnCount() is 0, so no index passes and rows_ isn't followed when it is
    // null.
    return index >= 0 && index < columnCount() ? rows_->statement.get() : nullptr;
}

int UlvoDBResultSet::intForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    return row ? sqlite3_column_int(row, index) : -1;
}

qint64 UlvoDBResultSet::longForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    return row ? sqlite3_column_int64(row, index) : -1;
}

int UlvoDBResultSet::typeForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    return row ? sqlite3_column_type(row, index) : -1;
}

QDateTime UlvoDBResultSet::dateForColumnIndex(int index) const {
    // 1.5 gives 1500 ms. NULL reads as 0, the start of 1970, and a missing column as -1, one
    // second before it.
    return QDateTime::fromMSecsSinceEpoch(qRound64(doubleForColumnIndex(index) * 1000));
}

double UlvoDBResultSet::doubleForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    return row ? sqlite3_column_double(row, index) : -1;
}

QString UlvoDBResultSet::stringForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    // The text has to be fetched before its length: fetching may convert the value to UTF-8, and
    // the byte count is then that of the converted form.
    const auto text = row ? reinterpret_cast<const char*>(sqlite3_column_text(row, index)) : nullptr;
    return text ? QString::fromUtf8(text, sqlite3_column_bytes(row, index)) : QString();
}

QByteArray UlvoDBResultSet::dataForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    if (!row || sqlite3_column_type(row, index) == SQLITE_NULL)
        return {};
    const auto bytes = static_cast<const char*>(sqlite3_column_blob(row, index)); // null for empty ones
    // An empty blob becomes empty but not null bytes, which keeps it apart from NULL.
    return bytes ? QByteArray(bytes, sqlite3_column_bytes(row, index)) : QByteArray("");
}

QVariant UlvoDBResultSet::objectForColumnIndex(int index) const {
    sqlite3_stmt* row = column(index);
    switch (row ? sqlite3_column_type(row, index) : SQLITE_NULL) {
    case SQLITE_INTEGER:
        return longForColumnIndex(index);
    case SQLITE_FLOAT:
        return doubleForColumnIndex(index);
    case SQLITE_TEXT:
        return stringForColumnIndex(index);
    case SQLITE_BLOB:
        return dataForColumnIndex(index);
    }
    return {};
}

int UlvoDBResultSet::columnCount() const {
    return rows_ ? sqlite3_column_count(rows_->statement.get()) : 0;
}

int UlvoDBResultSet::columnIndexForName(QStringView name) const {
    if (!rows_ || !rows_->statement.get())
        return -1;
    // Later columns overwrite earlier ones: for "id, name, id" the map holds id = 2 and name = 1.
    auto& columns = rows_->columns;
    if (columns.empty())
        for (int i = 0; i < columnCount(); ++i)
            columns.insert_or_assign(columnNameForIndex(i), i);
    const auto column = columns.find(name);
    return column == columns.end() ? -1 : column->second;
}

QString UlvoDBResultSet::columnNameForIndex(int index) const {
    sqlite3_stmt* row = column(index);
    return row ? QString::fromUtf8(sqlite3_column_name(row, index)) : QString();
}

QVariantMap UlvoDBResultSet::resultDictionary() const {
    QVariantMap row;
    for (int i = 0; i < columnCount(); ++i)
        row.insert(columnNameForIndex(i), objectForColumnIndex(i));
    return row;
}
