#include "FaultyDisk.h"

#include "Storage/Cipher/CipherVfs.h"
#include "Storage/Cipher/PageCipher.h"
#include "Storage/Cipher/Rekey.h"

#include <cryptopp/modes.h>
#include <gmock/gmock.h>
#include <sqlite3.h>

#include <QFile>
#include <QTemporaryDir>

#include <sys/mman.h>

using namespace Qt::StringLiterals;

namespace {

const QByteArray key = "account_01234567-89AB";
const QByteArray otherKey = "settings_01234567";

// A connection below the client's own, with any page size and journal mode.
class Engine {
public:
    Engine(const QString& path, const QByteArray& password) {
        sqlite3_open_v2(path.toUtf8().constData(), &handle, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE,
                        CipherVfs::name());
        sqlite3_busy_timeout(handle, 20000);
        if (!password.isEmpty())
            CipherVfs::codec(handle)->setAll(std::make_shared<const PageKey>(password));
        run("PRAGMA temp_store=MEMORY");
    }
    ~Engine() { sqlite3_close(handle); }

    int run(const QByteArray& sql) {
        return sqlite3_exec(handle, sql.constData(), nullptr, nullptr, nullptr);
    }

    // The first column of the first row; the error text when there is none.
    std::string value(const QByteArray& sql) {
        std::string found;
        const int code = sqlite3_exec(
            handle, sql.constData(),
            [](void* result, int, char** columns, char**) {
                *static_cast<std::string*>(result) = columns[0] ? columns[0] : "NULL";
                return 0;
            },
            &found, nullptr);
        return code == SQLITE_OK ? found : sqlite3_errstr(code);
    }

    sqlite3* handle = nullptr;
};

QByteArray contents(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

// Reads the format without the code under test.
QByteArray decode(QByteArray file, const QByteArray& password) {
    CryptoPP::ECB_Mode<CryptoPP::AES>::Decryption aes;
    aes.SetKey(reinterpret_cast<const uchar*>(password.constData()), 16);
    const QByteArray header = file.mid(16, 8);
    file.replace(16, 8, file.mid(8, 8));
    const auto bytes = reinterpret_cast<uchar*>(file.data());
    aes.ProcessData(bytes, bytes, file.size());
    EXPECT_EQ(file.mid(16, 8), header);
    return file.replace(0, 16, QByteArray("SQLite format 3\0", 16));
}

class CipherTest : public testing::Test {
protected:
    QTemporaryDir folder_;
    QString path_ = folder_.filePath("test.sqlite");
};
using CipherDeathTest = CipherTest;

TEST_F(CipherTest, WritesTheStoredFormat) {
    const PageKey pageKey(key);
    QByteArray page(4096, '\0');
    page.replace(0, 24, QByteArray::fromHex("53514c69746520666f726d61742033000400020200402020"));
    const QByteArray plain = page;
    const auto bytes = reinterpret_cast<uchar*>(page.data());

    pageKey.encipher(1, bytes, page.size());
    EXPECT_EQ(page.left(32).toHex(), "9ea5d9d396c3fcb53925ee14d3154a250400020200402020179ca2396f3ecf84");
    EXPECT_EQ(page.mid(32, 16).toHex(), "dc5c96b2597975cbd88de9b3b918bfaf");
    EXPECT_EQ(page.right(16).toHex(), "dc5c96b2597975cbd88de9b3b918bfaf");
    pageKey.decipher(1, bytes, page.size());
    EXPECT_EQ(page, plain);
}

struct Layout {
    int pageSize;
    const char* journal;
};

class CipherLayoutDeathTest : public CipherTest, public testing::WithParamInterface<Layout> {};

INSTANTIATE_TEST_SUITE_P(Layouts, CipherLayoutDeathTest,
                         testing::Values(Layout{512, "DELETE"}, Layout{1024, "PERSIST"},
                                         Layout{4096, "TRUNCATE"}, Layout{65536, "DELETE"},
                                         Layout{512, "WAL"}, Layout{1024, "WAL"}, Layout{4096, "WAL"},
                                         Layout{65536, "WAL"}),
                         [](const auto& info) {
                             return std::string(info.param.journal) + std::to_string(info.param.pageSize);
                         });

// Every kind of work that moves pages: spilling, savepoints, rollbacks, frames
// written twice, VACUUM.
void work(const QString& path, const QByteArray& password, Layout layout) {
    Engine engine(path, password);
    ASSERT_EQ(engine.run("PRAGMA page_size=" + QByteArray::number(layout.pageSize) +
                         "; PRAGMA journal_mode=" + layout.journal + "; PRAGMA cache_size=5"),
              SQLITE_OK);
    ASSERT_EQ(engine.run(R"(
        CREATE TABLE song(id INTEGER PRIMARY KEY, name TEXT, cover BLOB);
        CREATE INDEX byName ON song(name);
        WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2000)
          INSERT INTO song SELECT i, 'song ' || i * 7919 % 2000, zeroblob(i % 300) FROM n;
        BEGIN;
        UPDATE song SET name = name || '!';
        SAVEPOINT inner;
        DELETE FROM song WHERE id % 2;
        ROLLBACK TO inner;
        UPDATE song SET name = name || '?' WHERE id % 3 = 0;
        COMMIT;
        BEGIN;
        UPDATE song SET name = 'lost';
        ROLLBACK;
        DELETE FROM song WHERE id > 1500;
        VACUUM;)"),
              SQLITE_OK);
}

TEST_P(CipherLayoutDeathTest, KeyedFileIsThePlainOneEnciphered) {
    const QString plainPath = folder_.filePath("plain.sqlite");
    work(path_, key, GetParam());
    work(plainPath, {}, GetParam());
    EXPECT_TRUE(decode(contents(path_), key) == contents(plainPath));
}

// How many transactions a process reported as stored before it died.
struct Progress {
    int* stored = static_cast<int*>(
        mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    ~Progress() { munmap(stored, sizeof(int)); }
};

TEST_P(CipherLayoutDeathTest, KilledWriterLosesNothingThatWasStored) {
    {
        Engine engine(path_, key);
        engine.run("PRAGMA page_size=" + QByteArray::number(GetParam().pageSize) +
                   "; PRAGMA journal_mode=" + GetParam().journal);
        ASSERT_EQ(engine.run("CREATE TABLE entry(batch, text); CREATE INDEX byText ON entry(text)"),
                  SQLITE_OK);
    }
    const Progress progress;
    const auto writeBatches = [&](int first) {
        Engine engine(path_, key);
        engine.run("PRAGMA cache_size=5");
        for (int batch = first; batch < first + 4; ++batch) {
            ASSERT_EQ(
                engine.run("BEGIN IMMEDIATE; WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n "
                           "WHERE i < 100) INSERT INTO entry SELECT " +
                           QByteArray::number(batch) +
                           ", hex(randomblob(100)) FROM n; UPDATE entry SET text = text || 'x'; "
                           "UPDATE entry SET text = substr(text, 2); COMMIT"),
                SQLITE_OK);
            ++*progress.stored;
        }
    };
    int kills = 0;
    for (int writes = 0, step = 1; writes < 3000; writes += step, step = step * 3 / 2 + 1) {
        *progress.stored = 0;
        std::string before;
        {
            Engine engine(path_, key);
            before = engine.value("SELECT coalesce(max(batch) + 1, 0) FROM entry");
        }
        const int first = std::stoi(before);
        kills += FaultyDisk::runAndKill(writes, [&] { writeBatches(first); });

        Engine engine(path_, key);
        const int batches = std::stoi(engine.value("SELECT coalesce(max(batch) + 1, 0) FROM entry"));
        // A commit may reach the disk just before it is reported.
        EXPECT_THAT(batches - first, testing::AnyOf(*progress.stored, *progress.stored + 1)) << writes;
        EXPECT_EQ(engine.value("SELECT count(*) FROM entry"), std::to_string(batches * 100)) << writes;
        EXPECT_EQ(engine.value("PRAGMA integrity_check"), "ok") << writes;
        engine.run("DELETE FROM entry WHERE batch < " + QByteArray::number(batches - 1));
        engine.run("UPDATE entry SET batch = 0");
    }
    EXPECT_GT(kills, 5);
}

struct KeyChange {
    const char* journal;
    QByteArray from;
    QByteArray to;
};

TEST_F(CipherDeathTest, KilledKeyChangeLeavesTheOldOrTheNewKey) {
    const KeyChange changes[] = {{"WAL", key, otherKey},    {"WAL", {}, key},    {"WAL", key, {}},
                                 {"DELETE", key, otherKey}, {"DELETE", {}, key}, {"DELETE", key, {}}};
    for (const KeyChange& change : changes) {
        int olds = 0;
        int news = 0;
        for (int writes = 0;; writes = writes * 5 / 4 + 1) {
            for (const char* end : {"", "-wal", "-shm", "-journal"})
                QFile::remove(path_ + end);
            {
                Engine engine(path_, change.from);
                engine.run(QByteArray("PRAGMA journal_mode=") + change.journal);
                ASSERT_EQ(
                    engine.run("CREATE TABLE t(x); WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 "
                               "FROM n WHERE i < 500) INSERT INTO t SELECT hex(randomblob(50)) FROM n"),
                    SQLITE_OK);
            }
            const bool killed = FaultyDisk::runAndKill(writes, [&] {
                Engine engine(path_, change.from);
                ASSERT_EQ(changePassword(engine.handle, change.to), SQLITE_OK);
                ASSERT_EQ(engine.run("INSERT INTO t VALUES('after')"), SQLITE_OK);
            });
            // The wrong key looks first, and must not harm what it can't read.
            const bool isNew = Engine(path_, change.to).value("SELECT count(*) >= 500 FROM t") == "1";
            const bool isOld = Engine(path_, change.from).value("SELECT count(*) >= 500 FROM t") == "1";
            EXPECT_NE(isOld, isNew) << change.journal << ' ' << writes;
            EXPECT_EQ(Engine(path_, isNew ? change.to : change.from).value("PRAGMA integrity_check"), "ok");
            (isNew ? news : olds)++;
            if (!killed)
                break;
        }
        EXPECT_GT(olds, 3);
        EXPECT_GT(news, 0);
    }
}

TEST_F(CipherTest, KeyChangeNeedsTheDatabaseForItself) {
    Engine engine(path_, key);
    engine.run("PRAGMA journal_mode=WAL; CREATE TABLE t(x); INSERT INTO t VALUES(1)");
    {
        Engine other(path_, key);
        ASSERT_EQ(other.run("BEGIN; SELECT * FROM t"), SQLITE_OK);
        sqlite3_busy_timeout(engine.handle, 10);
        EXPECT_EQ(changePassword(engine.handle, otherKey), SQLITE_BUSY);
        EXPECT_EQ(other.value("SELECT x FROM t"), "1");
    }
    EXPECT_EQ(changePassword(engine.handle, otherKey), SQLITE_OK);
    EXPECT_EQ(engine.run("INSERT INTO t VALUES(2)"), SQLITE_OK);
    EXPECT_EQ(Engine(path_, otherKey).value("SELECT sum(x) FROM t"), "3");
}

TEST_F(CipherDeathTest, WrongKeyIsRefusedAndHarmsNothing) {
    for (const QByteArray& right : {key, QByteArray()}) {
        QFile::remove(path_);
        // The process ends without closing: the log still holds everything.
        FaultyDisk::runInProcesses(1, [&](int) {
            Engine engine(path_, right);
            engine.run("PRAGMA journal_mode=WAL; CREATE TABLE t(x); INSERT INTO t VALUES('kept')");
            _exit(0);
        });
        for (const QByteArray& wrong : {otherKey, right.isEmpty() ? key : QByteArray()})
            EXPECT_EQ(Engine(path_, wrong).run("SELECT * FROM t"), SQLITE_NOTADB);
        EXPECT_EQ(Engine(path_, right).value("SELECT x FROM t"), "kept");
    }
    // Only the first 16 bytes count.
    Engine(path_, {}).run("PRAGMA wal_checkpoint");
    Engine engine(path_, {});
    ASSERT_EQ(changePassword(engine.handle, "0123456789abcdef one"), SQLITE_OK);
    EXPECT_EQ(Engine(path_, "0123456789abcdef two").value("SELECT x FROM t"), "kept");
}

TEST_F(CipherDeathTest, ProcessesWriteAtOnce) {
    for (const char* journal : {"WAL", "DELETE"}) {
        QFile::remove(path_);
        {
            Engine engine(path_, key);
            engine.run(QByteArray("PRAGMA journal_mode=") + journal);
            ASSERT_EQ(engine.run("CREATE TABLE t(process, number, text)"), SQLITE_OK);
        }
        FaultyDisk::runInProcesses(3, [&](int process) {
            Engine engine(path_, key);
            engine.run("PRAGMA cache_size=5; PRAGMA wal_autocheckpoint=20");
            for (int i = 0; i < 60; ++i)
                ASSERT_EQ(engine.run("BEGIN IMMEDIATE; INSERT INTO t VALUES(" + QByteArray::number(process) +
                                     "," + QByteArray::number(i) + ",hex(randomblob(500))); COMMIT"),
                          SQLITE_OK);
            _exit(0);
        });
        Engine engine(path_, key);
        EXPECT_EQ(engine.value("SELECT count(DISTINCT process * 100 + number) FROM t"), "180") << journal;
        EXPECT_EQ(engine.value("PRAGMA integrity_check"), "ok") << journal;
    }
}

} // namespace
