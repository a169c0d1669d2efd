/*
 * Gives each operation its turn on a pooled connection and carries it out. execute() and enqueue()
 * append to pending_, startPending() hands a connection to those at the front, run() does the work
 * and delivers the result, and finish() frees the connection and calls startPending() again.
 * mutex_ guards the queue, the counters and the choice of connections, and isn't held while an
 * operation's SQL runs. Calls from inside a transaction's block skip the queue and go to
 * runInsideTransaction(), which uses the writer that the transaction already has.
 */
#include "DBOperationScheduler.h"

#include <sqlite3.h>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

bool startsWithOneOf(const QString& sql, std::initializer_list<QLatin1StringView> words) {
    const QStringView text = QStringView(sql).trimmed();
    return std::ranges::any_of(words, [&](auto word) { return text.startsWith(word, Qt::CaseInsensitive); });
}

} // namespace

bool DBOperation::isAttach() const {
    return startsWithOneOf(sql, {"attach"_L1, "detach"_L1});
}

bool DBOperation::canMerge() const {
    // Others may not work inside a transaction, such as VACUUM.
    return kind == Update && startsWithOneOf(sql, {"insert"_L1, "replace"_L1, "update"_L1, "delete"_L1});
}

DBOperationScheduler::DBOperationScheduler(std::unique_ptr<DBConnectionPool> pool)
    : pool_(std::move(pool)), callbackQueue_(u"ulvovfsdb.scheduler.execcallback"_s) {}

UlvoDBExecResult DBOperationScheduler::execute(OperationPointer operation) {
    if (isInTransaction()) {
        runInsideTransaction(*operation);
        return std::move(operation->result);
    }
    operation->caller_ = std::this_thread::get_id();
    {
        const std::lock_guard lock(mutex_);
        // Reads are refused too: one can queue behind a waiting write, which itself waits for this
        // thread's open rows.
        if (couldWaitForEver()) {
            Q_ASSERT_X(false, "UlvoDB", "a call with an open result set, or by a callback");
            qWarning() << "UlvoDB: refused, since it could wait for ever:" << operation->sql;
            return {.error = databaseError(SQLITE_MISUSE, u"the call could wait for ever"_s)};
        }
        pending_.push_back(operation);
        startPending();
    }
    if (!operation->turn_.try_acquire()) {
        const platform::LentPlace lent;
        operation->turn_.acquire();
    }
    if (operation->connection_) // else it has run in another one's transaction
        run(operation);
    return std::move(operation->result);
}

void DBOperationScheduler::enqueue(OperationPointer operation) {
    if (isInTransaction()) {
        runInsideTransaction(*operation);
        // The callback moves the result out of the operation, so the handle needed for closing is
        // copied before deliver().
        auto rows = operation->result.resultSet;
        deliver(operation);
        if (operation->kind == DBOperation::Query && operation->callback) {
            callbackQueue_.sync([] {}); // two threads can't use the transaction's connection at once
            rows.close();
        }
        return;
    }
    const std::lock_guard lock(mutex_);
    pending_.push_back(std::move(operation));
    startPending();
}

bool DBOperationScheduler::couldWaitForEver() {
    // Writes wait for result sets: for this thread's own, or, in a callback, for
    // one that is on its way to a later callback.
    const auto thread = std::this_thread::get_id();
    return callbackThread_ == thread || pool_->isHeldBy(thread);
}

// Looks only at the front, so that nothing overtakes. With one read running and a write and a
// second read pending, the write stays until reading_ is 0 and the second read waits behind it, so
// a steady flow of reads can't keep a write off. A write sets writing_, which also ends the loop.
void DBOperationScheduler::startPending() {
    while (!pending_.empty() && !writing_) {
        const OperationPointer next = pending_.front();
        if (next->isWrite()) {
            if (reading_ > 0)
                return;
            writing_ = true;
            next->connection_ = pool_->writer();
        } else {
            next->connection_ = pool_->idleReader();
            if (!next->connection_)
                return;
            next->connection_->reader = next->caller_;
            ++reading_;
        }
        next->connection_->isIdle = false;
        pending_.pop_front();
        // Takes the unbroken run of mergeable updates behind this one. Of insert, update, select,
        // delete, the insert gets the update as its follower; the select ends the run, so the
        // delete can't pass it. Followers get no connection_, by which execute() and deliver()
        // know them.
        if (next->canMerge())
            for (; !pending_.empty() && pending_.front()->canMerge(); pending_.pop_front())
                next->followers_.push_back(pending_.front());
        start(next);
    }
}

// Called with mutex_ held, so it only wakes the caller or hands over to a worker: run() leads to
// finish(), which locks mutex_ itself.
void DBOperationScheduler::start(const OperationPointer& operation) {
    if (operation->caller_ != std::thread::id())
        operation->turn_.release();
    else
        platform::runInBackground([self = shared_from_this(), operation] { self->run(operation); });
}

void DBOperationScheduler::run(const OperationPointer& operation) {
    DBConnection* connection = operation->connection_;
    CipherDatabase& database = *connection->database;
    const auto finished = [self = shared_from_this(), connection] { self->finish(connection); };
    const auto followers = std::exchange(operation->followers_, {});

    if (operation->kind == DBOperation::Query)
        runQuery(database, *operation, finished); // the connection stays busy until the rows are closed
    else if (operation->kind == DBOperation::Transaction)
        runTransaction(*operation);
    else if (followers.empty())
        runUpdate(database, *operation);
    else
        runTogether(database, operation, followers);

    // Callbacks are queued before another operation can finish, so that they keep its order.
    const bool isQueryWithRows = operation->kind == DBOperation::Query && !operation->result.error;
    // From here on the callback's thread may move the result away, which is why isQueryWithRows is
    // worked out before. A query that failed has no rows whose closing would free the connection,
    // so finished() is called below.
    deliver(operation);
    for (const OperationPointer& follower : followers)
        deliver(follower);
    if (!isQueryWithRows)
        finished();
}

// Runs on whichever thread closes the rows or ends the work. Reads and a write never overlap, so
// writing_ alone tells which of the two has ended.
void DBOperationScheduler::finish(DBConnection* connection) {
    const std::lock_guard lock(mutex_);
    connection->isIdle = true;
    connection->reader = {};
    if (writing_)
        writing_ = false;
    else
        --reading_;
    startPending();
}

// A callback goes to the serial queue. Without one, only a follower's waiting caller needs waking,
// since the first operation's caller is the very thread that is in run().
void DBOperationScheduler::deliver(const OperationPointer& operation) {
    if (operation->callback)
        callbackQueue_.async([self = shared_from_this(), operation] {
            // While this is set, couldWaitForEver() refuses synchronous calls made by the
            // callback.
            self->callbackThread_ = std::this_thread::get_id();
            operation->callback(std::move(operation->result));
            self->callbackThread_ = std::thread::id();
        });
    else if (operation->caller_ != std::thread::id() && !operation->connection_)
        operation->turn_.release();
}

// Prepares and binds but reads no row. onClose goes to the result set only on success; after a
// failure it is dropped and run() frees the connection.
void DBOperationScheduler::runQuery(CipherDatabase& database, DBOperation& operation,
                                    std::function<void()> onClose) {
    const auto started = std::chrono::steady_clock::now();
    CipherStatement statement;
    int code = database.prepare(operation.sql, statement);
    if (code == SQLITE_OK)
        code = statement.bind(operation.arguments);
    if (code == SQLITE_OK)
        operation.result.resultSet = UlvoDBResultSet(std::move(statement), std::move(onClose));
    else
        operation.result.error = database.error(code);
    logger.report(false, operation.type, operation.result.error, operation.asked_, started);
}

void DBOperationScheduler::fail(DBOperation& operation, const LQError& error) {
    operation.result.error = error;
    logger.report(operation.isWrite(), operation.type, error, operation.asked_, {});
}

// The readers are taken and put back under the lock, but work runs without it, so that other
// threads can still enqueue meanwhile. This needs writing_ to be set: no reader is then in use or
// given out.
int DBOperationScheduler::maintain(const decltype(DBOperation::maintenance)& work) {
    const auto locked = [this](const auto& change) {
        const std::lock_guard lock(mutex_);
        return change();
    };
    auto readers = locked([this] { return pool_->takeReaders(); });
    const int code = work(*pool_, readers);
    locked([&] { pool_->putBack(std::move(readers)); });
    return code;
}

void DBOperationScheduler::runUpdate(CipherDatabase& database, DBOperation& operation) {
    const auto started = std::chrono::steady_clock::now();
    const int code = operation.kind == DBOperation::Maintenance ? maintain(operation.maintenance)
                     : operation.kind == DBOperation::BatchUpdate
                         ? database.updateBatch(operation.sql)
                         : database.update(operation.sql, operation.arguments);
    if (code != SQLITE_OK)
        operation.result.error = database.error(code);
    logger.report(true, operation.type, operation.result.error, operation.asked_, started);
    if (code != SQLITE_OK ||
        operation.kind == DBOperation::Maintenance) // which may have replaced the connection
        return;
    operation.result.changeCount = database.changeCount();
    operation.result.lastInsertRowId = database.lastInsertRowId();
    // An attachment belongs to a single connection in SQLite, so the readers have to repeat it to
    // see the same databases.
    if (operation.isAttach())
        maintain([&](DBConnectionPool& connections, DBConnectionPool::Connections& readers) {
            connections.attachOthers(readers, operation.sql, operation.arguments);
            return SQLITE_OK;
        });
}

void DBOperationScheduler::runTogether(CipherDatabase& database, const OperationPointer& first,
                                       const std::vector<OperationPointer>& followers) {
    std::vector<DBOperation*> operations{first.get()};
    for (const OperationPointer& follower : followers)
        operations.push_back(follower.get());

    // Each round is one transaction. If the third of five updates makes the engine roll back, the
    // inner loop stops at done = 3; when commit() then fails, the first two get the third's error,
    // and a second round begins with the fourth.
    for (size_t done = 0; done < operations.size();) {
        const size_t begin = done;
        int code = database.begin();
        if (code == SQLITE_OK) {
            // Some failures (a full disk) make the engine roll everything back.
            do
                runUpdate(database, *operations[done++]);
            while (done < operations.size() && database.inTransaction());
            code = database.commit();
        } else {
            done = operations.size();
        }
        if (code == SQLITE_OK)
            continue;
        const LQError error = operations[done - 1]->result.error.value_or(database.error(code));
        for (size_t i = begin; i < done; ++i)
            if (!operations[i]->result.error) {
                // A change count or row id from a transaction that wasn't stored must not reach
                // the caller.
                operations[i]->result = {};
                fail(*operations[i], error);
            }
    }
}

void DBOperationScheduler::runTransaction(DBOperation& operation) {
    CipherDatabase& database = *pool_->writer()->database;
    if (const int code = database.begin()) {
        fail(operation, database.error(code));
        return;
    }
    bool rollback = false;
    // Set only for the block: this thread's calls now bypass the queue, where they would wait for
    // this very transaction.
    transactionThread_ = std::this_thread::get_id();
    operation.transactionBlock(rollback);
    transactionThread_ = std::thread::id();
    // Rows that the block has kept are closed first, as their statements live on the writer, which
    // the next write will use.
    for (const auto& given : std::exchange(transactionRows_, {}))
        if (const auto rows = given.lock())
            rows->close();
    if (rollback)
        database.rollback();
    else if (const int code = database.commit())
        fail(operation, database.error(code));
}

void DBOperationScheduler::runInsideTransaction(DBOperation& operation) {
    CipherDatabase& database = *pool_->writer()->database;
    if (operation.kind == DBOperation::Transaction || operation.kind == DBOperation::Maintenance) {
        fail(operation, databaseError(DatabaseTransactionInProgress));
    } else if (!database.inTransaction()) { // nothing may be stored outside it
        fail(operation, databaseError(SQLITE_ABORT, u"the transaction was rolled back"_s));
    } else if (operation.isWrite()) {
        runUpdate(database, operation);
    } else {
        // There is no onClose, because closing these rows mustn't free the writer, which stays the
        // transaction's until its end.
        runQuery(database, operation, {});
        std::erase_if(transactionRows_, [](const auto& rows) { return rows.expired(); });
        transactionRows_.push_back(operation.result.resultSet.rows_);
    }
}
