#pragma once

#include "DBConnectionPool.h"
#include "DBLogger.h"
#include "UlvoDB.h"

#include "platform/SerialQueue.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <semaphore>

struct DBOperation {
    enum Kind { Query, Update, BatchUpdate, Transaction, Maintenance };
    Kind kind = Query;
    QString sql;
    QVariantList arguments;
    QString type = QStringLiteral("SQL"); // or the extension's that the statement comes from
    std::function<void(bool& rollback)> transactionBlock;
    // Of the connections; answers a result code.
    std::function<int(DBConnectionPool&, DBConnectionPool::Connections& readers)> maintenance;
    std::function<void(UlvoDBExecResult)> callback; // asynchronous operations only
    UlvoDBExecResult result;

    bool isWrite() const { return kind != Query; }
    bool isAttach() const;
    bool canMerge() const; // with others into one transaction

private:
    friend class DBOperationScheduler;
    const DBLogger::Time asked_ = std::chrono::steady_clock::now();
    std::thread::id caller_;        // who waits for it; nobody for an asynchronous one
    std::binary_semaphore turn_{0}; // wakes the caller
    DBConnection* connection_ = nullptr;
    std::vector<std::shared_ptr<DBOperation>> followers_; // run in this one's transaction
};

// Puts the operations of one database in order. They start as they came: reads
// run side by side, writes and transactions alone, and plain updates that waited
// together share one transaction, which spares a commit each; there an update
// that fails leaves the others stored.
//
// A synchronous operation runs on the thread that asked for it, an asynchronous
// one on a worker, with its callback on the database's own serial queue.
// Operations that a transaction's block adds run at once, inside the transaction;
// those of other threads wait for its end.
class DBOperationScheduler : public std::enable_shared_from_this<DBOperationScheduler> {
public:
    explicit DBOperationScheduler(std::unique_ptr<DBConnectionPool> pool);

    UlvoDBExecResult execute(std::shared_ptr<DBOperation> operation);
    void enqueue(std::shared_ptr<DBOperation> operation);
    bool isInTransaction() const { return transactionThread_ == std::this_thread::get_id(); }
    std::pair<size_t, size_t> connectionCounts() {
        const std::lock_guard lock(mutex_);
        return pool_->connectionCounts();
    }

    DBLogger logger;

private:
    using OperationPointer = std::shared_ptr<DBOperation>;

    bool couldWaitForEver(); // what this thread asks for now; with the lock held
    void startPending();     // with the lock held
    void start(const OperationPointer& operation);

    void run(const OperationPointer& operation);
    void finish(DBConnection* connection);
    void deliver(const OperationPointer& operation);
    void fail(DBOperation& operation, const LQError& error); // and tell the logger

    int maintain(const decltype(DBOperation::maintenance)& work);
    void runQuery(CipherDatabase& database, DBOperation& operation, std::function<void()> onClose);
    void runUpdate(CipherDatabase& database, DBOperation& operation);
    void runTogether(CipherDatabase& database, const OperationPointer& first,
                     const std::vector<OperationPointer>& followers);
    void runTransaction(DBOperation& operation);
    void runInsideTransaction(DBOperation& operation);

    std::mutex mutex_;
    std::unique_ptr<DBConnectionPool> pool_;
    std::deque<OperationPointer> pending_;
    int reading_ = 0;
    bool writing_ = false;

    std::atomic<std::thread::id> transactionThread_;
    std::vector<std::weak_ptr<UlvoDBResultSet::Rows>> transactionRows_; // what its queries gave out
    std::atomic<std::thread::id> callbackThread_;

    platform::SerialQueue callbackQueue_;
};
