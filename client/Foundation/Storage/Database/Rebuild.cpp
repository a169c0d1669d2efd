#include "Rebuild.h"

#include "CipherDatabase.h"

#include <QFile>

#include <sqlite3.h>

#include <filesystem>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr int anyVersion = std::numeric_limits<int>::max();

bool isFatal(int code) { // for the new file; a damaged row may break its rules
    return code == SQLITE_FULL || code == SQLITE_IOERR || code == SQLITE_CORRUPT;
}

int copyRow(sqlite3_stmt* row, CipherDatabase& to, const QString& insert) {
    CipherStatement statement;
    if (const int code = to.prepare(insert, statement))
        return code;
    for (int column = 1; column < sqlite3_column_count(row); ++column) // behind the rowid
        if (const int code = sqlite3_bind_value(statement.get(), column, sqlite3_column_value(row, column)))
            return code;
    return statement.step();
}

// A damaged page ends a walk over the rows, so they are read from both ends.
int copyRows(CipherDatabase& from, CipherDatabase& to, const QString& table) {
    qint64 last = std::numeric_limits<qint64>::min();
    for (const bool forwards : {true, false}) {
        CipherStatement rows;
        const auto select = u"SELECT rowid, * FROM %1 NOT INDEXED WHERE rowid > ? ORDER BY rowid %2"_s;
        if (from.prepare(select.arg(table, forwards ? u"ASC"_s : u"DESC"_s), rows) || rows.bind({last}))
            return SQLITE_OK;
        const QString places = u"?, "_s.repeated(sqlite3_column_count(rows.get()) - 2) + u'?';
        const QString insert = u"INSERT OR IGNORE INTO %1 VALUES(%2)"_s.arg(table, places);
        int step = rows.step();
        for (; step == SQLITE_ROW; step = rows.step()) {
            if (forwards)
                last = sqlite3_column_int64(rows.get(), 0);
            if (const int code = copyRow(rows.get(), to, insert); isFatal(code))
                return code;
        }
        if (step == SQLITE_DONE)
            return SQLITE_OK;
    }
    return SQLITE_OK;
}

int copyContent(CipherDatabase& from, CipherDatabase& to, int version) {
    CipherStatement entries;
    const auto schema = u"SELECT type = 'table', name, sql FROM sqlite_master "
                        "WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%' ORDER BY 1 DESC"_s;
    if (from.prepare(schema, entries))
        return SQLITE_OK;
    bool hasTables = false;
    while (entries.step() == SQLITE_ROW) {
        const auto text = [&](int column) {
            return QString::fromUtf8(
                reinterpret_cast<const char*>(sqlite3_column_text(entries.get(), column)));
        };
        if (const int code = to.update(text(2), {})) {
            if (isFatal(code))
                return code;
            continue;
        }
        if (!sqlite3_column_int(entries.get(), 0))
            continue;
        hasTables = true;
        const QString table = u'"' + text(1).replace(u'"', u"\"\""_s) + u'"';
        if (const int code = copyRows(from, to, table))
            return code;
    }
    // Without its tables the file is a new one to whoever opens it.
    return hasTables ? to.update(u"PRAGMA user_version = %1"_s.arg(version), {}) : SQLITE_OK;
}

int copyReadable(const QString& path, const QString& newPath, int version, const QByteArray& key) {
    std::optional<LQError> error;
    const auto to = CipherDatabase::open(newPath, anyVersion, key, error);
    if (!to)
        return int(error->code);
    const auto from = CipherDatabase::open(path, anyVersion, key, error);
    if (!from) // another process may have it, or it is beyond reading
        return isDamage(int(error->code)) || error->code == SQLITE_ERROR ? SQLITE_OK : int(error->code);
    if (const int code = to->begin())
        return code;
    int code = copyContent(*from, *to, version);
    if (code == SQLITE_OK)
        code = to->commit();
    // All of it into the one file that is about to move.
    return code == SQLITE_OK && to->pragma(u"journal_mode=DELETE"_s) != "delete"_L1 ? SQLITE_FULL : code;
}

} // namespace

int rebuildDatabase(const QString& path, int version, const QByteArray& key) {
    const QString newPath = path + ".new"_L1;
    const QString kept = path + ".bad"_L1;
    const auto remove = [](const QString& database) {
        for (const char* companion : {"", "-wal", "-shm", "-journal"})
            QFile::remove(database + companion);
    };
    remove(newPath);
    if (const int code = copyReadable(path, newPath, version, key)) {
        remove(newPath);
        return code;
    }
    remove(kept);
    // There is a file at every moment, and none of the old log when the new one comes.
    std::error_code error;
    std::filesystem::create_hard_link(path.toStdString(), kept.toStdString(), error);
    if (error)
        QFile::copy(path, kept);
    for (const char* companion : {"-wal", "-journal"})
        QFile::rename(path + companion, kept + companion);
    QFile::remove(path + "-shm");
    std::filesystem::rename(newPath.toStdString(), path.toStdString(), error);
    return error ? SQLITE_CANTOPEN : SQLITE_OK;
}

bool isDamage(int code) {
    return code == SQLITE_CORRUPT || code == SQLITE_NOTADB;
}
