/*
 * Tests the key-value storage in layers: named storages on top, below them a cache per module with
 * a memory front, an SQLite store and a file store, and beside them the performance logger and the
 * config service. Many tests look past the interface, by raw SQL, at the bytes on the disk or by
 * counting writes. Tests marked DISABLED_ are bodies that a partner test runs in a process of its
 * own, where nothing is in memory yet. No fixture cleans up: tests keep apart by using module
 * names of their own.
 */
#include "Storage/LQConfigService.h"
#include "Storage/LQStorage.h"

#include "Storage/Module/CleaningOrder.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Storage/Module/UVFSCacheUtility.h"
#include "Storage/Module/UVFSDatabaseManager.h"
#include "Storage/Module/UVFSSQLiteStore.h"
#include "Storage/Performance/UVFSAdapterManager.h"

#include "FaultyDisk.h"
#include "TestHome.h"
#include "platform/NotificationCenter.h"

#include <gmock/gmock.h>
#include <sqlite3.h>

#include <QApplication>
#include <QDirIterator>
#include <QThread>

#include <future>

using namespace Qt::StringLiterals;

namespace {

// Everything that lies below a folder, in one piece.
QByteArray allBytesBelow(const QString& folder) {
    // Holds contents without file names, so a new empty file would not show in a comparison.
    // Hidden files and subfolders are included.
    QByteArray bytes;
    for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        bytes += file.readAll();
    }
    return bytes;
}

// Gives the first column of the first row. A missing row becomes the text "no row", which is a
// valid value, so callers can tell it from a column that is NULL.
QVariant inDatabase(const QString& module, const QString& sql) {
    auto rows =
        UVFSDatabaseManager::sharedManager().existingDatabaseForModule(module).execQuery(sql).resultSet;
    return rows.next() ? rows.objectForColumnIndex(0) : QVariant(u"no row"_s);
}

// Shared by the writing and the reading process; the search in the files below looks for a piece
// of it.
const QString token = u"the secret token of the session"_s;

// Runs in a new process, so the value has to come from the disk and be decrypted with a key found
// again there.
TEST(LQStorageTest, DISABLED_readToken) {
    EXPECT_EQ(LQStorage::securityStorageForName(u"account"_s).objectForKey(u"token"_s), token);
}

TEST(LQStorageTest, SecuredValuesAreNowhereInPlain) {
    auto account = LQStorage::securityStorageForName(u"account"_s);
    account.setObject(u"the first one"_s, u"token"_s);
    account.setObject(token, u"token"_s);
    // Invalid means that the row exists with a NULL value: the plain table knows the key but not
    // the secret. A missing row would give "no row" and fail here.
    EXPECT_FALSE(
        inDatabase(u"account"_s, u"select value from UVFS_KV_TABLE where key = 'token'"_s).isValid());
    EXPECT_EQ(inDatabase(u"account"_s, u"select encrypt from UVFS_KV_TABLE"_s), 1);

    const QString folder = UVFSCacheUtility::moduleCachePathForModule(u"account"_s);
    const QByteArray bytes = allBytesBelow(folder);
    // Keys are stored in plain. Finding this one proves that the search reaches the database files
    // at all; otherwise the next check would pass on an empty folder.
    EXPECT_TRUE(bytes.contains("token"));
    EXPECT_FALSE(bytes.contains("secret token"));
    // In QFile's permissions 0x70 stands for the group and 0x07 for others, so only the owner may
    // have access.
    EXPECT_EQ(QFileInfo(folder).permissions() & 0x77, 0);
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files))
        EXPECT_EQ(file.permissions() & 0x77, 0) << file.fileName().toStdString();
    TestHome::runInNewProcess("LQStorageTest.DISABLED_readToken");

    // The handle made before the removal stays usable: it finds nothing now, and its next write
    // lays the store anew.
    LQStorage::removeStorageForName(u"account"_s);
    EXPECT_FALSE(account.objectForKey(u"token"_s).isValid());
    EXPECT_FALSE(LQStorage::securityStorageForName(u"account"_s).objectForKey(u"token"_s).isValid());
    EXPECT_FALSE(QFileInfo::exists(folder));
    account.setObject(token, u"token"_s);
    TestHome::runInNewProcess("LQStorageTest.DISABLED_readToken");
}

TEST(LQStorageTest, DISABLED_writeAndDie) {
    auto settings = LQStorage::storageForName(u"settings"_s);
    settings.setObject(QVariantMap{{u"list"_s, QVariantList{1, 2.5, u"three"_s}}}, u"kept"_s);
    settings.setObject(5, u"removed"_s);
    // An invalid QVariant as the value removes the key. The removal has to survive the crash just
    // as the write does.
    settings.setObject({}, u"removed"_s);
    _exit(0); // nothing is closed, as after a crash
}

TEST(LQStorageTest, ValuesOutliveACrash) {
    TestHome::runInNewProcess("LQStorageTest.DISABLED_writeAndDie");
    auto settings = LQStorage::storageForName(u"settings"_s);
    EXPECT_EQ(settings.objectForKey(u"kept"_s), (QVariantMap{{u"list"_s, QVariantList{1, 2.5, u"three"_s}}}));
    EXPECT_FALSE(settings.objectForKey(u"removed"_s).isValid());
}

TEST(LQStorageTest, BadNamesReachNothing) {
    // A folder next to the cache root: this is what "../beside" would reach if the name were
    // simply joined to the path.
    const QString beside = UVFSCacheUtility::cacheRootDir() + "/../beside";
    QDir().mkpath(beside);
    // Some names are pieces of a path, while "unknown" and the empty one lead nowhere else but are
    // expected to be refused too.
    for (const QString& name : {u".."_s, u"."_s, u"a/b"_s, u"../beside"_s, u"unknown"_s, u""_s}) {
        auto storage = LQStorage::storageForName(name);
        // Covers the whole test home and not just the cache root, so that a write outside the root
        // would show. The comparison stands in EXPECT_TRUE, so a failure prints the name instead
        // of all the bytes.
        const QByteArray before = allBytesBelow(TestHome::path());
        storage.setObject(1, u"key"_s);
        LQStorage::removeStorageForName(name);
        EXPECT_FALSE(storage.objectForKey(u"key"_s).isValid());
        EXPECT_TRUE(allBytesBelow(TestHome::path()) == before) << name.toStdString();
        EXPECT_TRUE(QFileInfo::exists(beside));
    }
}

TEST(LQStorageTest, TellsWhetherAnObjectIsStored) {
    for (auto storage :
         {LQStorage::storageForName(u"told"_s), LQStorage::securityStorageForName(u"told"_s)}) {
        EXPECT_TRUE(storage.setObject({}, u"key"_s)); // never there
        EXPECT_TRUE(storage.setObject(1, u"key"_s));
        // From here on writes fail, until empty() makes room again. Neither storing nor removing
        // may then claim success.
        FaultyDisk::fillUpAfter(0);
        EXPECT_FALSE(storage.setObject(2, u"key"_s));
        EXPECT_FALSE(storage.setObject({}, u"key"_s)); // a token would outlive the sign-out
        FaultyDisk::empty();
        // The failures before must not have left the storage unusable: with room again, the same
        // removal succeeds.
        EXPECT_TRUE(storage.setObject({}, u"key"_s));
        EXPECT_FALSE(storage.objectForKey(u"key"_s).isValid());
    }
    EXPECT_TRUE(LQStorage::removeStorageForName(u"told"_s));
}

TEST(LQStorageTest, StoresSeveralObjectsOrNone) {
    for (auto storage :
         {LQStorage::storageForName(u"several"_s), LQStorage::securityStorageForName(u"several"_s)}) {
        EXPECT_TRUE(storage.setObjects({{u"a"_s, 1}, {u"b"_s, 2}, {u"c"_s, 3}}));
        const int before = FaultyDisk::writeCount();
        // An invalid value among the others removes its key in the same step, so c goes while a
        // and b change.
        EXPECT_TRUE(storage.setObjects({{u"a"_s, 4}, {u"b"_s, 5}, {u"c"_s, QVariant()}}));
        EXPECT_LE(FaultyDisk::writeCount() - before, 12); // of two databases: each page and its frame
        // A bare pointer cannot be stored, so the whole call has to fail: a stays 4 and does not
        // become 6.
        EXPECT_FALSE(storage.setObjects({{u"a"_s, 6}, {u"b"_s, QVariant::fromValue<void*>(&storage)}}));
        const auto cache = UVFSCacheManager::sharedManager().cacheForModule(u"several"_s);
        // Without this the reads below could be answered from memory and would say nothing about
        // the store.
        cache->forgetMemory();
        EXPECT_EQ(storage.objectForKey(u"a"_s), 4);
        EXPECT_EQ(storage.objectForKey(u"b"_s), 5);
        EXPECT_FALSE(storage.objectForKey(u"c"_s).isValid());
    }
}

TEST(LQStorageTest, AFirstReadWaitsForNobody) {
    LQStorage::storageForName(u"busy"_s).setObject(1, u"key"_s);
    const QString path = UVFSCacheUtility::sqliteCachePathForModule(u"busy"_s);
    // Another process writes.
    UlvoDB writer(path, 1);
    // The child runs inside the transaction, so the write lock is held for all of its first
    // opening and read. Opening a store that exists must therefore not depend on a write.
    const auto result = writer.inTransaction([](UlvoDB& db, bool&) {
        EXPECT_FALSE(db.execUpdate(u"update UVFS_KV_TABLE set time = 1"_s).error);
        TestHome::runInNewProcess("LQStorageTest.DISABLED_readBusy");
    });
    EXPECT_FALSE(result.error);
}

TEST(LQStorageTest, DISABLED_readBusy) {
    // The outcome travels as the exit status, because the process ends before the test framework
    // can return its own.
    EXPECT_EQ(LQStorage::storageForName(u"busy"_s).objectForKey(u"key"_s), 1);
    _exit(HasFailure()); // an orderly end would wait to store that it was read
}

TEST(LQStorageTest, StoreUnderALostKeyGivesWayToANewOne) {
    auto account = LQStorage::securityStorageForName(u"moved"_s);
    account.setObject(1, u"key"_s);
    const QString path = UVFSCacheUtility::encryptSqliteCachePathForModule(u"moved"_s);
    // As if the folder came from another machine.
    const QString other = UVFSCacheUtility::encryptSqliteCachePathForModule(u"other"_s);
    // This store has a key of its own, so its files put in the place of "moved" cannot be read
    // with the key known for that module.
    LQStorage::securityStorageForName(u"other"_s).setObject(2, u"key"_s);
    LQStorage::removeStorageForName(u"moved"_s);
    QDir().mkpath(QFileInfo(path).path());
    // The log goes along, since recent writes may still be there and not in the main file.
    for (const char* companion : {"", "-wal"})
        ASSERT_TRUE(QFile::copy(other + companion, path + companion));

    EXPECT_FALSE(account.objectForKey(u"key"_s).isValid());
    EXPECT_FALSE(QFileInfo::exists(path + ".bad")) << "perhaps it is only being looked at";
    // Writing is what moves the unreadable file aside to ".bad" and starts a new one; the read
    // before left it in place.
    account.setObject(3, u"key"_s);
    EXPECT_EQ(account.objectForKey(u"key"_s), 3);
    // Asks the SQLite cache itself as well, so that the new value is known to be in the new store.
    EXPECT_EQ(UVFSCacheManager::sharedManager()
                  .cacheForModule(u"moved"_s)
                  ->sqliteCache()
                  .objectForKey(u"key"_s, true),
              3);
    EXPECT_TRUE(QFileInfo::exists(path + ".bad"));
}

TEST(LQStorageTest, DamagedStoreGivesWayToANewOne) {
    const QString plain = UVFSCacheUtility::sqliteCachePathForModule(u"damaged"_s);
    const QString encrypted = UVFSCacheUtility::encryptSqliteCachePathForModule(u"damaged"_s);
    QDir().mkpath(QFileInfo(plain).path());
    // Gives the plain file a real header and a table, so that it still looks like a database after
    // the damage.
    EXPECT_FALSE(UlvoDB(plain, 1).execUpdate(u"create table t(x)"_s).error);
    for (const QString& path : {plain, encrypted}) {
        QFile file(path);
        // The encrypted file does not exist yet and is created here, so it is garbage from its
        // first byte. In the plain one, the 100 bytes of SQLite's header stay whole and the first
        // page behind them is broken.
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.seek(100); // behind the plain one's header
        file.write(QByteArray(1000, 'x'));
    }
    LQStorage::securityStorageForName(u"damaged"_s).setObject(1, u"key"_s);
    // Forces the read below to go to the stores that replaced the damaged ones.
    UVFSCacheManager::sharedManager().cacheForModule(u"damaged"_s)->forgetMemory();
    EXPECT_EQ(LQStorage::securityStorageForName(u"damaged"_s).objectForKey(u"key"_s), 1);
    EXPECT_TRUE(QFileInfo::exists(plain + ".bad"));
    EXPECT_TRUE(QFileInfo::exists(encrypted + ".bad"));
}

TEST(LQStorageTest, OneDamagedPageLosesOnlyItself) {
    constexpr int keys = 60;
    // Sixty such values fill many pages of 4096 bytes, so the loss of one page can be told from
    // the loss of all.
    const QString text(500, u'x');
    for (const bool secured : {false, true}) {
        const QString name = secured ? u"secrets"_s : u"plain"_s;
        auto storage = secured ? LQStorage::securityStorageForName(name) : LQStorage::storageForName(name);
        for (int i = 0; i < keys; ++i)
            ASSERT_TRUE(storage.setObject(text, QString::number(i)));
        auto& manager = UVFSDatabaseManager::sharedManager();
        UlvoDB db = secured ? manager.encryptDatabaseForModule(name) : manager.databaseForModule(name);
        const QString path = secured ? UVFSCacheUtility::encryptSqliteCachePathForModule(name)
                                     : UVFSCacheUtility::sqliteCachePathForModule(name);
        // Moves everything from the logs into the main files, so the *.sqlite files copied below
        // are complete alone. A secured value has a part in both databases, so both need it.
        for (UlvoDB each : {manager.databaseForModule(name), db})
            EXPECT_TRUE(each.execQuery(u"PRAGMA wal_checkpoint(TRUNCATE)"_s).resultSet.next());
        // Lets go of the test's own connection before the files under it are removed and replaced.
        db = {};
        std::map<QString, QByteArray> files;
        for (const QFileInfo& file : QDir(QFileInfo(path).path()).entryInfoList({u"*.sqlite"_s})) {
            QFile open(file.filePath());
            ASSERT_TRUE(open.open(QIODevice::ReadOnly));
            files[file.filePath()] = open.readAll();
        }
        // Lays the copied files afresh, damages only the tested one and counts the values that no
        // longer come back. It then writes an existing first and middle key and two new ones (0,
        // 30, 60, 61), because a damaged store must still take new values.
        const auto lostAfter = [&](const std::function<void(QByteArray&)>& damage) {
            EXPECT_TRUE(LQStorage::removeStorageForName(name));
            QDir().mkpath(QFileInfo(path).path());
            // Copies each entry, so the damage stays out of the kept bytes and does not add up
            // from one run to the next.
            for (auto [file, bytes] : files) {
                if (file == path)
                    damage(bytes);
                QFile open(file);
                EXPECT_TRUE(open.open(QIODevice::WriteOnly) && open.write(bytes) == bytes.size());
            }
            int lost = 0;
            for (int i = 0; i < keys; ++i)
                lost += storage.objectForKey(QString::number(i)) != text;
            for (const int key : {0, keys / 2, keys, keys + 1})
                EXPECT_TRUE(storage.setObject(key, QString::number(key)));
            return lost;
        };
        constexpr int pageSize = 4096;
        const int pages = int(files[path].size()) / pageSize;
        int lost = 0;
        // Each round ruins one page of an otherwise whole file, and the losses of all rounds are
        // added up.
        for (int page = 0; page < pages; ++page)
            lost += lostAfter([&](QByteArray& bytes) {
                // Fills the page with a pattern that differs from page to page: page 0 begins with
                // 0, 2, 9, 21.
                for (int i = 0; i < pageSize; ++i)
                    bytes[page * pageSize + i] = char(i * i * (page + 7) / 3);
            });
        // Two pages lead to all values, the others have each their own.
        EXPECT_LE(lost, 3 * keys);
        // Cutting off the last page may cost at most 60 / 4 = 15 values.
        EXPECT_LE(lostAfter([](QByteArray& bytes) { bytes.chop(pageSize); }), keys / 4)
            << "the end is missing";
        for (int byte = 0; byte < 100 && !secured; ++byte) { // of the header
            // SQLite keeps the user version in the bytes 60 to 63, highest first, so this is its
            // lowest byte.
            if (byte == 63)                                  // a later client's version is no damage
                continue;
            // The sum may wrap round, but adding 0x55 never leaves a byte as it was.
            const auto change = [&](QByteArray& bytes) { bytes[byte] = char(bytes[byte] + 0x55); };
            EXPECT_EQ(lostAfter(change), 0) << byte;
        }
        if (!secured) {
            // The bytes 28 to 31 hold the number of pages, highest first. Taking 2 from the last
            // one makes the header claim fewer pages than the file has.
            const auto forgetPages = [](QByteArray& bytes) { bytes[31] = char(bytes[31] - 2); };
            EXPECT_EQ(lostAfter(forgetPages), 0);
        }
    }
}

TEST(UVFSCacheTest, DeletedDatabaseLeavesNothingToTheNewOne) {
    UVFSCache cache(u"deleted"_s);
    cache.sqliteCache().setObject(1, u"old"_s, 0);
    ASSERT_TRUE(QFile::remove(UVFSCacheUtility::sqliteCachePathForModule(u"deleted"_s))); // not its log
    // The store was open when its file went. This write has to notice that and begin anew, without
    // letting the log left behind bring "old" back.
    cache.sqliteCache().setObject(2, u"new"_s, 0);
    cache.forgetMemory();
    EXPECT_FALSE(cache.sqliteCache().objectForKey(u"old"_s).isValid());
    EXPECT_EQ(cache.sqliteCache().objectForKey(u"new"_s), 2);
}

TEST(UVFSCacheTest, EvictedModuleStaysOne) {
    auto& manager = UVFSCacheManager::sharedManager();
    const auto first = manager.cacheForModule(u"A"_s);
    // Held weakly, so only the manager keeps it alive, while first keeps A alive from outside.
    std::weak_ptr<UVFSCache> second = manager.cacheForModule(u"B"_s);
    for (const char* name : {"C", "D", "E"})
        manager.cacheForModule(name);
    // Five modules (A to E) still fit. With F and G there are seven, and B has to go.
    EXPECT_FALSE(second.expired());
    for (const char* name : {"F", "G"})
        manager.cacheForModule(name);
    while (!second.expired())
        std::this_thread::yield(); // it goes on a thread of its own
    // A is older than B but still held here. What is written through the old pointer must be seen
    // by those who ask the manager again.
    first->sqliteCache().setObject(7, u"key"_s, 0);
    EXPECT_EQ(manager.cacheForModule(u"A"_s)->sqliteCache().objectForKey(u"key"_s), 7);
}

TEST(UVFSCacheTest, ReadingMakesAnEntryYounger) {
    {
        UVFSCache cache(u"read"_s);
        for (const char* key : {"a", "b", "c"})
            cache.sqliteCache().setObject(1, QString(key), 0);
        // Three quick writes could bear the same time. This sets 1097, 1098 and 1099 for a, b and
        // c, so a is clearly the oldest before it is read.
        EXPECT_FALSE(UVFSDatabaseManager::sharedManager()
                         .databaseForModule(u"read"_s)
                         .execUpdate(u"update UVFS_KV_TABLE set time = 1000 + unicode(key)"_s)
                         .error);
        // Makes the read reach the store, whose order is looked at below.
        cache.forgetMemory();
        cache.sqliteCache().objectForKey(u"a"_s);
    }
    // A new cache reads the order, after the end of the block has closed the first one. The time
    // of the last read must be in the database by then.
    EXPECT_THAT(UVFSCache(u"read"_s).sqliteCache().allKeys(), testing::ElementsAre(u"b", u"c", u"a"));
}

TEST(UVFSCacheTest, TrimsTheOldestButWhatIsNeverCleaned) {
    UVFSCache cache(u"trims"_s);
    UVFSObjectCache& values = cache.sqliteCache();
    const QString big(1000, u'x');
    for (int i = 0; i < 6; ++i)
        values.setObject(big, QString::number(i), i == 1 ? quint64(UVFSNeverCleaned) : 0);
    // Fixes the ages: the keys 0 to 5 get the times 1000 to 1005, so 0 is the oldest.
    EXPECT_FALSE(UVFSDatabaseManager::sharedManager()
                     .databaseForModule(u"trims"_s)
                     .execUpdate(u"update UVFS_KV_TABLE set time = 1000 + key"_s)
                     .error);
    EXPECT_GT(values.totalByte(), 6000u);
    // Each entry takes a little over 1000 bytes. Going from the oldest, 0 leaves, 1 is passed over
    // and 2 leaves; the four that remain fit into 4500.
    values.trimToBytes(4500);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1", u"3", u"4", u"5"));
    values.trimToCount(3);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1", u"4", u"5"));
    // The times 1004 and 1005 are far in the past, so 4 and 5 go. Entry 1 is as old but never
    // cleaned.
    values.trimToTime(10);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1"));
    // A span reaching back beyond the beginning of time must be taken without harm.
    values.trimToTime(1e12);
    // An explicit removal of everything also takes the entry that trimming has to spare.
    values.removeAllObjects();
    EXPECT_EQ(values.totalCount(), 0u);
}

TEST(UVFSCacheTest, CleansWhatAnEarlierClientLeft) {
    const QString path = UVFSCacheUtility::sqliteCachePathForModule(u"earlier"_s);
    QDir().mkpath(QFileInfo(path).path());
    // Laid by hand before the manager first opens the module. The entry has to be found although
    // no cache has been made for it in this process.
    const auto earlier = UlvoDB(path, 1).execBatchUpdate(
        u"create table UVFS_KV_TABLE (key text, value blob, encrypt integer, size integer, time integer, "
        "extended_data blob, primary key(key));"
        "insert into UVFS_KV_TABLE values ('old', 'x', 0, 1, 1, null)"_s);
    EXPECT_FALSE(earlier.error);
    EXPECT_EQ(CleaningOrder::entriesOf(u"earlier"_s).size(), 1u);
}

TEST(UVFSCacheTest, NothingIsLeftOfDeletedFolders) {
    UVFSCache cache(u"halves"_s);
    cache.fileCache().setObject(1, u"key"_s, 0);
    cache.sqliteCache().setObject(1, u"secret"_s, UVFSEncrypted);
    cache.forgetMemory();
    ASSERT_TRUE(QDir(UVFSCacheUtility::fileCacheDirPathForModule(u"halves"_s)).removeRecursively());
    // The folder vanished behind the cache's back. Both numbers must drop to 0, so neither may
    // come from an earlier count.
    EXPECT_EQ(cache.fileCache().totalCount() + cache.fileCache().totalByte(), 0u);
    EXPECT_TRUE(cache.fileCache().allKeys().isEmpty());

    // Only the encrypted half goes; the plain database still lists the key. The store has to
    // answer "nothing there" and must not report an error.
    ASSERT_TRUE(QFile::remove(UVFSCacheUtility::encryptSqliteCachePathForModule(u"halves"_s)));
    std::optional<LQError> error;
    EXPECT_FALSE(UVFSSQLiteStore(u"halves"_s).dataForKey(u"secret"_s, error));
    EXPECT_FALSE(error);
}

TEST(UVFSCacheTest, FailedEncryptedWriteLeavesNoRow) {
    UVFSCache cache(u"broken"_s);
    // A folder in the database's place: nothing can be stored there.
    QDir().mkpath(UVFSCacheUtility::encryptSqliteCachePathForModule(u"broken"_s));
    // This write fails halfway. The plain database must not even be created, as a row there would
    // promise a value that was never stored; so the encrypted part has to be written first.
    cache.sqliteCache().setObject(1, u"key"_s, UVFSEncrypted);
    EXPECT_FALSE(QFileInfo::exists(UVFSCacheUtility::sqliteCachePathForModule(u"broken"_s)));
    EXPECT_FALSE(cache.sqliteCache().objectForKey(u"key"_s, true).isValid());
}

TEST(UVFSCacheTest, FrontAndStoreAgreeAfterARace) {
    UVFSCache cache(u"race"_s);
    std::vector<std::future<void>> threads;
    for (int thread = 0; thread < 4; ++thread)
        threads.push_back(std::async(std::launch::async, [&cache, thread] {
            for (int i = 0; i < 100; ++i) {
                // Every write has a value of its own: thread 2 stores 2037 in its round 37. The
                // flags alternate, so the entry keeps changing its kind as well.
                cache.sqliteCache().setObject(thread * 1000 + i, u"key"_s, i % 2);
                cache.forgetMemory();
                cache.sqliteCache().objectForKey(u"key"_s);
            }
        }));
    for (auto& thread : threads)
        thread.wait();
    EXPECT_TRUE(cache.sqliteCache().objectForKey(u"key"_s).isValid());
    // Any thread may win. What counts is that a slow read has not put an older value into the
    // memory front after a newer write.
    EXPECT_EQ(cache.sqliteCache().objectForKey(u"key"_s), cache.sqliteCache().objectForKey(u"key"_s, true));
}

TEST(UVFSCacheTest, BlocksHearResultsInOrder) {
    // The promises stand before the cache and so are destroyed after it, because blocks still
    // running may refer to them.
    std::promise<QVariant> value;
    std::promise<quint64> count;
    std::promise<void> trimmed;
    std::promise<bool> contained;
    UVFSCache cache(u"blocks"_s);
    UVFSObjectCache& files = cache.fileCache();
    files.setObject(7, u"a"_s, 0, {});
    files.setObject(8, u"b"_s, 0, {});
    // From here each answer shows the order: a is read as 7 before its removal, the count after it
    // is 1, and b is gone once the trim to 0 is done.
    files.objectForKey(u"a"_s, true, [&](const QVariant& object) { value.set_value(object); });
    files.removeObjectForKey(u"a"_s, {});
    files.totalCount([&](quint64 total) { count.set_value(total); });
    files.trimToCount(0, [&] { trimmed.set_value(); });
    files.containsObjectForKey(u"b"_s, [&](bool contains) { contained.set_value(contains); });
    EXPECT_EQ(value.get_future().get(), 7);
    EXPECT_EQ(count.get_future().get(), 1u);
    trimmed.get_future().get();
    EXPECT_FALSE(contained.get_future().get());
}

TEST(UVFSCacheTest, GoesInOneOfItsBlocks) {
    auto cache = std::make_shared<UVFSCache>(u"gone"_s);
    UVFSObjectCache& values = cache->sqliteCache();
    values.setObject(7, u"key"_s, 0);
    std::promise<void> start;
    std::promise<QVariant> value;
    // Keeps the queue busy and holds the cache. After the reset below, this block has the last
    // reference, so the cache is destroyed from within one of its own blocks. The future is shared
    // because a plain one cannot be copied along with the block.
    values.totalCount([cache, started = start.get_future().share()](quint64) { started.wait(); });
    values.objectForKey(u"key"_s, false, [&](const QVariant& object) { value.set_value(object); });
    cache.reset();
    start.set_value();
    // The request was still waiting when the cache went. Its block must be called all the same,
    // with an invalid value, or this would wait forever.
    EXPECT_FALSE(value.get_future().get().isValid());
}

// Writes down what it hears.
class TestLogger : public UVFSLoggerProtocol {
public:
    QStringList lines;
    void registerWithModule(const QString& module, const QString& point, const QStringList& measures,
                            const QStringList& dimensions) override {
        lines << u"%1 %2 %3 %4"_s.arg(module, point).arg(measures.size()).arg(dimensions.size());
    }
    void commitWithModule(const QString&, const QString& point, const QVariantMap& dimensions,
                          const QVariantMap& measures) override {
        lines << u"%1 %2 %3"_s.arg(point, dimensions[u"Operation"_s].toString(),
                                   dimensions[u"HitMemory"_s].toString());
        // Keeps just the latest commit, so a test has to look at it before the next operation.
        lastMeasures = measures;
    }
    void commitSuccessWithPage(const QString&, const QString& point, const QString& argument) override {
        lines << point + u" + "_s + argument;
    }
    void commitFailWithPage(const QString&, const QString& point, const QString& code, const QString&,
                            const QString& argument) override {
        // Code and argument follow each other without a gap: code -3002 for module m gives "-
        // -3002m".
        lines << point + u" - "_s + code + argument;
    }
    QVariantMap lastMeasures;
};

TEST(UVFSPerformanceLoggerTest, DISABLED_reports) { // in a process of its own: a logger stays
    const auto logger = std::make_shared<TestLogger>();
    UVFSAdapterManager::sharedManager().injectImp<UVFSLoggerProtocol>(logger);
    UVFSCache cache(u"m"_s);
    // Both flags together, so that the write also has a digest to compute and VerifyCost is above
    // 0.
    cache.fileCache().setObject(u"some text"_s, u"key"_s, UVFSDigest | UVFSEncrypted);
    // std::exchange empties the list while it is compared, so each step sees only its own lines.
    // The three registrations come with the first use, ahead of the write.
    EXPECT_THAT(std::exchange(logger->lines, {}),
                testing::ElementsAre(u"UlvoVfsSDK FileCache 11 3", u"UlvoVfsSDK LevelFileCache 11 3",
                                     u"UlvoVfsSDK SQLiteCache 11 3", u"FileCacheWrite + m",
                                     u"FileCache Write false"));
    EXPECT_EQ(logger->lastMeasures.size(), 10);
    EXPECT_GT(logger->lastMeasures[u"VerifyCost"_s].toDouble(), 0);
    EXPECT_GE(logger->lastMeasures[u"DiskCost"_s].toDouble(), logger->lastMeasures[u"IOCost"_s].toDouble());

    // The write left the value in memory, so this counts as a hit ("+", "true") although the entry
    // belongs to the file cache.
    cache.fileCache().objectForKey(u"key"_s);
    EXPECT_THAT(std::exchange(logger->lines, {}),
                testing::ElementsAre(u"MemoryCacheHitRate + m-FileMemoryCache", u"FileCacheRead + m",
                                     u"FileCache Read true"));
    // A key that is nowhere is neither a hit nor a failure, and nothing is reported.
    cache.sqliteCache().objectForKey(u"missing"_s);
    EXPECT_THAT(logger->lines, testing::IsEmpty());
    // Keeps the value out of memory, so the read below misses there and is answered by the store.
    cache.sqliteCache().setObject(1, u"key"_s, UVFSSkipMemory);
    logger->lines.clear();
    cache.sqliteCache().objectForKey(u"key"_s);
    EXPECT_THAT(logger->lines, testing::ElementsAre(u"MemoryCacheHitRate - m-SQLiteMemoryCache",
                                                    u"SQLiteCacheRead + m", u"SQLiteCache Read false"));
    EXPECT_EQ(logger->lastMeasures.size(), 8);
    logger->lines.clear();
    UVFSPerformanceLogger(UVFSPerformanceLogger::SQLiteCache, u"m"_s).didFail(false, {{}, -3002, {}, {}});
    EXPECT_THAT(logger->lines, testing::ElementsAre(u"SQLiteCacheWrite - -3002m"));
}

TEST(UVFSPerformanceLoggerTest, ReportsToTheRegisteredLogger) {
    TestHome::runInNewProcess("UVFSPerformanceLoggerTest.DISABLED_reports");
}

TEST(UVFSMemoryCacheTest, TellsWhatLeaves) {
    QList<QVariantMap> left;
    {
        UVFSMemoryCache cache;
        cache.registerTrimBlock([&](const QVariantMap& objects) { left << objects; });
        for (const char* key : {"a", "b", "c", "d"})
            cache.setObject(1, QString(key));
        // Replacing a value is not reported as leaving, but it makes a the youngest entry.
        cache.setObject(2, u"a"_s);
        cache.removeObjectForKey(u"missing"_s);
        cache.removeObjectForKey(u"b"_s);
        // Only a stays, as the last one written. c and d leave together and are reported in one
        // call.
        cache.trimToCount(1);
        // From here nothing is heard, so neither the removal of a nor the end of the cache adds to
        // the list.
        cache.unregisterTrimBlock();
        cache.removeAllObjects();
    }
    EXPECT_THAT(left, testing::ElementsAre(QVariantMap{{u"b"_s, 1}}, QVariantMap{{u"c"_s, 1}, {u"d"_s, 1}}));
}

TEST(UVFSMemoryCacheTest, KeepsWhatWasUsedLast) {
    UVFSMemoryCache cache;
    for (int i = 0; i < 100; ++i)
        cache.setObject(i, QString::number(i));
    // Reading makes 0 young again, while merely asking whether 1 is there does not. So 1 is the
    // oldest when the 101st entry pushes one out.
    EXPECT_EQ(cache.objectForKey(u"0"_s), 0);
    cache.containsObjectForKey(u"1"_s);
    cache.setObject(100, u"100"_s);
    EXPECT_TRUE(cache.containsObjectForKey(u"0"_s));
    EXPECT_FALSE(cache.containsObjectForKey(u"1"_s));

    // A replaced entry gives back its old size: the total is 10 and not 1010, as the others were
    // stored without a size.
    cache.setObject(1, u"0"_s, 1000);
    cache.setObject(1, u"0"_s, 10);
    EXPECT_EQ(cache.totalBytes(), 10u);
    // A lower limit does not trim by itself; the count stays at 100 until something is stored.
    cache.setCountLimit(10);
    EXPECT_EQ(cache.totalCount(), 100u);
    cache.setObject({}, u"0"_s);
    // An entry of 2 MiB (2,097,152 bytes) is too large for the cache: everything leaves, the new
    // entry included.
    cache.setObject(1, u"big"_s, 2 << 20);
    EXPECT_EQ(cache.totalCount(), 0u);
    EXPECT_EQ(cache.totalBytes(), 0u);
}

// With a main event loop.
class TestApplication {
public:
    QApplication* operator->() { return &application_; }

private:
    // Exists for its side effect. Members are initialised in the order they are declared, so the
    // variable is set before QApplication chooses its platform.
    const bool needsNoDisplay_ = qputenv("QT_QPA_PLATFORM", "offscreen");
    // QApplication keeps a reference to the count and uses the arguments for as long as it lives,
    // so these members stand before it and are destroyed after it.
    int count_ = 1;
    char name_[5] = "test";
    char* arguments_[2] = {name_, nullptr};
    QApplication application_{count_, arguments_};
};

TEST(UVFSCacheTest, ClearsAll) {
    TestApplication application;
    QObject observer;
    // Atomic, so the block may set it from another thread.
    std::atomic<bool> asked = false;
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(&observer, u"VNClearCacheNotification"_s, [&](const auto&) { asked = true; });
    center.addObserver(&observer, u"NOTIFICATION_DID_FINISH_CLEAR_ALL_CACHE"_s,
                       [&](const auto&) { QCoreApplication::quit(); });
    LQStorage::storageForName(u"VNAVPlayer"_s).setObject(1, u"key"_s);
    UVFSCacheManager::sharedManager().clearCache();
    // Returns when the second observer hears that the clearing is done and quits the loop; without
    // that notification the test would hang here.
    QCoreApplication::exec();
    EXPECT_TRUE(asked);
    EXPECT_FALSE(UVFSCacheManager::sharedManager().cacheExistForModule(u"VNAVPlayer"_s));
}

TEST(LQConfigServiceTest, DISABLED_moveSlider) {
    // Counted over the whole test: 1001 changes have to cost fewer than 1000 writes, yet each
    // value must be readable at once.
    const int before = FaultyDisk::writeCount();
    for (int i = 0; i <= 1000; ++i) {
        LQConfigService::setConfig(i, u"slider"_s, false);
        EXPECT_EQ(LQConfigService::configForKey(u"slider"_s), i);
    }
    EXPECT_EQ(LQConfigService::storage().objectForKey(u"slider"_s), 1000);
    EXPECT_LT(FaultyDisk::writeCount() - before, 1000) << "not each step is written";
}

TEST(LQConfigServiceTest, ASliderWaitsForNoDiskAndEndsWhereItWas) {
    TestHome::runInNewProcess("LQConfigServiceTest.DISABLED_moveSlider");
    // Read after the other process has ended in an orderly way, so the last value must have
    // reached the disk even if its write was still waiting.
    EXPECT_EQ(LQConfigService::configForKey(u"slider"_s), 1000);
}

TEST(LQConfigServiceTest, AnnouncesChangesOnTheMainThread) {
    TestApplication application;
    QObject observer;
    QList<QVariant> seen;
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, u"LQConfigService.closeFeature"_s, [&](const platform::Notification&) {
            EXPECT_EQ(QThread::currentThread(), application->thread());
            seen << LQConfigService::configForKey(u"closeFeature"_s);
        });
    // On the main thread the observer is called before setConfig returns; no event has to be
    // processed for it.
    LQConfigService::setConfig(1, u"closeFeature"_s);
    EXPECT_THAT(seen, testing::ElementsAre(1));
    // With false as the last argument the value changes silently, so 2 is never seen.
    LQConfigService::setConfig(2, u"closeFeature"_s, false);
    // Set from another thread, the change is only queued for the main one. The list still has one
    // entry until processEvents() delivers the second, and the observer then reads 3.
    std::async(std::launch::async, [] { LQConfigService::setConfig(3, u"closeFeature"_s); }).wait();
    EXPECT_EQ(seen.size(), 1);
    application->processEvents();
    EXPECT_THAT(seen, testing::ElementsAre(1, 3));
}

} // namespace
