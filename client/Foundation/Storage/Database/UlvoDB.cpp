/*
 * Turns each call on a database handle into a DBOperation for its scheduler: execute() waits for
 * the result, enqueue() passes it to a callback. The constructor opens the pool and then brings
 * the stored version up to date through upgrade(); if either fails, the handle is left without a
 * scheduler and its statements answer DatabaseClosed. UlvoDBSteps wraps a handle inside a
 * transaction and stops at the first error. execExt() lets a processor make the SQL and rework the
 * result.
 */
#include "UlvoDB.h"

#include "DBOperationScheduler.h"
#include "KeyPragma.h"
#include "Rebuild.h"
#include "UlvoDBSQLExt.h"

using namespace Qt::StringLiterals;

namespace {

std::shared_ptr<DBOperation> statement(DBOperation::Kind kind, const QString& sql,
                                       const QVariantList& arguments, const QString& type = u"SQL"_s) {
    auto operation = std::make_shared<DBOperation>();
    operation->type = type;
    // A key statement becomes maintenance whatever kind was asked for, so it waits for running
    // reads to end and gives no rows. The SQL stays empty, which also keeps the key out of the
    // warning that the scheduler prints.
    if (const auto pragma = KeyPragma::parse(sql)) {
        operation->kind = DBOperation::Maintenance;
        operation->maintenance = [pragma](DBConnectionPool& pool, auto& readers) {
            return pragma->changesKey ? pool.changeKey(readers, pragma->key) : pool.checkKey(pragma->key);
        };
        return operation;
    }
    operation->kind = kind;
    operation->sql = sql;
    operation->arguments = arguments;
    return operation;
}

std::shared_ptr<DBOperation> transaction(const UlvoDB& db, const UlvoDB::TransactionBlock& block) {
    auto operation = std::make_shared<DBOperation>();
    operation->kind = DBOperation::Transaction;
    // The block gets its own copy of the handle, since an enqueued transaction may start after the
    // caller's handle is gone.
    operation->transactionBlock = [db = UlvoDB(db), block](bool& rollback) mutable { block(db, rollback); };
    return operation;
}

UlvoDBExecResult execute(DBOperationScheduler* scheduler, std::shared_ptr<DBOperation> operation) {
    return scheduler ? scheduler->execute(std::move(operation))
                     : UlvoDBExecResult{.error = databaseError(DatabaseClosed)};
}

void enqueue(DBOperationScheduler* scheduler, std::shared_ptr<DBOperation> operation,
             UlvoDB::Callback callback) {
    if (scheduler) {
        operation->callback = std::move(callback);
        scheduler->enqueue(std::move(operation));
    } else if (callback) {
        // On a closed database too, the callback comes from a worker and not from within this
        // call.
        platform::runInBackground([callback] { callback({.error = databaseError(DatabaseClosed)}); });
    }
}

} // namespace

UlvoDB::UlvoDB(const QString& path, int version, const OpenCallback& callback)
    : UlvoDB(path, version, QString(), callback) {}

UlvoDB::UlvoDB(const QString& path, int version, const QString& key, const OpenCallback& callback,
               const std::weak_ptr<UVFSLoggerProtocol>& logger) {
    std::optional<LQError> error;
    if (auto pool = DBConnectionPool::open(path, version, key.toUtf8(), error)) {
        scheduler_ = std::make_shared<DBOperationScheduler>(std::move(pool));
        processors_ = std::make_shared<DBProcessorManager>();
        setDBLogger(logger);
        error = upgrade(version, callback);
    }
    DBLogger::reportOpening(logger, error);
    if (!error)
        return;
    *this = {};
    // The callback learns of a failure through a handle that is already closed, so its steps can
    // store nothing. If upgrade() has called it before, this is its second call.
    UlvoDBSteps none(*this);
    if (callback)
        callback(error, none, 0, 0);
}

std::optional<LQError> UlvoDB::upgrade(int version, const OpenCallback& callback) {
    const auto number = [](UlvoDBResultSet rows) { return rows.next() ? rows.intForColumnIndex(0) : 0; };
    const auto storedVersion = u"PRAGMA user_version"_s;
    // The rows are gone by the end of this condition; if they were still open, the scheduler would
    // refuse the transaction below as a call that could wait for ever.
    if (number(execQuery(storedVersion).resultSet) == version)
        return {};
    return inTransaction([&](UlvoDBSteps& steps) {
               const int oldVersion = number(steps.query(storedVersion));
               if (steps.error() || oldVersion >= version) // another process was faster
                   return;
               if (callback && oldVersion >= 0)
                   callback({}, steps, oldVersion, version);
               // This shares the transaction with the callback's changes: going from 3 to 5,
               // either both are stored or the file still says 3. After a failed step it does
               // nothing, and the transaction is rolled back.
               steps.update(u"PRAGMA user_version = %1"_s.arg(version));
           })
        .error;
}

// After a successful rebuild work runs a second time, so it must bear being repeated, and its
// second answer stands even if it tells of damage again. If the rebuild fails, the first error is
// the answer.
std::optional<LQError> UlvoDB::withRepair(const std::function<std::optional<LQError>(UlvoDB& db)>& work) {
    const auto error = work(*this);
    if (!error || !isDamage(int(error->code)))
        return error;
    auto operation = std::make_shared<DBOperation>();
    operation->kind = DBOperation::Maintenance;
    operation->maintenance = [](DBConnectionPool& pool, auto& readers) { return pool.rebuild(readers); };
    qWarning() << "UlvoDB: rebuilding a damaged database";
    return execute(scheduler_.get(), std::move(operation)).error ? error : work(*this);
}

quint64 UlvoDB::setConnectionCount(quint64 count) {
    quint64 open = 0;
    auto operation = std::make_shared<DBOperation>();
    operation->kind = DBOperation::Maintenance;
    // Capturing locals by reference works only because execute() doesn't return before the
    // operation has run.
    operation->maintenance = [&](DBConnectionPool& pool, auto& readers) {
        open = pool.setConnectionCount(readers, count);
        return 0;
    };
    return execute(scheduler_.get(), std::move(operation)).error ? 0 : open;
}

quint64 UlvoDB::connectionCount() const {
    return scheduler_ ? scheduler_->connectionCounts().first : 0;
}

quint64 UlvoDB::extConnectionCount() const {
    return scheduler_ ? scheduler_->connectionCounts().second : 0;
}

void UlvoDB::setDBLogger(const std::weak_ptr<UVFSLoggerProtocol>& logger) {
    if (scheduler_)
        scheduler_->logger.setLogger(logger);
}

UlvoDBExecResult UlvoDB::execQuery(const QString& sql, const QVariantList& arguments) {
    return execute(scheduler_.get(), statement(DBOperation::Query, sql, arguments));
}

UlvoDBExecResult UlvoDB::execUpdate(const QString& sql, const QVariantList& arguments) {
    return execute(scheduler_.get(), statement(DBOperation::Update, sql, arguments));
}

UlvoDBExecResult UlvoDB::execBatchUpdate(const QString& sql) {
    return execute(scheduler_.get(), statement(DBOperation::BatchUpdate, sql, {}));
}

UlvoDBExecResult UlvoDB::inTransaction(const TransactionBlock& block) {
    return execute(scheduler_.get(), transaction(*this, block));
}

UlvoDBExecResult UlvoDB::inTransaction(const StepsBlock& block) {
    std::optional<LQError> failure;
    auto result = inTransaction([&](UlvoDB& db, bool& rollback) {
        UlvoDBSteps steps(db);
        block(steps);
        failure = steps.error();
        rollback = failure.has_value();
    });
    // A rollback that the block asks for is no error to the scheduler, so the failed step's error
    // is put into the result here. An error from begin() or commit() stays, as failure is then
    // empty.
    if (failure)
        result.error = failure;
    return result;
}

void UlvoDB::execQuery(const QString& sql, const QVariantList& arguments, Callback callback) {
    enqueue(scheduler_.get(), statement(DBOperation::Query, sql, arguments), std::move(callback));
}

void UlvoDB::execUpdate(const QString& sql, const QVariantList& arguments, Callback callback) {
    enqueue(scheduler_.get(), statement(DBOperation::Update, sql, arguments), std::move(callback));
}

void UlvoDB::execBatchUpdate(const QString& sql, Callback callback) {
    enqueue(scheduler_.get(), statement(DBOperation::BatchUpdate, sql, {}), std::move(callback));
}

void UlvoDB::inTransaction(const TransactionBlock& block, Callback callback) {
    enqueue(scheduler_.get(), transaction(*this, block), std::move(callback));
}

std::any UlvoDB::execExt(const QString& type, const QString& text, bool isUpdate) {
    if (const auto refusal = refuseExt(type, isUpdate))
        return UlvoDBExecResult{.error = refusal};
    const auto processor = processors_->processorForType(type);
    UlvoDBSQLExt ext = processor->getSQL(text);
    UlvoDBExecResult result = execute(
        scheduler_.get(), statement(isUpdate ? DBOperation::Update : DBOperation::Query, ext.sql, {}, type));
    // What getSQL() gave along bypasses the scheduler and rejoins the result here for
    // processResult().
    result.extContext = std::move(ext.extContext);
    return processor->processResult(result);
}

void UlvoDB::execExt(const QString& type, const QString& text, bool isUpdate, ExtCallback callback) {
    if (const auto refusal = refuseExt(type, isUpdate)) {
        if (callback)
            platform::runInBackground([=] { callback(UlvoDBExecResult{.error = refusal}); });
        return;
    }
    const auto processor = processors_->processorForType(type);
    const UlvoDBSQLExt ext = processor->getSQL(text);
    // Runs on the scheduler's callback queue, and calls processResult() even if nobody wants the
    // answer.
    const auto deliver = [=](UlvoDBExecResult result) {
        result.extContext = ext.extContext;
        const std::any answer = processor->processResult(result);
        if (callback)
            callback(answer);
    };
    enqueue(scheduler_.get(),
            statement(isUpdate ? DBOperation::Update : DBOperation::Query, ext.sql, {}, type), deliver);
}

std::optional<LQError> UlvoDB::refuseExt(const QString& type, bool isUpdate) {
    if (!scheduler_)
        return databaseError(DatabaseClosed);
    if (!scheduler_->isInTransaction())
        return {};
    const LQError error = databaseError(DatabaseNotSupported);
    // A refused call never reaches the scheduler's queue, so the logger is told from here, without
    // times.
    scheduler_->logger.report(isUpdate, type, error, {}, {});
    return error;
}

bool UlvoDBSteps::take(const UlvoDBExecResult& result) {
    if (result.error)
        fail(*result.error);
    return !result.error;
}

// Keeps the first error, which is the one that the transaction reports; a later one would hide the
// cause.
void UlvoDBSteps::fail(const LQError& error) {
    if (!failure_)
        failure_ = error;
}

// After a failure the statement isn't even sent, so a block may list its steps without checking
// each.
bool UlvoDBSteps::update(const QString& sql, const QVariantList& arguments) {
    return !failure_ && take(db_.execUpdate(sql, arguments));
}

bool UlvoDBSteps::batchUpdate(const QString& sql) {
    return !failure_ && take(db_.execBatchUpdate(sql));
}

// After a failure the rows are empty, so only error() tells that apart from a query that found
// nothing.
UlvoDBResultSet UlvoDBSteps::query(const QString& sql, const QVariantList& arguments) {
    if (failure_)
        return {};
    const auto result = db_.execQuery(sql, arguments);
    return take(result) ? result.resultSet : UlvoDBResultSet();
}
