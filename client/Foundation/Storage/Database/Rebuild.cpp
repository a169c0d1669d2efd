#include "Rebuild.h"

#include "Base/Utils/CopyFile.h"
#include "CipherDatabase.h"

#include <QFile>
#include <QtEndian>

#include <sqlite3.h>

#include <bit>
#include <filesystem>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

constexpr int anyVersion = std::numeric_limits<int>::max();

// Complete, and about to take the damaged file's place.
QString rebuiltPath(const QString& path) {
    return path + ".rebuilt"_L1;
}

QString keptPath(const QString& path) {
    return path + ".bad"_L1;
}

void removeDatabase(const QString& path) {
    for (const char* companion : {"", "-wal", "-shm", "-journal"})
        QFile::remove(path + companion);
}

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

// The next row that can be found behind a damaged page, or none before the table's end.
std::optional<qint64> readableRowBehind(qint64 last, CipherDatabase& from, const QString& table) {
    const auto select = u"SELECT rowid FROM %1 NOT INDEXED WHERE rowid > ? ORDER BY rowid LIMIT 1"_s;
    last = std::max<qint64>(last, 0);
    for (qint64 distance = 1; distance < std::numeric_limits<qint64>::max() / 2 - last; distance *= 2) {
        CipherStatement row;
        if (from.prepare(select.arg(table), row) || row.bind({last + distance}))
            return {};
        const int step = row.step();
        if (step == SQLITE_ROW)
            return sqlite3_column_int64(row.get(), 0);
        if (step == SQLITE_DONE)
            return {};
    }
    return {};
}

// A damaged page ends a walk over the rows, so they are read up to it from both sides.
int copyRows(CipherDatabase& from, CipherDatabase& to, const QString& table) {
    constexpr qint64 end = std::numeric_limits<qint64>::max();
    qint64 last = std::numeric_limits<qint64>::min();
    for (qint64 next = end; last < end; next = end) {
        for (const bool forwards : {true, false}) {
            CipherStatement rows;
            const auto select =
                u"SELECT rowid, * FROM %1 NOT INDEXED WHERE rowid > ? AND rowid <= ? ORDER BY rowid %2"_s;
            if (from.prepare(select.arg(table, forwards ? u"ASC"_s : u"DESC"_s), rows) ||
                rows.bind({last, next}))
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
            if (forwards && step == SQLITE_DONE)
                return SQLITE_OK;
            if (forwards)
                next = readableRowBehind(last, from, table).value_or(end);
        }
        last = next;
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

// Much of a plain file's header is the same in all of them, so that a changed byte
// there needn't cost the content.
QByteArray mendedHeader(QByteArray header, qint64 fileSize) {
    const auto put = [&](int offset, const QByteArray& bytes) {
        header.replace(offset, bytes.size(), bytes);
    };
    put(0, QByteArray("SQLite format 3", 16));
    const auto pageSize = qFromBigEndian<quint16>(header.constData() + 16);
    if (pageSize != 1 && (pageSize < 512 || !std::has_single_bit(pageSize))) // 1 is 65536
        put(16, QByteArray("\x10\0", 2));                                    // as the engine chooses it
    for (const int version : {18, 19})                                       // to write and to read
        if (header[version] != 1 && header[version] != 2)
            header[version] = 2;
    put(20, QByteArray("\0\x40\x20\x20", 4));
    if (const auto schemaFormat = uchar(header[47]); schemaFormat > 4)
        header[47] = 4;
    put(56, QByteArray("\0\0\0\1", 4)); // UTF-8
    const qint64 storedSize = qFromBigEndian<quint16>(header.constData() + 16);
    const qint64 pages = qFromBigEndian<quint32>(header.constData() + 28);
    if (pages * (storedSize == 1 ? 65536 : storedSize) < fileSize)
        put(28, QByteArray(4, '\0')); // the engine then counts the pages itself
    return header;
}

// Answers where the file stands with a sound header: in its own place or as a copy.
std::optional<QString> withSoundHeader(const QString& path) {
    constexpr int headerSize = 100;
    QFile file(path);
    const QByteArray header = file.open(QIODevice::ReadOnly) ? file.read(headerSize) : QByteArray();
    if (header.size() < headerSize)
        return path;
    const QByteArray sound = mendedHeader(header, file.size());
    if (sound == header)
        return path;
    QString copy = path + ".mended"_L1;
    removeDatabase(copy);
    for (const char* companion : {"", "-wal"})
        if (QFile::exists(path + companion) &&
            copyFile((path + companion).toStdString(), (copy + companion).toStdString()))
            return {};
    QFile mended(copy);
    if (!mended.open(QIODevice::ReadWrite) || mended.write(sound) != headerSize || !mended.flush())
        return {};
    return copy;
}

int copyReadable(const QString& path, const QString& newPath, int version, const QByteArray& key) {
    std::optional<LQError> error;
    const auto to = CipherDatabase::open(newPath, anyVersion, key, error);
    if (!to)
        return int(error->code);
    const auto from = CipherDatabase::open(path, anyVersion, key, error, CipherDatabase::Remains);
    if (!from) // another process may have it, or it is beyond reading
        return isDamage(int(error->code)) ? SQLITE_OK : int(error->code);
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
    removeDatabase(newPath);
    const auto readable = key.isEmpty() ? withSoundHeader(path) : path;
    const int code = readable ? copyReadable(*readable, newPath, version, key) : SQLITE_FULL;
    removeDatabase(path + ".mended"_L1);
    if (code != SQLITE_OK) {
        removeDatabase(newPath);
        return code;
    }
    const QString kept = keptPath(path);
    removeDatabase(kept);
    std::error_code error;
    std::filesystem::create_hard_link(path.toStdString(), kept.toStdString(), error);
    if (error && copyFile(path.toStdString(), kept.toStdString()))
        QFile::remove(kept);
    std::filesystem::rename(newPath.toStdString(), rebuiltPath(path).toStdString(), error);
    return error ? SQLITE_CANTOPEN : finishRebuild(path);
}

int finishRebuild(const QString& path) {
    const QString rebuilt = rebuiltPath(path);
    if (!QFile::exists(rebuilt))
        return SQLITE_OK;
    if (!QFile::exists(path)) { // somebody has deleted the database meanwhile
        QFile::remove(rebuilt);
        return SQLITE_OK;
    }
    // There is a file at every moment, and none of the old log when the new one comes.
    std::error_code error;
    for (const char* companion : {"-wal", "-journal"})
        if (QFile::exists(path + companion))
            std::filesystem::rename((path + companion).toStdString(),
                                    (keptPath(path) + companion).toStdString(), error);
    QFile::remove(path + "-shm");
    if (!error)
        std::filesystem::rename(rebuilt.toStdString(), path.toStdString(), error);
    return error ? SQLITE_CANTOPEN : SQLITE_OK;
}

bool isDamage(int code) {
    return code == SQLITE_CORRUPT || code == SQLITE_NOTADB;
}
