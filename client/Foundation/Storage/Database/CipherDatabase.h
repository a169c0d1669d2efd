#pragma once

#include "DatabaseError.h"

#include <QHash>
#include <QVariantMap>

#include <functional>
#include <memory>
#include <optional>

struct sqlite3;
struct sqlite3_stmt;
class CipherDatabase;

// A prepared statement on loan from its connection, which keeps it for the next
// call with the same text. It must not outlive the connection.
class CipherStatement {
public:
    CipherStatement() = default;
    CipherStatement(CipherDatabase* owner, QString sql, sqlite3_stmt* handle);
    CipherStatement(CipherStatement&& other) noexcept;
    CipherStatement& operator=(CipherStatement&& other) noexcept;
    ~CipherStatement() { close(); }

    // -2 unless there is one value for every "?".
    [[nodiscard]] int bind(const QVariantList& values);
    // The same by name, for ":id" from "id"; -2 also for none, 25 for a name that is missing.
    [[nodiscard]] int bind(const QVariantMap& values);
    [[nodiscard]] int step(); // 100: a row is ready; 101: the end
    void close();
    sqlite3_stmt* get() const { return handle_; }

private:
    CipherDatabase* owner_ = nullptr;
    QString sql_;
    sqlite3_stmt* handle_ = nullptr;
};

// One connection to a database file, with or without a key, or to a database in
// memory (":memory:"). For one thread at a time. Integers returned are result
// codes: the engine's, or those of DatabaseErrorCode.
class CipherDatabase {
public:
    // Opens the file, creating it when it is missing but not its folder. A file
    // with a higher schema version than `version` is refused. On failure the
    // result is null and `error` says why: with code 11 or 26 for damage. Of a damaged
    // file, `Remains` opens what there is; only for reading.
    enum Content { Sound, Remains };
    static std::unique_ptr<CipherDatabase> open(const QString& path, int version, const QByteArray& key,
                                                std::optional<LQError>& error, Content content = Sound);
    ~CipherDatabase();
    CipherDatabase(const CipherDatabase&) = delete;
    CipherDatabase& operator=(const CipherDatabase&) = delete;

    // Compiles the text's first statement.
    [[nodiscard]] int prepare(const QString& sql, CipherStatement& statement);
    // Runs one statement that returns no rows.
    [[nodiscard]] int update(const QString& sql, const QVariantList& values);
    // Runs every statement of the text, or none when one fails. The text has to end
    // with its last statement; not even a blank may follow.
    [[nodiscard]] int updateBatch(const QString& sql);

    QString pragma(const QString& question); // the first value of its answer, null after a failure

    [[nodiscard]] int begin();
    [[nodiscard]] int commit(); // rolls back what could not be committed
    void rollback();
    // False for a database in memory, and for a file that had to be opened for this
    // connection alone.
    bool isShared() const { return access_ == Shared; }
    // False also after an error that made the engine roll back by itself.
    bool inTransaction() const;

    // 26 when the database already has another key.
    [[nodiscard]] int setKey(const QByteArray& key);
    // See changePassword(); an empty text removes the key.
    [[nodiscard]] int reKey(const QByteArray& key);

    qint64 changeCount() const { return changes_; } // of the last update or batch
    quint64 lastInsertRowId() const;
    LQError error(int code) const; // with the engine's account of its last failure

private:
    friend class CipherStatement;
    // Shared with other connections, for this one alone, or from a disk that nobody writes to.
    enum Access { Shared, Alone, ReadOnly };
    CipherDatabase(const QString& path, Access access);
    int setUp(int version, const QByteArray& key, Content content);
    int checkVersion(int version);
    int useLog();
    int run(const char* sql);

    sqlite3* handle_ = nullptr;
    const bool isInMemory_;
    const Access access_;
    QHash<QString, sqlite3_stmt*> idleStatements_;
    qint64 changes_ = 0;
};
