#include "Storage/Files/DirectoryTrim.h"
#include "Storage/Files/FileCipher.h"
#include "Storage/Files/UVFSEncoding.h"
#include "Storage/Files/UVFSFileStore.h"
#include "Storage/Files/UVFSStreamCache.h"
#include "Storage/Module/CleaningOrder.h"
#include "Storage/Module/UVFSCache.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Storage/Module/UVFSCacheUtility.h"

#include "FaultyDisk.h"
#include "TestHome.h"

#include <gmock/gmock.h>

#include <QDateTime>
#include <QDir>

#include <thread>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

void writeFile(const QString& path, const QByteArray& data, int ageInSeconds = 0) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(data);
    file.flush();
    file.setFileTime(QDateTime::currentDateTimeUtc().addSecs(-ageInSeconds),
                     QFileDevice::FileModificationTime);
}

TEST(FileCipherTest, WritesTheStoredForm) {
    EXPECT_EQ(FileCipher::encipher("hello", u"YWJj"_s).toHex(), "234918296aed69978fec146881c6f7c9");
    const QString longName(50, u'x');
    for (const int size : {0, 1, 16, 1000}) {
        const QByteArray data(size, 'd');
        const QByteArray stored = FileCipher::encipher(data, longName);
        EXPECT_EQ(stored.size(), size / 16 * 16 + 16);
        EXPECT_EQ(FileCipher::decipher(stored, longName), data);
        EXPECT_FALSE(FileCipher::decipher(stored.chopped(1), longName));
    }
}

TEST(UVFSEncodingTest, WritesTheKnownForms) {
    const QByteArray data("0123456789");
    const std::pair<int, const char*> lines[] = {{0, "MDEyMzQ1Njc4OQ=="},
                                                 {4, "MDEy\r\nMzQ1\r\nNjc4\r\nOQ=="},
                                                 {10, "MDEyMzQ1\r\nNjc4OQ=="},
                                                 {16, "MDEyMzQ1Njc4OQ=="}};
    for (const auto& [length, text] : lines)
        EXPECT_EQ(UVFSEncoding::base64(data, length), text) << length;
    EXPECT_EQ(UVFSEncoding::base64({}, 64), u"");

    EXPECT_EQ(UVFSEncoding::md5FileName(u"abc"_s), u"900150983cd24fb0d6963f7d28e17f72");
    EXPECT_TRUE(UVFSEncoding::md5FileName(u"http://host/a.mp3?x=1.y"_s).endsWith(u".mp3"));

    const QString path = TestHome::path() + "/digest";
    writeFile(path, "abc");
    EXPECT_EQ(UVFSEncoding::fileHash(path, QCryptographicHash::Md5), u"900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(UVFSEncoding::fileHash(path, QCryptographicHash::Sha512).size(), 128);
    EXPECT_TRUE(UVFSEncoding::fileHash(path + "x", QCryptographicHash::Sha1).isNull());
}

TEST(UVFSFileStoreTest, StoresEveryKeyAndOption) {
    for (const auto kind : {UVFSFileStore::Files, UVFSFileStore::LevelFiles}) {
        UVFSFileStore store(u"files%1"_s.arg(kind), kind);
        for (const quint64 options : {0, 1, 4, 5, 8})
            for (const QString& text :
                 {u"abc"_s, u"???"_s, u"../../x"_s, u"歌"_s}) { // "???" is "Pz8/" in Base64
                const UVFSKey key(text, u"/?/"_s);
                std::optional<LQError> error;
                EXPECT_FALSE(store.dataForKey(key, error) || error);
                EXPECT_FALSE(store.setData("the bytes", key, options));
                EXPECT_EQ(store.dataForKey(key, error), "the bytes");
                EXPECT_TRUE(store.containsDataForKey(key));
                EXPECT_EQ(store.cleanDataForKey(key), options != UVFSNeverCleaned);
                store.removeDataForKey(key);
                EXPECT_FALSE(store.containsDataForKey(key));
            }
        EXPECT_EQ(store.totalCount(), 0u);
    }
}

TEST(UVFSFileStoreTest, NoticesChangedAndMissingFiles) {
    UVFSFileStore store(u"changed"_s, UVFSFileStore::Files);
    const QString path = UVFSCacheUtility::fileCacheDirPathForModule(u"changed"_s) + "/YWJj";
    struct Case {
        quint64 options;
        bool isThere;
        int code;
    };
    for (const Case& one :
         {Case{UVFSDigest, true, -3002}, Case{UVFSEncrypted, true, -3003}, Case{0, false, -3003}}) {
        ASSERT_FALSE(store.setData("hello", u"abc"_s, one.options));
        QFile::remove(path);
        if (one.isThere)
            writeFile(path, "hellO");
        std::optional<LQError> error;
        EXPECT_FALSE(store.dataForKey(u"abc"_s, error));
        EXPECT_EQ(error.value_or(LQError()).code, one.code);
        EXPECT_EQ(store.totalCount(), 0u);
        EXPECT_FALSE(QFile::exists(path));
    }
}

TEST(UVFSFileStoreDeathTest, KilledWriteLeavesTheOldOrTheNewFile) {
    const auto write = [](const QByteArray& data, quint64 options) {
        EXPECT_FALSE(UVFSFileStore(u"killed"_s, UVFSFileStore::Files).setData(data, u"abc"_s, options));
    };
    for (const quint64 options : {UVFSDigest, UVFSEncrypted}) {
        FaultyDisk::runInProcesses(1, [&](int) { write("old", UVFSDigest); });
        int kills = 0;
        while (FaultyDisk::runAndKill(kills, [&] { write("new", options); })) {
            ++kills;
            FaultyDisk::runInProcesses(1, [&](int) {
                std::optional<LQError> error;
                EXPECT_THAT(UVFSFileStore(u"killed"_s, UVFSFileStore::Files).dataForKey(u"abc"_s, error),
                            testing::AnyOf("old", "new"));
                write("old", UVFSDigest);
            });
        }
        EXPECT_GT(kills, 1);
    }
}

TEST(UVFSFileStoreTest, AFileThatCannotBeOpenedNowIsKept) {
    UVFSFileStore store(u"passing"_s, UVFSFileStore::Files);
    ASSERT_FALSE(store.setData("kept", u"abc"_s, 0));
    const QString path = UVFSCacheUtility::fileCacheDirPathForModule(u"passing"_s) + "/YWJj";
    // A folder can't be opened as a file, not even by a superuser.
    ASSERT_TRUE(QFile::rename(path, path + "-") && QDir().mkdir(path));
    std::optional<LQError> error;
    EXPECT_FALSE(store.dataForKey(u"abc"_s, error));
    EXPECT_EQ(error.value_or(LQError()).code, -3003);
    ASSERT_TRUE(QDir().rmdir(path) && QFile::rename(path + "-", path));
    EXPECT_EQ(store.dataForKey(u"abc"_s, error), "kept");
}

TEST(UVFSFileStoreTest, LevelFilesAreFoundByBothKeys) {
    UVFSCache cache(u"levels"_s);
    UVFSObjectCache& files = cache.levelFileCache();
    files.setObject(1, {u"a-b"_s, u"c"_s}, 0);
    files.setObject(2, {u"a"_s, u"b-c"_s}, 0);
    files.setObject(3, {u"a"_s, u"d"_s}, 0);
    files.setObject(4, {u"b"_s, QString()}, 0);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(files.objectForKey({u"a-b"_s, u"c"_s}), 1);
        EXPECT_EQ(files.objectForKey({u"a"_s, u"b-c"_s}), 2);
        EXPECT_EQ(files.objectForKey({u"b"_s, QString()}), 4);
        cache.forgetMemory();
    }
    EXPECT_THAT(files.extendKeysForKey(u"a"_s), testing::UnorderedElementsAre(u"b-c", u"d"));
}

TEST(CleaningOrderTest, ChoosesWhatNoLongerFits) {
    const auto sizes = [](qint64 limit, qint64 age = 0, quint64 options = 0) {
        const std::vector<CleaningOrder::Entry> entries = {
            {u"a"_s, 100, 3000, options}, {u"b"_s, 50, 2000}, {u"c"_s, 30, 1000}};
        std::vector<qint64> chosen;
        for (const auto& entry : CleaningOrder::entriesToClean(entries, age, limit, 4000))
            chosen.push_back(entry.size);
        return chosen;
    };
    EXPECT_THAT(sizes(120), ElementsAre(50, 30));
    EXPECT_THAT(sizes(130), ElementsAre(50));
    EXPECT_THAT(sizes(180), ElementsAre());
    EXPECT_THAT(sizes(0), ElementsAre(100, 50, 30));
    EXPECT_THAT(sizes(0, 2), ElementsAre(30));
    EXPECT_THAT(sizes(0, 0, UVFSNeverCleaned), ElementsAre(50, 30));
}

TEST(UVFSCacheTest, CleansAcrossItsStores) {
    UVFSCache cache(u"cleaned"_s);
    const QByteArray data(1000, 'x');
    cache.sqliteCache().setObject(data, u"kept"_s, UVFSNeverCleaned);
    cache.fileCache().setObject(data, u"file"_s, 0);
    cache.levelFileCache().setObject(data, {u"level"_s, u"file"_s}, 0);
    cache.clean(); // without a policy
    EXPECT_TRUE(cache.fileCache().containsObjectForKey(u"file"_s));
    cache.setConfig({UVFSCacheConfig::AllLevels, 1500, 0});
    cache.clean();
    EXPECT_TRUE(cache.sqliteCache().containsObjectForKey(u"kept"_s));
    EXPECT_FALSE(cache.fileCache().containsObjectForKey(u"file"_s));
    EXPECT_FALSE(cache.levelFileCache().containsObjectForKey({u"level"_s, u"file"_s}));
}

TEST(UVFSCacheTest, CleansWhenANoticeTellsOfAWrite) {
    auto& manager = UVFSCacheManager::sharedManager();
    using Manager = UVFSCacheManager;
    const auto full = [&](const QString& module) {
        const auto cache = manager.cacheForModule(module);
        cache->sqliteCache().setObject(QByteArray(1000, 'x'), u"key"_s, UVFSSkipMemory);
        cache->setConfig({UVFSCacheConfig::AllLevels, 500, 0});
        return cache;
    };
    const auto waitUntilClean = [](const std::shared_ptr<UVFSCache>& cache) {
        while (cache->sqliteCache().containsObjectForKey(u"key"_s))
            std::this_thread::yield();
    };
    const auto quiet = full(u"quiet"_s);
    for (const auto notice : {Manager::Used, Manager::Removed})
        manager.notifyModule(u"quiet"_s, notice);
    const auto later = full(u"later"_s); // its turn comes after the other's would have
    manager.notifyModule(u"later"_s, Manager::Replaced);
    waitUntilClean(later);
    EXPECT_TRUE(quiet->sqliteCache().containsObjectForKey(u"key"_s));
    manager.notifyModule(u"quiet"_s, Manager::Written);
    waitUntilClean(quiet);
}

TEST(DirectoryTrimTest, RemovesTheOldest) {
    const QString folder = TestHome::path() + "/trimmed";
    const auto left = [&] {
        return QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    };
    const auto fill = [&] {
        for (int i = 1; i <= 3; ++i)
            writeFile(folder + u"/%1"_s.arg(i), QByteArray(4096, 'x'), i * 100);
        writeFile(folder + "/sub/4", "x", 400);
        writeFile(folder + "/.hidden", "x", 1000);
    };
    fill();
    EXPECT_EQ(DirectoryTrim::size(folder), 4u * 4096);
    DirectoryTrim::toAge(folder, 250, DirectoryTrim::AllLevels);
    EXPECT_THAT(left(), ElementsAre(u".hidden", u"1", u"2", u"sub"));
    EXPECT_TRUE(QDir(folder + "/sub").isEmpty());
    DirectoryTrim::toBytes(folder, 2 * 4096, DirectoryTrim::AllLevels);
    EXPECT_THAT(left(), ElementsAre(u".hidden", u"1", u"sub"));
    DirectoryTrim::toBytes(folder, 0, DirectoryTrim::OneLevel);
    EXPECT_THAT(left(), ElementsAre(u".hidden"));
}

class StreamCacheTest : public testing::Test {
protected:
    void SetUp() override {
        for (int i = 0; i < 1000; ++i)
            source_ += char(i * 7);
    }
    void write(qint64 from, qint64 to, qint64 offset) {
        cache_.writeData(source_.mid(from, to - from), offset, key_);
    }
    QByteArray finished() {
        cache_.finishWriteFileForKey(key_);
        QFile file(cache_.cachedFilePathForKey(key_));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QByteArray source_;
    UVFSStreamCache cache_{u"streams"_s};
    QString key_ =
        u"http://host/%1.mp3?x=1"_s.arg(testing::UnitTest::GetInstance()->current_test_info()->name());
};

TEST_F(StreamCacheTest, DISABLED_firstPart) {
    cache_.writeData(QByteArray(300, 'a'), 0, u"http://host/resumed.mp3"_s);
}

TEST_F(StreamCacheTest, ContinuesAfterARestart) {
    key_ = u"http://host/resumed.mp3"_s;
    TestHome::runInNewProcess("StreamCacheTest.DISABLED_firstPart");
    ASSERT_EQ(cache_.resumingDataLengthForKey(key_), 300);
    write(300, 600, 300);
    write(600, 1000, 300);
    EXPECT_EQ(cache_.readDataForKey(key_, 290, 20), QByteArray(10, 'a') + source_.mid(300, 10));
    EXPECT_FALSE(cache_.readDataForKey(key_, 990, 20));
    EXPECT_EQ(finished(), QByteArray(300, 'a') + source_.mid(300));
    EXPECT_TRUE(cache_.cachedFilePathForKey(key_).endsWith(".mp3"));
    EXPECT_EQ(cache_.resumingDataLengthForKey(key_), -1);
    EXPECT_GT(cache_.totalByte(), 0u);
}

TEST_F(StreamCacheTest, StartsAnewWhereAPieceDoesNotFit) {
    EXPECT_EQ(cache_.resumingDataLengthForKey(key_), -1);
    write(0, 300, 0);
    EXPECT_EQ(cache_.resumingDataLengthForKey(key_), 300);
    write(0, 500, 0); // once more from the beginning, not behind the 300
    write(500, 1000, 500);
    EXPECT_EQ(finished(), source_);

    cache_.removeCachedFileForKey(key_);
    write(0, 300, 0);
    write(400, 1000, 400);
    EXPECT_FALSE(cache_.readDataForKey(key_, 0, 10));
    EXPECT_EQ(cache_.readDataForKey(key_, 400, 600), source_.mid(400));
    EXPECT_EQ(finished(), QByteArray());
    EXPECT_EQ(cache_.resumingDataLengthForKey(key_), -1);
}

TEST(StreamCacheNamesTest, ModuleWithoutAFolderKeepsNothing) {
    UVFSStreamCache cache(u"unknown"_s);
    cache.writeData("x", 0, u"key"_s);
    cache.finishWriteFileForKey(u"key"_s);
    EXPECT_TRUE(cache.cachedFilePathForKey(u"key"_s).isNull());
    EXPECT_EQ(cache.totalByte(), 0u);
}

} // namespace
