/*
 * Exercises the database layer on real SQLite files in a temporary folder: opening and upgrading,
 * keys, values, errors, transactions, threads, processes and disks that refuse to write.
 * Statements go mainly through an UlvoDB handle, and codeOf and number reduce its answers to one
 * integer to compare. CipherDatabase and rebuildDatabase are called directly where a test needs
 * the layer below. FaultyDisk supplies the failures through state that outlives a single call, so
 * a test that fills the disk or makes it read-only has to undo this before it writes again. Tests
 * that start processes use the DeathTest suite name, which gtest runs before the other suites.
 */
#include "FaultyDisk.h"

#include "Storage/Database/CipherDatabase.h"
#include "Storage/Database/Rebuild.h"
#include "Storage/Database/UlvoDBSQLExt.h"

#include "Storage/Performance/UVFSLoggerProtocol.h"
#include "platform/SerialQueue.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include <QFile>
#include <QTemporaryDir>

#include <future>
#include <latch>
#include <semaphore>
#include <thread>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

class UlvoDBTest : public testing::Test {
protected:
    QTemporaryDir folder_;
    // Built from folder_, so it has to stay declared after it: members are initialised in the
    // order of their declaration.
    QString path_ = folder_.filePath("test.sqlite");
};
using UlvoDBDeathTest = UlvoDBTest;

// Folds success into 0, so that one comparison covers both the absence of an error and the
// expected code.
qint64 codeOf(const UlvoDBExecResult& result) {
    return result.error ? result.error->code : 0;
}

// A failed query and an empty result both give -1, so a comparison with a count also notices that
// the query itself went wrong. The handle comes by value, which lets callers pass a temporary one
// or hand the function to std::async.
qint64 number(UlvoDB db, const QString& sql) {
    auto rows = db.execQuery(sql).resultSet;
    return rows.next() ? rows.longForColumnIndex(0) : -1;
}

TEST_F(UlvoDBTest, OpensByVersion) {
    struct Case {
        int version;
        std::vector<std::tuple<int, int, int>> calls; // error code, old and new version
    };
    // The cases build on the same file, so their order matters. Version 3 creates it (0 to 3), 3
    // again needs no call at all, 2 is lower than the stored 3 and gives -8, 0 is refused with -2,
    // and 4 upgrades from 3. That last step also shows that the two refusals left the stored
    // version alone.
    const Case cases[] = {{3, {{0, 0, 3}}}, {3, {}}, {2, {{-8, 0, 0}}}, {0, {{-2, 0, 0}}}, {4, {{0, 3, 4}}}};
    for (const Case& one : cases) {
        std::vector<std::tuple<int, int, int>> calls;
        QString message;
        const UlvoDB db(path_, one.version, [&](const auto& error, auto&, int oldVersion, int newVersion) {
            calls.emplace_back(error ? error->code : 0, oldVersion, newVersion);
            message = error ? error->message : QString();
        });
        // Compared right after the constructor, so the callback has to run before the constructor
        // returns. Comparing the whole list also catches a call too many.
        EXPECT_EQ(calls, one.calls);
        EXPECT_EQ(db.isOpen(), message.isEmpty());
        EXPECT_EQ(message == u"The UlvoVfsDB new version is lower than the old version", one.version == 2);
    }
    // The folder named missing is never created, so opening fails. No callback is given here, and
    // the failure shows only in the statements that follow.
    UlvoDB closed(folder_.filePath("missing/test.sqlite"), 1);
    EXPECT_EQ(codeOf(closed.execUpdate("CREATE TABLE t(x)")), DatabaseClosed);
    EXPECT_EQ(closed.execQuery("SELECT 1").error->message, "The db is closed, please open first");
}

TEST_F(UlvoDBDeathTest, AnUpgradeIsStoredWithItsVersionOrNotAtAll) {
    qint64 failure = 0;
    // Opens at a version and upgrades in steps: a file below version 1 gets table a, and version 2
    // adds b, its index and the statement in last. A caller can pass a failing last to break the
    // upgrade after its tables were made.
    const auto open = [&](int version, const QString& last = u"INSERT INTO a VALUES(1)"_s) {
        return UlvoDB(path_, version, u"a key"_s, [&](const auto& error, auto& steps, int oldVersion, int) {
            failure = error ? error->code : 0;
            if (oldVersion < 1)
                steps.update("CREATE TABLE a(x)");
            if (version < 2)
                return;
            steps.batchUpdate("CREATE TABLE b(x);CREATE INDEX i ON b(x)");
            steps.update(last);
        });
    };
    for (const int before : {0, 1}) {
        bool isKilled = true;
        // Repeats the upgrade with a write limit that grows by one, so that the process ends at
        // each successive write, until a run comes through without being killed. Each round starts
        // from new files, since a log left by the round before would not belong to the new
        // database.
        for (int writes = 0; isKilled; ++writes) {
            for (const char* end : {"", "-wal", "-shm", "-journal"})
                QFile::remove(path_ + end);
            // With before at 1 the file already holds an empty table a, so the interrupted upgrade
            // goes from 1 to 2 and not from 0 to 2.
            if (before == 1)
                open(1);
            isKilled = FaultyDisk::runAndKill(writes, [&] { open(2); });
            // Opening again has to finish or repeat the upgrade. Had the tables been stored
            // without the version, CREATE TABLE b would now fail; had the version been stored
            // without the tables, the insert into b would.
            UlvoDB db = open(2);
            EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO b VALUES(1)")), 0) << writes;
            // One row means that the last step took effect exactly once: 0 would be a lost step, 2
            // a repeated one.
            EXPECT_EQ(number(db, "SELECT count(*) FROM a"), 1) << writes;
        }
    }
    QFile::remove(path_);
    open(1);
    // The last step names a table that does not exist, so the upgrade fails after b and its index
    // were created.
    EXPECT_FALSE(open(2, "INSERT INTO missing VALUES(1)").isOpen());
    EXPECT_EQ(failure, SQLITE_ERROR);
    // Version 1 still opens, so the version was not raised to 2, and table a is the only entry
    // left: b and index i were rolled back together with it.
    EXPECT_EQ(number(open(1), "SELECT count(*) FROM sqlite_master"), 1);
}

TEST_F(UlvoDBTest, OpensOnlyWithItsKey) {
    EXPECT_EQ(codeOf(UlvoDB(path_, 1, u"0123456789abcdef secret"_s).execUpdate("CREATE TABLE t(x)")), 0);
    // A wrong key shows up as SQLITE_NOTADB, because the decrypted header does not look like a
    // database. The callback reads error without a check, which holds only as long as it is called
    // for failures alone; this file is at version 1 already and needs no upgrade.
    for (const QString& wrong : {u""_s, u"another key"_s}) {
        qint64 code = 0;
        const UlvoDB db(path_, 1, wrong, [&](const auto& error, auto&, int, int) { code = error->code; });
        EXPECT_FALSE(db.isOpen());
        EXPECT_EQ(code, SQLITE_NOTADB);
    }
    // This key differs from the one that created the file, but both begin with the same 16
    // characters, 0123456789abcdef, and it still opens the file. The expected 0 is the row count
    // of t; a refused key would give -1.
    EXPECT_EQ(number(UlvoDB(path_, 1, u"0123456789abcdef other end"_s), "SELECT count(*) FROM t"), 0);
}

TEST_F(UlvoDBTest, ChangesItsKey) {
    std::optional<LQError> error;
    QByteArray current;
    // Each round opens the file with the key that the previous round left, changes it and writes a
    // table under the new key. The table is named after the length of the key, such as t21 and t22
    // for the first two, so the names do not collide.
    for (const QByteArray& next : {"first key of the file"_ba, "second key of the file"_ba, ""_ba}) {
        const auto database = CipherDatabase::open(path_, 1, current, error);
        ASSERT_TRUE(database);
        EXPECT_EQ(database->setKey(current), 0);
        EXPECT_EQ(database->reKey(next), 0);
        EXPECT_EQ(database->update(u"CREATE TABLE t%1(x)"_s.arg(next.size()), {}), 0);
        current = next;
        if (!next.isEmpty()) {
            // The connection is open and has just written, yet a wrong key is still checked
            // against the file and refused.
            EXPECT_EQ(database->setKey("yet another one"_ba), SQLITE_NOTADB);
        }
    }
    // One table from each of the three rounds: what was written under an earlier key has survived
    // the later changes.
    EXPECT_EQ(number(UlvoDB(path_, 1), "SELECT count(*) FROM sqlite_master"), 3);
}

TEST_F(UlvoDBTest, ChangesItsKeyByPragma) {
    UlvoDB db(path_, 1);
    ASSERT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
    number(db, "SELECT count(*) FROM t");
    struct Case {
        QString sql;
        QString key;
        qint64 code = 0;
    };
    const Case cases[] = {
        {u"PRAGMA key = 'secret'"_s, u""_s, SQLITE_NOTADB}, // it's a plain file
        {u"  pragma REKEY='it''s a secret';"_s, u"it's a secret"_s},
        {u"PRAGMA key(\"it's a secret\")"_s, u"it's a secret"_s},
        {u"PRAGMA key = other"_s, u"it's a secret"_s, SQLITE_NOTADB},
        {u"PRAGMA main.hexrekey = '3031323334'"_s, u"01234"_s},
        {u"PRAGMA rekey = ''"_s, u""_s},
    };
    for (const Case& one : cases) {
        EXPECT_EQ(codeOf(db.execUpdate(one.sql)), one.code) << one.sql.toStdString();
        EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(1)")), 0);
        auto held = db.execQuery("SELECT * FROM t").resultSet; // the next reader opens anew
        EXPECT_GT(std::async(std::launch::async, number, db, "SELECT count(*) FROM t").get(), 0);
        held.close();
        // A separate handle proves that the key of the file itself has changed, not just that of
        // the connections already open.
        EXPECT_GT(number(UlvoDB(path_, 1, one.key), "SELECT count(*) FROM t"), 0) << one.sql.toStdString();
    }
    EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 6);
}

TEST_F(UlvoDBTest, KeepsAsManyConnectionsAsAsked) {
    UlvoDB db(path_, 1);
    // The return value is the count that now applies, not the one asked for: 6 stays 6, while 0 is
    // raised to 1.
    EXPECT_EQ(db.setConnectionCount(6), 6u);
    EXPECT_EQ(db.connectionCount(), 6u);
    EXPECT_EQ(db.setConnectionCount(0), 1u);
    EXPECT_EQ(db.extConnectionCount(), 0u);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
    // Inside a transaction the count cannot be changed, which the 0 reports; the transaction
    // itself still succeeds.
    const auto result =
        db.inTransaction([](UlvoDB& open, bool&) { EXPECT_EQ(open.setConnectionCount(3), 0u); });
    EXPECT_EQ(codeOf(result), 0);
    // An in-memory database belongs to the connection that created it, so a second connection
    // would see a different, empty one.
    EXPECT_EQ(UlvoDB(":memory:", 1).setConnectionCount(6), 1u);
}

TEST_F(UlvoDBTest, SpeaksOtherLanguages) {
    class Counter : public UlvoDBSQLExtProcessor {
        // Returns the SQL together with a context, here the table name, which processResult gets
        // back as extContext.
        UlvoDBSQLExt getSQL(const QString& table) override {
            return {"SELECT count(*) FROM " + table, table};
        }
        // Also called when the statement failed. There is no row then, so the answer for table u
        // becomes "u failed".
        std::any processResult(const UlvoDBExecResult& result) override {
            auto rows = result.resultSet;
            return std::any_cast<QString>(result.extContext) +
                   (rows.next() ? QString::number(rows.intForColumnIndex(0)) : u" failed"_s);
        }
    };
    UlvoDB db(path_, 1);
    for (const char* type : {"", "sql"})
        EXPECT_EQ(db.setSQLExtProcessor(std::make_shared<Counter>(), type), DatabaseArgumentError);
    EXPECT_EQ(db.setSQLExtProcessor(std::make_shared<Counter>(), "count"), 0);
    // No processor is registered as "none", so the text runs as plain SQL and the answer is the
    // ordinary result. A different type inside the std::any would make any_cast throw and fail the
    // test.
    const auto plain = std::any_cast<UlvoDBExecResult>(db.execUpdateExt("none", "CREATE TABLE t(x)"));
    EXPECT_EQ(codeOf(plain), 0);
    EXPECT_EQ(std::any_cast<QString>(db.execQueryExt("count", "t")), "t0");
    EXPECT_EQ(std::any_cast<QString>(db.execQueryExt("count", "u")), "u failed");
    // The callback may run on another thread and refers to this local, so the test has to wait on
    // the future before the promise goes out of scope.
    std::promise<QString> later;
    db.execQueryExt("count", "t",
                    [&](const std::any& answer) { later.set_value(std::any_cast<QString>(answer)); });
    EXPECT_EQ(later.get_future().get(), "t0");
    const auto result = db.inTransaction([](UlvoDB& open, bool&) {
        // The same call that worked outside is refused inside a transaction, and the refusal comes
        // back as an ordinary result because processResult is not applied to it.
        const auto refused = std::any_cast<UlvoDBExecResult>(open.execQueryExt("count", "t"));
        EXPECT_EQ(refused.error->message, "The operation is not supported");
    });
    EXPECT_EQ(codeOf(result), 0);
}

TEST_F(UlvoDBTest, TellsItsLogger) {
    struct Logger : UVFSLoggerProtocol {
        QStringList lines;
        void commitWithModule(const QString&, const QString& point, const QVariantMap& dimensions,
                              const QVariantMap& measures) override {
            lines << point + dimensions["Operation"].toString();
            EXPECT_GT(measures["SQLCost"].toDouble(), 0);
        }
        void commitSuccessWithPage(const QString&, const QString& point, const QString&) override {
            lines << point;
        }
        // Joins the parts without separators: "SQLUpdate" with code 1, its message and an empty
        // argument becomes "SQLUpdate1SQL error or missing database".
        void commitFailWithPage(const QString& page, const QString& point, const QString& code,
                                const QString& message, const QString& argument) override {
            EXPECT_EQ(page, "UlvoVfsDB");
            lines << point + code + message + argument;
        }
    };
    const auto logger = std::make_shared<Logger>();
    UlvoDB db(path_, 1);
    // The foreign key is deferred, so a violating insert succeeds and the transaction fails only
    // when it commits.
    EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE a(id INTEGER PRIMARY KEY);"
                                        "CREATE TABLE b(a REFERENCES a DEFERRABLE INITIALLY DEFERRED)")),
              0);
    EXPECT_EQ(codeOf(db.execUpdate("PRAGMA foreign_keys = ON")), 0);
    // Set only after the preparation, so that its statements do not appear among the expected
    // lines.
    db.setDBLogger(logger);
    // Empties the list while reading it, so each expectation sees just what was logged since the
    // one before.
    const auto lines = [&] { return std::exchange(logger->lines, {}); };
    EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO missing VALUES(1)")), SQLITE_ERROR);
    EXPECT_THAT(lines(), ElementsAre("SQLUpdate1SQL error or missing database"));
    // Expects three failures in this order: the nested transaction, the extension call that
    // transactions do not support, and the commit. The insert between them reports success, since
    // its row in b refers to a row of a that does not exist and is checked only at the end.
    const auto result = db.inTransaction([](UlvoDB& open, bool&) {
        EXPECT_EQ(codeOf(open.inTransaction([](UlvoDB&, bool&) {})), DatabaseTransactionInProgress);
        open.execUpdateExt("words", "anything");
        EXPECT_EQ(codeOf(open.execUpdate("INSERT INTO b VALUES(1)")), 0);
    });
    EXPECT_EQ(codeOf(result), SQLITE_CONSTRAINT);
    EXPECT_THAT(lines(), ElementsAre("SQLUpdate-6A transaction is in progress",
                                     "SQLExtUpdate-11The operation is not supportedwords",
                                     "SQLUpdate19Abort due to constraint violation"));
    db.execQueryExt("words", "SELECT missing");
    EXPECT_THAT(lines(), ElementsAre("SQLExtQuery1SQL error or missing databasewords"));
    // Successful queries are summed up and not logged one by one: a hundred of them leave a single
    // pair of lines.
    for (int i = 0; i < 100; ++i)
        number(db, "SELECT 1");
    EXPECT_THAT(lines(), ElementsAre("CipherDBStatQuery", "UlvoVfsDBStatQuery"));
    // The first file opens and logs Init; the second lies in a folder that does not exist and logs
    // Init with code 14. Other lines may stand between them, hence the superset below.
    for (const char* file : {"other.sqlite", "missing/other.sqlite"})
        UlvoDB(folder_.filePath(file), 1, {}, {}, logger);
    EXPECT_THAT(lines(), testing::IsSupersetOf({"Init", "Init14Unable to open the database file"}));
}

TEST_F(UlvoDBTest, KeepsEveryKindOfValue) {
    for (const QString& file : {path_, u":MEMORY:"_s}) {
        UlvoDB db(file, 1);
        ASSERT_EQ(codeOf(db.execUpdate("CREATE TABLE t(a, b, c, d, e, f, g, A)")), 1); // "A" is "a" again
        ASSERT_EQ(codeOf(db.execUpdate("CREATE TABLE t(a, b, c, d, e, f, g)")), 0);
        // The values sit at the edges of their types. 4294967296 is 2^32 and would be cut to 0 in
        // 32 bits. 9223372036854775809 is 2^63 + 1, too large for SQLite's signed integer, so it
        // has to keep its bits in a negative number; as a double it would lose the final 1. The
        // byte array needs its explicit length because it starts with a zero byte.
        const auto inserted = db.execUpdate("INSERT INTO t VALUES(?, ?, ?, ?, ?, ?, ?)",
                                            {true, 4294967296ll, qulonglong(9223372036854775809ull), 0.5,
                                             u"Grüße"_s, QByteArray("\0\1", 2), QVariant()});
        EXPECT_EQ(inserted.changeCount, 1);
        EXPECT_EQ(inserted.lastInsertRowId, 1u);
        // Gives eight columns, two of them named a: the first from the table, the last a copy of
        // b.
        auto rows = db.execQuery("SELECT *, b AS a FROM t").resultSet;
        ASSERT_TRUE(rows.next());
        EXPECT_EQ(rows.intForColumnIndex(0), 1);
        EXPECT_TRUE(rows.boolForColumnIndex(0));
        // Dates are read as seconds since the epoch, so 0.5 becomes 500 milliseconds.
        EXPECT_EQ(rows.dateForColumn(u"d").toMSecsSinceEpoch(), 500);
        EXPECT_EQ(rows.typeForColumn(u"e"), SQLITE_TEXT);
        EXPECT_EQ(rows.typeForColumn(u"missing"), -1);
        EXPECT_EQ(rows.longForColumn(u"b"), 4294967296);
        EXPECT_EQ(quint64(rows.longForColumn(u"c")), 9223372036854775809ull);
        EXPECT_EQ(rows.doubleForColumn(u"d"), 0.5);
        EXPECT_EQ(rows.stringForColumn(u"e"), u"Grüße");
        EXPECT_EQ(rows.dataForColumn(u"f"), QByteArray("\0\1", 2));
        EXPECT_TRUE(rows.stringForColumn(u"g").isNull());
        EXPECT_EQ(rows.longForColumn(u"missing"), -1);
        const QVariantMap row = rows.resultDictionary();
        // The eight columns make seven entries because the two named a share one. The later column
        // wins, so a holds 4294967296 from b and not the 1 that index 0 still gives.
        EXPECT_EQ(row.size(), 7);
        EXPECT_EQ(row["a"].toLongLong(), 4294967296);
        EXPECT_FALSE(row["g"].isValid());
        EXPECT_FALSE(rows.next());
        // Reaching the end of the rows is not an error, although next returns false in both cases.
        EXPECT_FALSE(rows.lastError());
    }
}

TEST_F(UlvoDBTest, TakesArgumentsByName) {
    std::optional<LQError> error;
    const auto database = CipherDatabase::open(path_, 1, {}, error);
    ASSERT_TRUE(database);
    // The second case has the right number of values but an unknown name, which gives
    // SQLITE_RANGE. The last two have too few, which gives DatabaseArgumentError.
    const std::pair<QVariantMap, int> cases[] = {{{{"a", 7}, {"b", 8}}, 0},
                                                 {{{"a", 7}, {"c", 8}}, SQLITE_RANGE},
                                                 {{{"a", 7}}, DatabaseArgumentError},
                                                 {{}, DatabaseArgumentError}};
    for (const auto& [values, code] : cases) {
        CipherStatement statement;
        // The statement names b first while the map yields a first. Bound by name, the result is 8
        // * 10 + 7 = 87; bound by position it would be 78.
        ASSERT_EQ(database->prepare("SELECT :b * 10 + :a", statement), 0);
        EXPECT_EQ(statement.bind(values), code);
        if (code == 0) {
            ASSERT_EQ(statement.step(), SQLITE_ROW);
            EXPECT_EQ(sqlite3_column_int(statement.get(), 0), 87);
        }
    }
}

TEST_F(UlvoDBTest, ReportsWhatFails) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x UNIQUE)")), 0);
    struct Case {
        const char* sql;
        QVariantList arguments;
        qint64 code;
    };
    // The order counts: the value 1 is inserted once with success, and the same insert then breaks
    // UNIQUE. An ATTACH with a KEY clause is refused, while a database merely named key is
    // accepted. A SELECT run as an update is an error because it returns a row.
    const Case cases[] = {{"", {}, -2},
                          {"INSERT INTO t VALUES(?)", {}, -2},
                          {"INSERT INTO missing VALUES(1)", {}, SQLITE_ERROR},
                          {"SELECT 1", {}, SQLITE_ERROR},
                          {"ATTACH ':memory:' AS secret KEY 'k'", {}, DatabaseNotSupported},
                          {"ATTACH ':memory:' AS key", {}, 0},
                          {"INSERT INTO t VALUES(?)", {1}, 0},
                          {"INSERT INTO t VALUES(?)", {1}, SQLITE_CONSTRAINT}};
    for (const Case& one : cases)
        EXPECT_EQ(codeOf(db.execUpdate(one.sql, one.arguments)), one.code) << one.sql;
    EXPECT_EQ(codeOf(db.execQuery("SELECT * FROM missing")), SQLITE_ERROR);

    // The second insert of 2 breaks UNIQUE and undoes the first as well, so that the count of t
    // further down is still 1.
    EXPECT_EQ(codeOf(db.execBatchUpdate("INSERT INTO t VALUES(2); INSERT INTO t VALUES(2);")),
              SQLITE_CONSTRAINT);
    // The blank after the last semicolon counts as one more, empty statement. It fails the batch,
    // and table b is rolled back with it.
    EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE b(x); ")), SQLITE_MISUSE);
    EXPECT_EQ(codeOf(db.execBatchUpdate("ATTACH ':memory:' AS secret KEY 'k'")), DatabaseNotSupported);
    EXPECT_EQ(db.execBatchUpdate("SELECT 1").error->message, "sqlite3_step() has another row ready");
    for (const auto& [code, message] : {std::pair(-3, "Handle is NULL"), {-1, "Undefined error"}})
        EXPECT_EQ(databaseError(code).message, message);
    EXPECT_EQ(number(db, "SELECT count(*) FROM sqlite_master WHERE name = 'b'"), 0);
    EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 1);
    // Creating b works only because the earlier batch left nothing behind. The two inserted rows
    // are counted, the CREATE TABLE is not.
    EXPECT_EQ(db.execBatchUpdate("CREATE TABLE b(x);INSERT INTO b VALUES(1),(2)").changeCount, 2);
}

TEST_F(UlvoDBTest, WaitingUpdatesShareATransaction) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x UNIQUE)")), 0);
    // An unfinished result set holds back updates, so the ones below pile up until rows is closed.
    auto rows = db.execQuery("SELECT 1").resultSet;
    ASSERT_TRUE(rows.next());

    std::mutex mutex;
    std::vector<int> finished;
    std::vector<int> failed;
    std::counting_semaphore<3> done(0);
    // The second 7 breaks UNIQUE. It alone has to fail, although it shares a transaction with the
    // updates before and after it.
    const int values[] = {7, 7, 8};
    for (int i = 0; i < 3; ++i)
        db.execUpdate("INSERT INTO t VALUES(?)", {values[i]}, [&, i](const UlvoDBExecResult& result) {
            const std::lock_guard lock(mutex);
            finished.push_back(i);
            if (result.error)
                failed.push_back(i);
            done.release();
        });
    // This form of execUpdate waits for its result, so it needs a thread of its own: here it would
    // block the thread that still has to close rows.
    std::thread other([&] { EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(9)")), 0); });
    EXPECT_FALSE(done.try_acquire_for(std::chrono::milliseconds(50)));

    // Read while the updates are still held back, so the difference covers just their writes.
    const int before = FaultyDisk::writeCount();
    rows.close();
    // All three callbacks have to be done before the lists are read, since they fill these locals.
    for (int i = 0; i < 3; ++i)
        done.acquire();
    other.join();
    EXPECT_THAT(finished, ElementsAre(0, 1, 2));
    EXPECT_THAT(failed, ElementsAre(1));
    // The values 7, 8 and 9, without the second 7.
    EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 3);
    EXPECT_LE(FaultyDisk::writeCount() - before, 8); // two pages, each a frame, and at most one update apart
}

TEST_F(UlvoDBTest, TransactionBelongsToItsThread) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
    // Declared outside the transaction on purpose: the destructor of a future from std::async
    // waits for its task. Inside the lambda it would wait for an update that itself waits for this
    // transaction to end.
    std::future<UlvoDBExecResult> stranger;
    UlvoDBResultSet escaped;
    const auto result = db.inTransaction([&](UlvoDB& inner, bool& rollback) {
        EXPECT_EQ(codeOf(inner.execUpdate("INSERT INTO t VALUES('mine')")), 0);
        // Goes through db on another thread, so it has to wait until the transaction is over; the
        // timeout below shows that it does.
        stranger =
            std::async(std::launch::async, [&] { return db.execUpdate("INSERT INTO t VALUES('other')"); });
        EXPECT_EQ(stranger.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
        // On the thread that owns the transaction, even the outer handle is recognised as being
        // inside it. The call is refused with -6 and its function does not run.
        EXPECT_EQ(codeOf(db.inTransaction([](UlvoDB&, bool&) { ADD_FAILURE(); })), -6);
        EXPECT_EQ(number(inner, "SELECT count(*) FROM t"), 1);
        escaped = inner.execQuery("SELECT * FROM t").resultSet;
        EXPECT_TRUE(escaped.next());
        rollback = true;
    });
    // A rollback that was asked for counts as success.
    EXPECT_EQ(codeOf(result), 0);
    EXPECT_EQ(codeOf(stranger.get()), 0);
    // The result set had a row within the transaction but ends with it, so using it afterwards
    // yields nothing.
    EXPECT_FALSE(escaped.next());
    auto rows = db.execQuery("SELECT x FROM t").resultSet;
    ASSERT_TRUE(rows.next());
    // The rollback removed 'mine', and the update that had waited ran afterwards on its own.
    EXPECT_EQ(rows.stringForColumnIndex(0), u"other");
    EXPECT_FALSE(rows.next());
}

TEST_F(UlvoDBTest, ACallbackReadsAllRowsOfATransactionsQuery) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE t(x);WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT "
                                        "i + 1 FROM n WHERE i < 2000) INSERT INTO t SELECT i FROM n")),
              0);
    for (int round = 0; round < 20; ++round) {
        int rows = 0;
        UlvoDBResultSet escaped;
        const auto result = db.inTransaction([&](UlvoDB& open, bool&) {
            // The local count is compared right after this call, so the callback has to be
            // finished with all 2000 rows when execQuery returns.
            open.execQuery("SELECT x FROM t", {}, [&](const UlvoDBExecResult& answer) {
                for (auto all = answer.resultSet; all.next();)
                    ++rows;
            });
            EXPECT_EQ(rows, 2000);
            // Carries the result set out of its callback. It is closed by then, even though the
            // transaction is still open, so it gives no rows.
            open.execQuery("SELECT x FROM t", {},
                           [&](const UlvoDBExecResult& answer) { escaped = answer.resultSet; });
            EXPECT_FALSE(escaped.next());
        });
        EXPECT_EQ(codeOf(result), 0);
    }
}

TEST_F(UlvoDBTest, ADetachedDatabaseStaysAway) {
    const QString other = folder_.filePath("other.sqlite");
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("ATTACH ? AS other", {other})), 0);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE other.t(x)")), 0);
    EXPECT_EQ(codeOf(db.execUpdate("DETACH other")), 0);
    ASSERT_TRUE(QFile::remove(other));
    // Keeps one connection busy, so that the query on the other thread has to open a new one.
    // Attaching the detached file again there would create it anew, which the last line would
    // notice.
    auto rows = db.execQuery("SELECT 1").resultSet;
    ASSERT_TRUE(rows.next());
    EXPECT_EQ(std::async(std::launch::async, [&] { return number(db, "SELECT 5"); }).get(), 5);
    EXPECT_FALSE(QFile::exists(other));
}

TEST_F(UlvoDBDeathTest, AnInterruptedRepairIsFinishedFirst) {
    FaultyDisk::runInProcesses(1, [&](int) {
        UlvoDB db(path_, 1);
        EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE t(x);INSERT INTO t VALUES(1)")), 0);
        // Leaves without running destructors, so the database is not closed properly and its last
        // changes stay in the log. The exit code carries failed expectations to the parent.
        _exit(testing::Test::HasFailure()); // its log stays
    });
    // Puts a finished rebuilt database beside the original, as a repair that stopped before
    // exchanging the two would leave it.
    EXPECT_EQ(
        codeOf(UlvoDB(path_ + ".rebuilt", 1).execBatchUpdate("CREATE TABLE t(x);INSERT INTO t VALUES(7)")),
        0);
    // The 7 comes from the rebuilt file, the 1 stood in the old one. The old log has to be moved
    // aside with its database, since applying it to the new file would mix pages of both.
    EXPECT_EQ(number(UlvoDB(path_, 1), "SELECT x FROM t"), 7);
    EXPECT_TRUE(QFile::exists(path_ + ".bad-wal"));
    EXPECT_FALSE(QFile::exists(path_ + ".rebuilt"));
}

TEST_F(UlvoDBTest, WhatStandsBetweenDamagedPagesIsKept) {
    constexpr int pageSize = 4096;
    EXPECT_EQ(codeOf(UlvoDB(path_, 1).execBatchUpdate(
                  "CREATE TABLE t(id INTEGER PRIMARY KEY, x);"
                  "WITH n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 300) "
                  "INSERT INTO t SELECT i, randomblob(300) FROM n")),
              0);
    QFile file(path_);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    // Overwrites three pages at zero-based positions. 300 blobs of 300 bytes are 90000 bytes, so
    // even the last position, 20 * 4096 = 81920, lies inside the file.
    for (const int page : {5, 12, 20}) {
        file.seek(page * pageSize);
        file.write(QByteArray(pageSize, 'x'));
    }
    // Writes out what QFile still buffers, before the rebuild reads the file.
    file.close();
    ASSERT_EQ(rebuildDatabase(path_, 1, {}), 0);
    // A page holds at most 4096 / 300 rows, so three lost pages cost no more than 3 * 4096 / 300 =
    // 40 rows, and at least 260 have to remain.
    EXPECT_GE(number(UlvoDB(path_, 1), "SELECT count(*) FROM t"), 300 - 3 * pageSize / 300);
}

TEST_F(UlvoDBTest, ReadersRunSideBySide) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(UlvoDB(folder_.filePath("old.sqlite"), 1)
                         .execBatchUpdate("CREATE TABLE song(x);INSERT INTO song VALUES(5)")),
              0);
    ASSERT_EQ(codeOf(db.execUpdate("  ATTACH ? AS old", {folder_.filePath("old.sqlite")})), 0);
    // Occupies one connection until the end of the test, which makes the query below open a second
    // one.
    auto rows = db.execQuery("SELECT 1").resultSet;
    ASSERT_TRUE(rows.next());
    // On a connection of its own, which knows the attached database too.
    EXPECT_EQ(std::async(std::launch::async, [&] { return number(db, "SELECT x FROM old.song"); }).get(), 5);
    EXPECT_EQ(db.connectionCount() + db.extConnectionCount(), 2u);
#ifdef NDEBUG
    // This thread still holds rows, so waiting for them to close would never end; the call reports
    // misuse instead.
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), SQLITE_MISUSE);
#endif
}

TEST_F(UlvoDBTest, FullDiskIsNoSuccess) {
    for (const QString& key : {u""_s, u"a key of some length"_s}) {
        QFile::remove(path_);
        UlvoDB db(path_, 1, key);
        EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
        // With pages of 4096 bytes the blob spans more than two of them, so the insert needs
        // several writes.
        const auto insert = [](UlvoDB& database) {
            return database.execUpdate("INSERT INTO t VALUES(randomblob(9000))");
        };
        const auto transaction = [&] {
            // The result of the insert is dropped, so the failure has to show in the result of the
            // transaction itself.
            return db.inTransaction([&](UlvoDB& inner, bool&) { std::ignore = insert(inner); });
        };

        FaultyDisk::fillUpAfter(1);
        EXPECT_EQ(codeOf(transaction()), SQLITE_FULL);
        EXPECT_EQ(codeOf(db.execBatchUpdate("INSERT INTO t VALUES(1)")), SQLITE_FULL);
        EXPECT_EQ(codeOf(insert(db)), SQLITE_FULL);

        auto rows = db.execQuery("SELECT 1").resultSet;
        std::vector<std::future<UlvoDBExecResult>> waiting;
        // With rows open the inserts can queue up and run together. Every caller has to learn of
        // the failure, not just the one whose update ran into it.
        for (int i = 0; i < 3; ++i)
            waiting.push_back(std::async(std::launch::async, [&] { return insert(db); }));
        rows.close();
        for (auto& result : waiting)
            EXPECT_EQ(codeOf(result.get()), SQLITE_FULL);

        FaultyDisk::empty();
        // The same handle works again once there is room, and none of the failed inserts left a
        // row.
        EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 0);
        EXPECT_EQ(codeOf(transaction()), 0);
        EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 1);
    }
}

TEST_F(UlvoDBTest, FullDiskStillGivesWhatItHolds) {
    for (const QString& key : {u""_s, u"a key of some length"_s}) {
        QFile::remove(path_);
        EXPECT_EQ(codeOf(UlvoDB(path_, 1, key).execBatchUpdate("CREATE TABLE t(x);INSERT INTO t VALUES(5)")),
                  0);
        for (const bool hasLog : {true, false}) { // a repaired file has none yet
            std::optional<LQError> error;
            const QString mode = hasLog ? u"wal"_s : u"delete"_s;
            EXPECT_EQ(CipherDatabase::open(path_, 1, key.toUtf8(), error)->pragma("journal_mode=" + mode),
                      mode);
            // From here on no write is possible, so opening and reading must manage without one.
            FaultyDisk::fillUpAfter(0);
            UlvoDB db(path_, 1, key);
            EXPECT_EQ(number(db, "SELECT x FROM t"), 5);
            EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(6)")), SQLITE_FULL);
            FaultyDisk::empty();
            EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(6)")), 0);
        }
        UlvoDB db(path_, 1, key);
        auto rows = db.execQuery("SELECT x FROM t").resultSet;
        auto second = std::async(std::launch::async, [&] { return number(db, "SELECT count(*) FROM t"); });
        rows.close();
        // The 5 from the start and one 6 from each of the two journal modes; the inserts on the
        // full disk added nothing.
        EXPECT_EQ(second.get(), 3);
    }
}

TEST_F(UlvoDBTest, ReadsWhereNothingCanBeWritten) {
    for (const QString& key : {u""_s, u"a key of some length"_s}) {
        QFile::remove(path_);
        EXPECT_EQ(codeOf(UlvoDB(path_, 1, key).execBatchUpdate("CREATE TABLE t(x);INSERT INTO t VALUES(5)")),
                  0);
        // The mask covers the permissions of group and others, so only the owner may have access
        // to the file.
        EXPECT_EQ(QFile::permissions(path_) & 0x77, 0);
        FaultyDisk::setReadOnly(true);
        UlvoDB db(path_, 1, key);
        EXPECT_EQ(number(db, "SELECT x FROM t"), 5);
        EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(6)")), SQLITE_READONLY);
        EXPECT_FALSE(UlvoDB(folder_.filePath("new.sqlite"), 1).isOpen());
        // The next round removes the file and creates it anew, which needs a writable disk.
        FaultyDisk::setReadOnly(false);
    }
}

TEST_F(UlvoDBDeathTest, ProcessesOpenANewFileAtOnce) {
    for (int round = 0; round < 20; ++round) {
        const QString file = folder_.filePath(QString::number(round));
        // Any of the six may come first, hence IF NOT EXISTS. A process that replaced or overwrote
        // the file of another would lose that one's row, and the count would fall below 6.
        FaultyDisk::runInProcesses(6, [&](int process) {
            UlvoDB db(file, 1);
            EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE IF NOT EXISTS t(x)")), 0);
            EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(?)", {process})), 0);
        });
        EXPECT_EQ(number(UlvoDB(file, 1), "SELECT count(*) FROM t"), 6);
    }
}

// A second client starts when the first one hangs.
TEST_F(UlvoDBDeathTest, AProcessThatKeepsAFileOpenShutsNobodyOut) {
    // The processes share no memory, so each reports its finished insert by creating a file named
    // after its number.
    const auto sign = [&](int process) { return folder_.filePath(QString::number(process)); };
    const auto waitFor = [&](int process) {
        while (!QFile::exists(sign(process)))
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
    };
    FaultyDisk::runInProcesses(2, [&](int process) {
        if (process == 1)
            waitFor(0);
        UlvoDB db(path_, 1);
        EXPECT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE IF NOT EXISTS t(x)")), 0);
        EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(?)", {process})), 0);
        EXPECT_TRUE(QFile(sign(process)).open(QFile::WriteOnly));
        // Process 0 keeps its handle open until process 1 has written. Since process 1 starts only
        // after the sign of process 0, its whole work falls into that time.
        if (process == 0)
            waitFor(1);
    });
    EXPECT_EQ(number(UlvoDB(path_, 1), "SELECT count(*) FROM t"), 2);
}

TEST_F(UlvoDBTest, NewFileIsNotTakenForADeletedOne) {
    UlvoDB old(path_, 1);
    EXPECT_EQ(codeOf(old.execUpdate("CREATE TABLE t(x)")), 0);
    // Removed while old is still open, so the next handle on the same path has to create new files
    // and not share the connections of old.
    for (const char* end : {"", "-wal", "-shm"})
        QFile::remove(path_ + end);
    {
        UlvoDB fresh(path_, 1);
        ASSERT_EQ(codeOf(fresh.execUpdate("CREATE TABLE t(x)")), 0);
        ASSERT_EQ(codeOf(fresh.execUpdate("INSERT INTO t VALUES(1)")), 0);
        // Closes the old handle while the new one is in use. This must not touch the log of the
        // new file, which may still hold the row.
        old = {};
    }
    EXPECT_EQ(number(UlvoDB(path_, 1), "SELECT x FROM t"), 1);
}

TEST_F(UlvoDBTest, WorkersThatWaitLeaveRoomForOthers) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
    constexpr int tasks = 200; // more than there are workers
    std::counting_semaphore<tasks> done(0);
    // Each task blocks its worker in the second update. If updates needed a free worker of the
    // same pool to go on, none would be left and done would never be released.
    for (int i = 0; i < tasks; ++i)
        platform::runInBackground([&] {
            db.execUpdate("INSERT INTO t VALUES(1)", {}, {});
            EXPECT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(2)")), 0);
            done.release();
        });
    for (int i = 0; i < tasks; ++i)
        done.acquire();
    // Nobody waits for the result of the first update, but it is queued before the second, so both
    // of each task are counted: 2 * 200 = 400.
    EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 2 * tasks);
}

#ifdef NDEBUG
TEST_F(UlvoDBTest, CallbackMustNotWait) {
    UlvoDB db(path_, 1);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(x)")), 0);
    std::promise<qint64> waiting;
    std::promise<qint64> queued;
    db.execQuery("SELECT 1", {}, [&](const UlvoDBExecResult&) {
        // A waiting update inside a callback is refused, while the one with a callback of its own
        // is merely queued and succeeds later.
        waiting.set_value(codeOf(db.execUpdate("INSERT INTO t VALUES(1)")));
        db.execUpdate("INSERT INTO t VALUES(1)", {},
                      [&](const UlvoDBExecResult& result) { queued.set_value(codeOf(result)); });
    });
    EXPECT_EQ(waiting.get_future().get(), SQLITE_MISUSE);
    EXPECT_EQ(queued.get_future().get(), 0);
}
#endif

TEST_F(UlvoDBTest, ConnectionsComeAndGoWhileOthersAsk) {
    UlvoDB db(path_, 1);
    ASSERT_EQ(codeOf(db.execBatchUpdate("CREATE TABLE t(x);INSERT INTO t VALUES(7)")), 0);
    // Chosen by round % 4, so each DETACH follows the ATTACH of the round before and frees the
    // name for the next one.
    const std::function<void()> changes[] = {
        [&] { EXPECT_EQ(db.setConnectionCount(1), 1u); },
        [&] { EXPECT_EQ(codeOf(db.execUpdate("PRAGMA rekey = 'another key'")), 0); },
        [&] { EXPECT_EQ(codeOf(db.execUpdate("ATTACH ':memory:' AS other")), 0); },
        [&] { EXPECT_EQ(codeOf(db.execUpdate("DETACH other")), 0); },
    };
    for (int round = 0; round < 100; ++round) {
        // Raised again in every round, because one of the changes lowers the count to 1.
        EXPECT_EQ(db.setConnectionCount(6), 6u);
        // Four readers and this thread, so that the change starts together with the queries.
        std::latch start(5);
        std::vector<std::thread> threads;
        for (int i = 0; i < 4; ++i)
            threads.emplace_back([&] {
                start.arrive_and_wait();
                EXPECT_EQ(number(db, "SELECT x FROM t"), 7);
            });
        start.arrive_and_wait();
        changes[round % 4]();
        for (std::thread& thread : threads)
            thread.join();
    }
}

TEST_F(UlvoDBTest, ManyThreadsLoseNothing) {
    UlvoDB db(path_, 1, u"a key of some length"_s);
    EXPECT_EQ(codeOf(db.execUpdate("CREATE TABLE t(thread, x)")), 0);
    std::vector<std::thread> threads;
    for (int thread = 0; thread < 8; ++thread)
        threads.emplace_back([&db, thread] {
            for (int i = 0; i < 100; ++i) {
                // Every tenth step inserts a row with -1 and rolls it back. Such a row must not be
                // seen by any later count.
                if (i % 10 == 0) {
                    const auto result = db.inTransaction([&](UlvoDB& inner, bool& rollback) {
                        EXPECT_EQ(codeOf(inner.execUpdate("INSERT INTO t VALUES(?, -1)", {thread})), 0);
                        rollback = true;
                    });
                    EXPECT_EQ(codeOf(result), 0);
                }
                ASSERT_EQ(codeOf(db.execUpdate("INSERT INTO t VALUES(?, ?)", {thread, i})), 0);
                // Each thread finds its own rows complete directly after its insert, whichever
                // connection answers: after step i there are i + 1 of them.
                ASSERT_EQ(number(db, u"SELECT count(*) FROM t WHERE thread = %1"_s.arg(thread)), i + 1);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
    // 8 threads with 100 rows each; the 80 rows that were rolled back do not count.
    EXPECT_EQ(number(db, "SELECT count(*) FROM t"), 800);
}

} // namespace
