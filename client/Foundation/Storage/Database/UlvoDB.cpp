#include "UlvoDB.h"

#include "DBOperationScheduler.h"
#include "KeyPragma.h"
#include "UlvoDBSQLExt.h"

namespace {

std::shared_ptr<DBOperation> statement(DBOperation::Kind kind, const QString& sql,
                                       const QVariantList& arguments) {
    auto operation = std::make_shared<DBOperation>();
    if (const auto pragma = KeyPragma::parse(sql)) {
        operation->kind = DBOperation::Maintenance;
        operation->maintenance = [pragma](DBConnectionPool& pool) {
            return pragma->changesKey ? pool.changeKey(pragma->key) : pool.checkKey(pragma->key);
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
        platform::runInBackground([callback] { callback({.error = databaseError(DatabaseClosed)}); });
    }
}

} // namespace

UlvoDB::UlvoDB(const QString& path, int version, const OpenCallback& callback)
    : UlvoDB(path, version, QString(), callback) {}

UlvoDB::UlvoDB(const QString& path, int version, const QString& key, const OpenCallback& callback) {
    const auto upgrade = [&](int oldVersion, int newVersion) {
        if (callback)
            callback({}, oldVersion, newVersion);
    };
    std::optional<LQError> error;
    if (auto pool = DBConnectionPool::open(path, version, key.toUtf8(), upgrade, error)) {
        scheduler = std::make_shared<DBOperationScheduler>(std::move(pool));
        processors = std::make_shared<DBProcessorManager>();
    } else if (callback) {
        callback(error, 0, 0);
    }
}

quint64 UlvoDB::setConnectionCount(quint64 count) {
    quint64 open = 0;
    auto operation = std::make_shared<DBOperation>();
    operation->kind = DBOperation::Maintenance;
    operation->maintenance = [&](DBConnectionPool& pool) {
        open = pool.setConnectionCount(count);
        return 0;
    };
    return execute(scheduler.get(), std::move(operation)).error ? 0 : open;
}

void UlvoDB::setDBLogger(const std::weak_ptr<UVFSLoggerProtocol>& logger) {
    if (scheduler)
        scheduler->logger.setLogger(logger);
}

UlvoDBExecResult UlvoDB::execQuery(const QString& sql, const QVariantList& arguments) {
    return execute(scheduler.get(), statement(DBOperation::Query, sql, arguments));
}

UlvoDBExecResult UlvoDB::execUpdate(const QString& sql, const QVariantList& arguments) {
    return execute(scheduler.get(), statement(DBOperation::Update, sql, arguments));
}

UlvoDBExecResult UlvoDB::execBatchUpdate(const QString& sql) {
    return execute(scheduler.get(), statement(DBOperation::BatchUpdate, sql, {}));
}

UlvoDBExecResult UlvoDB::inTransaction(const TransactionBlock& block) {
    return execute(scheduler.get(), transaction(*this, block));
}

void UlvoDB::execQuery(const QString& sql, const QVariantList& arguments, Callback callback) {
    enqueue(scheduler.get(), statement(DBOperation::Query, sql, arguments), std::move(callback));
}

void UlvoDB::execUpdate(const QString& sql, const QVariantList& arguments, Callback callback) {
    enqueue(scheduler.get(), statement(DBOperation::Update, sql, arguments), std::move(callback));
}

void UlvoDB::execBatchUpdate(const QString& sql, Callback callback) {
    enqueue(scheduler.get(), statement(DBOperation::BatchUpdate, sql, {}), std::move(callback));
}

void UlvoDB::inTransaction(const TransactionBlock& block, Callback callback) {
    enqueue(scheduler.get(), transaction(*this, block), std::move(callback));
}
