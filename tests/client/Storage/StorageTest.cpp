#include "LQConfigService.h"
#include "LQStorage.h"

#include "Module/UVFSCacheManager.h"
#include "Module/UVFSCacheUtility.h"
#include "Module/UVFSDatabaseManager.h"

#include "NotificationCenter.h"
#include "TestHome.h"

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
    QByteArray bytes;
    for (QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        bytes += file.readAll();
    }
    return bytes;
}

QVariant inDatabase(const QString& module, const QString& sql) {
    auto rows =
        UVFSDatabaseManager::sharedManager().existingDatabaseForModule(module).execQuery(sql).resultSet;
    return rows.next() ? rows.objectForColumnIndex(0) : QVariant(u"no row"_s);
}

const QString token = u"the secret token of the session"_s;

TEST(LQStorageTest, DISABLED_readToken) {
    EXPECT_EQ(LQStorage::securityStorageForName(u"account"_s).objectForKey(u"token"_s), token);
}

TEST(LQStorageTest, SecuredValuesAreNowhereInPlain) {
    auto account = LQStorage::securityStorageForName(u"account"_s);
    account.setObject(u"the first one"_s, u"token"_s);
    account.setObject(token, u"token"_s);
    EXPECT_FALSE(
        inDatabase(u"account"_s, u"select value from UVFS_KV_TABLE where key = 'token'"_s).isValid());
    EXPECT_EQ(inDatabase(u"account"_s, u"select encrypt from UVFS_KV_TABLE"_s), 1);

    const QString folder = UVFSCacheUtility::moduleCachePathForModule(u"account"_s);
    const QByteArray bytes = allBytesBelow(folder);
    EXPECT_TRUE(bytes.contains("token"));
    EXPECT_FALSE(bytes.contains("secret token"));
    EXPECT_EQ(QFileInfo(folder).permissions() & 0x77, 0);
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files))
        EXPECT_EQ(file.permissions() & 0x77, 0) << file.fileName().toStdString();
    TestHome::runInNewProcess("LQStorageTest.DISABLED_readToken");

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
    const QString beside = UVFSCacheUtility::cacheRootDir() + "/../beside";
    QDir().mkpath(beside);
    for (const QString& name : {u".."_s, u"."_s, u"a/b"_s, u"../beside"_s, u"unknown"_s, u""_s}) {
        auto storage = LQStorage::storageForName(name);
        const QByteArray before = allBytesBelow(TestHome::path());
        storage.setObject(1, u"key"_s);
        LQStorage::removeStorageForName(name);
        EXPECT_TRUE(allBytesBelow(TestHome::path()) == before) << name.toStdString();
        EXPECT_TRUE(QFileInfo::exists(beside));
    }
}

TEST(LQStorageTest, StoreUnderALostKeyGivesWayToANewOne) {
    auto account = LQStorage::securityStorageForName(u"moved"_s);
    account.setObject(1, u"key"_s);
    const QString path = UVFSCacheUtility::encryptSqliteCachePathForModule(u"moved"_s);
    // As if the folder came from another machine.
    const QString other = UVFSCacheUtility::encryptSqliteCachePathForModule(u"other"_s);
    LQStorage::securityStorageForName(u"other"_s).setObject(2, u"key"_s);
    LQStorage::removeStorageForName(u"moved"_s);
    QDir().mkpath(QFileInfo(path).path());
    for (const char* companion : {"", "-wal"})
        ASSERT_TRUE(QFile::copy(other + companion, path + companion));

    account.setObject(3, u"key"_s);
    EXPECT_EQ(account.objectForKey(u"key"_s), 3);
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
    EXPECT_FALSE(UlvoDB(plain, 1).execUpdate(u"create table t(x)"_s).error);
    for (const QString& path : {plain, encrypted}) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.seek(100); // behind the plain one's header
        file.write(QByteArray(1000, 'x'));
    }
    LQStorage::securityStorageForName(u"damaged"_s).setObject(1, u"key"_s);
    UVFSCacheManager::sharedManager().cacheForModule(u"damaged"_s)->forgetMemory();
    EXPECT_EQ(LQStorage::securityStorageForName(u"damaged"_s).objectForKey(u"key"_s), 1);
    EXPECT_TRUE(QFileInfo::exists(plain + ".bad"));
    EXPECT_TRUE(QFileInfo::exists(encrypted + ".bad"));
}

TEST(UVFSCacheTest, DeletedDatabaseLeavesNothingToTheNewOne) {
    UVFSCache cache(u"deleted"_s);
    cache.sqliteCache().setObject(1, u"old"_s, 0);
    ASSERT_TRUE(QFile::remove(UVFSCacheUtility::sqliteCachePathForModule(u"deleted"_s))); // not its log
    cache.sqliteCache().setObject(2, u"new"_s, 0);
    cache.forgetMemory();
    EXPECT_FALSE(cache.sqliteCache().objectForKey(u"old"_s).isValid());
    EXPECT_EQ(cache.sqliteCache().objectForKey(u"new"_s), 2);
}

TEST(UVFSCacheTest, EvictedModuleStaysOne) {
    auto& manager = UVFSCacheManager::sharedManager();
    const auto first = manager.cacheForModule(u"A"_s);
    std::weak_ptr<UVFSCache> second = manager.cacheForModule(u"B"_s);
    for (const char* name : {"C", "D", "E"})
        manager.cacheForModule(name);
    EXPECT_FALSE(second.expired());
    for (const char* name : {"F", "G"})
        manager.cacheForModule(name);
    while (!second.expired())
        std::this_thread::yield(); // it goes on a thread of its own
    first->sqliteCache().setObject(7, u"key"_s, 0);
    EXPECT_EQ(manager.cacheForModule(u"A"_s)->sqliteCache().objectForKey(u"key"_s), 7);
}

TEST(UVFSCacheTest, ReadingMakesAnEntryYounger) {
    {
        UVFSCache cache(u"read"_s);
        for (const char* key : {"a", "b", "c"})
            cache.sqliteCache().setObject(1, QString(key), 0);
        UVFSDatabaseManager::sharedManager().databaseForModule(u"read"_s).execUpdate(
            u"update UVFS_KV_TABLE set time = 1000 + unicode(key)"_s);
        cache.forgetMemory();
        cache.sqliteCache().objectForKey(u"a"_s);
    }
    EXPECT_THAT(UVFSCache(u"read"_s).sqliteCache().allKeys(), testing::ElementsAre(u"b", u"c", u"a"));
}

TEST(UVFSCacheTest, TrimsTheOldestButWhatIsNeverCleaned) {
    UVFSCache cache(u"trims"_s);
    UVFSObjectCache& values = cache.sqliteCache();
    const QString big(1000, u'x');
    for (int i = 0; i < 6; ++i)
        values.setObject(big, QString::number(i), i == 1 ? quint64(UVFSNeverCleaned) : 0);
    UVFSDatabaseManager::sharedManager()
        .databaseForModule(u"trims"_s)
        .execUpdate(u"update UVFS_KV_TABLE set time = 1000 + key"_s);
    EXPECT_GT(values.totalByte(), 6000u);
    values.trimToBytes(4500);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1", u"3", u"4", u"5"));
    values.trimToCount(3);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1", u"4", u"5"));
    values.trimToTime(10);
    EXPECT_THAT(values.allKeys(), testing::ElementsAre(u"1"));
    values.trimToTime(1e12);
    values.removeAllObjects();
    EXPECT_EQ(values.totalCount(), 0u);
}

TEST(UVFSCacheTest, FailedEncryptedWriteLeavesNoRow) {
    UVFSCache cache(u"broken"_s);
    // A folder in the database's place: nothing can be stored there.
    QDir().mkpath(UVFSCacheUtility::encryptSqliteCachePathForModule(u"broken"_s));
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
                cache.sqliteCache().setObject(thread * 1000 + i, u"key"_s, i % 2);
                cache.forgetMemory();
                cache.sqliteCache().objectForKey(u"key"_s);
            }
        }));
    for (auto& thread : threads)
        thread.wait();
    EXPECT_TRUE(cache.sqliteCache().objectForKey(u"key"_s).isValid());
    EXPECT_EQ(cache.sqliteCache().objectForKey(u"key"_s), cache.sqliteCache().objectForKey(u"key"_s, true));
}

TEST(UVFSMemoryCacheTest, KeepsWhatWasUsedLast) {
    UVFSMemoryCache cache;
    for (int i = 0; i < 100; ++i)
        cache.setObject(i, QString::number(i));
    EXPECT_EQ(cache.objectForKey(u"0"_s), 0);
    cache.containsObjectForKey(u"1"_s);
    cache.setObject(100, u"100"_s);
    EXPECT_TRUE(cache.containsObjectForKey(u"0"_s));
    EXPECT_FALSE(cache.containsObjectForKey(u"1"_s));

    cache.setObject(1, u"0"_s, 1000);
    cache.setObject(1, u"0"_s, 10);
    EXPECT_EQ(cache.totalBytes(), 10u);
    cache.setCountLimit(10);
    EXPECT_EQ(cache.totalCount(), 100u);
    cache.setObject({}, u"0"_s);
    cache.setObject(1, u"big"_s, 2 << 20);
    EXPECT_EQ(cache.totalCount(), 0u);
    EXPECT_EQ(cache.totalBytes(), 0u);
}

TEST(LQConfigServiceTest, AnnouncesChangesOnTheMainThread) {
    int count = 1;
    char* arguments[] = {const_cast<char*>("test"), nullptr};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    QObject observer;
    QList<QVariant> seen;
    platform::NotificationCenter::defaultCenter().addObserver(
        &observer, u"LQConfigService.closeFeature"_s, [&](const platform::Notification&) {
            EXPECT_EQ(QThread::currentThread(), application.thread());
            seen << LQConfigService::configForKey(u"closeFeature"_s);
        });
    LQConfigService::setConfig(1, u"closeFeature"_s);
    EXPECT_THAT(seen, testing::ElementsAre(1));
    LQConfigService::setConfig(2, u"closeFeature"_s, false);
    std::async(std::launch::async, [] { LQConfigService::setConfig(3, u"closeFeature"_s); }).wait();
    EXPECT_EQ(seen.size(), 1);
    application.processEvents();
    EXPECT_THAT(seen, testing::ElementsAre(1, 3));
}

} // namespace
