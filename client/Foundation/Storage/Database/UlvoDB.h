#pragma once

#include "UlvoDBResultSet.h"

#include <any>

class DBOperationScheduler;
class DBProcessorManager;
class UlvoDBSteps;
class UlvoDBSQLExtProcessor;
class UVFSLoggerProtocol;

// What every call of a database answers, to be looked at: most failures show only here.
struct [[nodiscard]] UlvoDBExecResult {
    // Domain "ulvovfs", with the codes of DatabaseErrorCode or the engine's.
    std::optional<LQError> error = {};
    UlvoDBResultSet resultSet = {}; // of a query that succeeded
    // Of an update that succeeded:
    qint64 changeCount = 0;
    quint64 lastInsertRowId = 0;
    std::any extContext = {}; // of an extension call: what its processor gave along
};

// A database file, with or without a key, or a database in memory (":memory:").
// From any thread. Copies are the same database; it closes with the last of them
// and of its result sets.
//
// Calls start in the order in which they came: queries side by side, updates and
// transactions alone. An update therefore waits until every result set is
// closed; a thread closes its own before its next call.
//
// The statement "PRAGMA rekey = 'text'" gives the database another key, an empty one
// none; "hexrekey" takes the key in hexadecimal.
class UlvoDB {
public:
    // Either an error, or the steps that take the tables from one schema version to
    // another; 0 is a new file.
    using OpenCallback = std::function<void(const std::optional<LQError>& error, UlvoDBSteps& steps,
                                            int oldVersion, int newVersion)>;
    using Callback = std::function<void(UlvoDBExecResult)>;
    using TransactionBlock = std::function<void(UlvoDB& db, bool& rollback)>;
    using StepsBlock = std::function<void(UlvoDBSteps& steps)>;

    UlvoDB() = default; // closed: every call answers error -9
    // Opens the file, creating it when it is missing but not its folder. The
    // callback runs before this returns, when the file has a lower schema version
    // than `version`. What it does is stored together with the new version. If a step
    // fails, the file stays as it was and the open has failed. Then, as after any
    // other failure, the callback hears the error.
    UlvoDB(const QString& path, int version, const OpenCallback& callback = {});
    UlvoDB(const QString& path, int version, const QString& key, const OpenCallback& callback = {},
           const std::weak_ptr<UVFSLoggerProtocol>& logger = {}); // see setDBLogger()
    bool isOpen() const { return scheduler_ != nullptr; }
    bool operator==(const UlvoDB&) const = default; // the same open database

    // "?" in the statement stands for one of the arguments, in order.
    UlvoDBExecResult execQuery(const QString& sql, const QVariantList& arguments = {});
    UlvoDBExecResult execUpdate(const QString& sql, const QVariantList& arguments = {});
    // Several statements, of which all are stored or none; nothing may follow the
    // last one's end.
    UlvoDBExecResult execBatchUpdate(const QString& sql);
    // Runs the block inside a transaction, which is stored unless the block sets
    // `rollback`. Calls that the block makes belong to the transaction; another
    // transaction among them answers error -6. An error here means that nothing
    // was stored.
    UlvoDBExecResult inTransaction(const TransactionBlock& block);
    // The same, ended and taken back by the first step that fails, whose error it answers.
    UlvoDBExecResult inTransaction(const StepsBlock& block);

    // Runs the work, which answers the error that it met. If that tells of damage, all
    // that can still be read goes into a new file, the old one is kept as ".bad" beside
    // it, and the work runs once more. Not within a transaction.
    std::optional<LQError> withRepair(const std::function<std::optional<LQError>(UlvoDB& db)>& work);

    // Statements in a language of the caller's own. The type's processor turns the
    // text into SQL and the result into the answer; without a processor they are
    // SQL, and UlvoDBExecResult. Refused with one of those, error -11, within a
    // transaction. See UlvoDBSQLExt.h.
    std::any execQueryExt(const QString& type, const QString& text) { return execExt(type, text, false); }
    std::any execUpdateExt(const QString& type, const QString& text) { return execExt(type, text, true); }
    // Null removes the type's. -2 for an empty type and for "SQL".
    int setSQLExtProcessor(std::shared_ptr<UlvoDBSQLExtProcessor> processor, const QString& type);

    // How many connections stay open for reads that run side by side; two more come
    // when needed. Answers how many are open now: fewer where they can't be shared.
    quint64 setConnectionCount(quint64 count);
    // How many are open now, without the two, and how many of those.
    quint64 connectionCount() const;
    quint64 extConnectionCount() const;
    quint64 mergedCount() const { return 0; } // updates that share a transaction aren't counted
    // Hears of failures and measures; see DBLogger. Not kept alive.
    void setDBLogger(const std::weak_ptr<UVFSLoggerProtocol>& logger);

    // The same without waiting. Callbacks run one at a time, in the order in
    // which the calls finished, off the calling thread. In a callback, use only
    // these forms: the others would hold up the callbacks behind it, one of which
    // may have the rows that they wait for.
    void execQuery(const QString& sql, const QVariantList& arguments, Callback callback);
    void execUpdate(const QString& sql, const QVariantList& arguments, Callback callback);
    void execBatchUpdate(const QString& sql, Callback callback);
    void inTransaction(const TransactionBlock& block, Callback callback);
    using ExtCallback = std::function<void(std::any)>;
    void execQueryExt(const QString& type, const QString& text, ExtCallback callback) {
        execExt(type, text, false, std::move(callback));
    }
    void execUpdateExt(const QString& type, const QString& text, ExtCallback callback) {
        execExt(type, text, true, std::move(callback));
    }

private:
    std::optional<LQError> upgrade(int version, const OpenCallback& callback);
    std::any execExt(const QString& type, const QString& text, bool isUpdate);
    void execExt(const QString& type, const QString& text, bool isUpdate, ExtCallback callback);
    std::optional<LQError> refuseExt(const QString& type, bool isUpdate);

    std::shared_ptr<DBOperationScheduler> scheduler_;
    std::shared_ptr<DBProcessorManager> processors_;
};

// Statements of one transaction that need each other. After the first that fails
// the others do nothing, so that only the end has to be looked at:
//
//     const auto result = db.inTransaction([&](UlvoDBSteps& steps) {
//         steps.update(u"DELETE FROM song"_s);
//         for (const auto& song : songs)
//             steps.update(u"INSERT INTO song VALUES(?, ?)"_s, {song.id, song.name});
//     });
class UlvoDBSteps {
public:
    explicit UlvoDBSteps(const UlvoDB& db) : db_(db) {}

    bool update(const QString& sql, const QVariantList& arguments = {});
    bool batchUpdate(const QString& sql);
    UlvoDBResultSet query(const QString& sql, const QVariantList& arguments = {});
    void fail(const LQError& error); // for a reason of the caller's own; the first one counts
    const std::optional<LQError>& error() const { return failure_; }

private:
    bool take(const UlvoDBExecResult& result);

    UlvoDB db_;
    std::optional<LQError> failure_;
};
