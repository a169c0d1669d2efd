#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Migration/LQAppMigrater.h"
#include "Migration/LQMigration.h"
#include "SampleFiles.h"
#include "Storage/Database/UlvoDB.h"
#include "Storage/LQStorage.h"
#include "platform/NotificationCenter.h"
#include "platform/Paths.h"
#include "platform/UserDefaults.h"

#include <QApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <gmock/gmock.h>

#include <csignal>
#include <sys/resource.h>

using namespace testing;

namespace {

QString record(int songId) {
    return QString(R"({"songId": %1, "songName": "Song %1"})").arg(songId);
}

struct AppMigraterTest : Test {
    const QStringList items{"UVFSStorage/account", "UVFSStorage/settings", "UVFSStorage/player", "DataBase"};
    QString own = platform::paths::clientApplicationSupport() + '/';
    QString earlier = platform::paths::applicationSupport() + "/com.pelora.client/";
    LQStorage state = LQStorage::storageForName("migrate");

    ~AppMigraterTest() override { QDir(earlier).removeRecursively(); }

    static void fill(const QString& folder, const std::string& content) {
        QDir().mkpath(folder);
        test::writeFile((folder + "/data").toStdString(), content);
    }
    void makeEarlier() {
        EXPECT_TRUE(state.setObject({}, "70500"));
        for (const QString& item : items) {
            fill(earlier + item, "earlier");
            fill(own + item, "own");
        }
    }
    std::string contentOf(const QString& folder) const {
        return QFile::exists(own + folder + "/data") ? test::readFile((own + folder + "/data").toStdString())
                                                     : "";
    }
};

} // namespace

TEST(MigrationTest, TakesOverWhatAnEarlierClientPlayedAndDownloaded) {
    const QString music = LQLocalSongFileManager::musicDirectory();
    QDir().mkpath(music + "/system");
    QDir().mkpath(music + "/downloads");
    const QString first = music + "/downloads/first.mp3", missing = music + "/downloads/missing.mp3",
                  unnumbered = music + "/downloads/unnumbered.mp3";
    QFile::copy(QString::fromStdString(test::soundFile("a.mp3", "", 2)), first);
    QFile::copy(QString::fromStdString(test::soundFile("b.mp3", "", 3)), unnumbered);
    QFile::copy(QString::fromStdString(test::soundFile("c.mp3", "", 4)), music + "/inPlace.mp3");
    {
        UlvoDB db(music + "/system/pl_data.db", 1);
        const QString queue =
            QString(R"({"songInfoCache": [["1", %1], ["only one"], ["2", %2], ["3", "no song"]]})")
                .arg(record(1), record(2));
        for (const auto& [sql, values] : std::initializer_list<std::pair<QString, QVariantList>>{
                 {"create table global_config(key text, value text)", {}},
                 {"create table local_music(songDetail text, localPath text)", {}},
                 {"insert into global_config values('PLAY_QUEUE_SNAPSHOT', ?)", {queue}},
                 {"insert into global_config values('PLAY_QUEUE_SNAPSHOT_INDEX', ?)", {R"({"index": 1})"}},
                 {"insert into local_music values(?, ?)", {record(5), first + ".tmp"}},
                 {"insert into local_music values(?, ?)", {record(6), missing}},
                 {"insert into local_music values(?, ?)", {record(7), music + "/./inPlace.mp3"}},
                 {"insert into local_music values(?, ?)", {R"({"songName": "Song"})", unnumbered}},
                 {"insert into local_music values('no json', ?)", {first}}})
            ASSERT_FALSE(db.execUpdate(sql, values).error);
    }
    QList<qint64> played;
    qsizetype current = -1;
    const auto queue = [&](const LQMigration::Songs& songs, qsizetype index, const auto& completion) {
        for (const auto& song : songs)
            played << song->songId;
        current = index;
        completion(songs.size());
    };
    LQMigration::migrate(queue);
    EXPECT_EQ(played, (QList<qint64>{1, 2}));
    EXPECT_EQ(current, 1);
    EXPECT_FALSE(platform::UserDefaults::standard().value("migrated").toBool()) << "not before it is";
    ASSERT_TRUE(QTest::qWaitFor([] { return platform::UserDefaults::standard().value("migrated").toBool(); },
                                10'000));
    const auto song = LQLocalMusic::localSongBySongId(5);
    ASSERT_TRUE(song);
    EXPECT_EQ(song->path, music + "/first.mp3");
    EXPECT_FALSE(QFile::exists(first));
    EXPECT_FALSE(LQLocalMusic::isLocalSongBySongId(6));
    EXPECT_TRUE(LQLocalMusic::checkLocalSongExistBySongId(7)) << "another name of the place it has anyway";
    EXPECT_TRUE(LQLocalSongManager::sharedInstance().localSongByPath(music + "/unnumbered.mp3"));
    played.clear();
    LQMigration::migrate(queue);
    EXPECT_TRUE(played.isEmpty());
}

TEST(MigrationTest, ACopiedHomeLeavesTheOriginalItsDownloads) {
    const QString music = LQLocalSongFileManager::musicDirectory(), file = "/downloads/copied.mp3";
    const QTemporaryDir original;
    for (const QString& folder : {music, original.path()}) {
        for (const char* const name : {"/system", "/downloads"})
            QDir().mkpath(folder + name);
        ASSERT_TRUE(QFile::copy(QString::fromStdString(test::soundFile("copied.mp3", "", 2)), folder + file));
        UlvoDB db(folder + "/system/pl_data.db", 1);
        ASSERT_FALSE(db.execBatchUpdate("drop table if exists local_music;"
                                        "create table local_music(songDetail text, localPath text)")
                         .error);
        ASSERT_FALSE(
            db.execUpdate("insert into local_music values(?, ?)", {record(9), original.path() + file}).error);
    }
    platform::UserDefaults::standard().remove("migrated");
    LQMigration::migrate({});
    ASSERT_TRUE(QTest::qWaitFor([] { return platform::UserDefaults::standard().value("migrated").toBool(); },
                                10'000));
    EXPECT_TRUE(LQLocalMusic::checkLocalSongExistBySongId(9));
    EXPECT_FALSE(QFile::exists(music + file));
    EXPECT_TRUE(QFile::exists(original.path() + file));
}

TEST(MigrationTest, WhatAFullDiskHasNoRoomForComesWithTheNextStart) {
    const QString music = LQLocalSongFileManager::musicDirectory(), path = music + "/downloads/long.wav",
                  unnumbered = music + "/downloads/short.mp3";
    QDir().mkpath(music + "/downloads");
    ASSERT_TRUE(QFile::copy(QString::fromStdString(test::soundFile("long.wav", "", 5)), path));
    ASSERT_TRUE(QFile::copy(QString::fromStdString(test::soundFile("short.mp3", "", 1)), unnumbered));
    QDir().mkpath(music + "/system");
    UlvoDB db(music + "/system/pl_data.db", 1);
    ASSERT_FALSE(db.execBatchUpdate("drop table if exists local_music;"
                                    "create table local_music(songDetail text, localPath text);"
                                    "drop table if exists global_config;"
                                    "create table global_config(key text, value text)")
                     .error);
    for (const auto& [song, file] : {std::pair(record(8), path), {R"({"songName": "Song"})", unnumbered}})
        ASSERT_FALSE(db.execUpdate("insert into local_music values(?, ?)", {song, file}).error);
    ASSERT_FALSE(db.execUpdate("insert into global_config values('PLAY_QUEUE_SNAPSHOT', ?)",
                               {QString(R"({"songInfoCache": [["1", %1]]})").arg(record(1))})
                     .error);
    auto& defaults = platform::UserDefaults::standard();
    for (const char* const mark : {"migrated", "migrated.queue"})
        defaults.remove(mark);
    int queues = 0;
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, SIG_IGN);
    for (const rlim_t room : {rlim_t(400'000), before.rlim_cur}) {
        const rlimit limit{room, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool hadRoom = room == before.rlim_cur;
        QCoreApplication::processEvents(); // what has ended before may still be announced
        QObject observer;
        int announcements = 0; // of the downloads, and of what else was found
        platform::NotificationCenter::defaultCenter().addObserver(
            &observer, LQLocalMusicAudioCountChangedNotification, [&](auto&) { ++announcements; });
        LQMigration::migrate([&](const auto&...) { ++queues; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return announcements == 1 + hadRoom; }, 10'000));
        bool hasEnded = false; // and what follows the last
        LQLocalSongManager::sharedInstance().scanDiskRecovery({}, [&] { hasEnded = true; });
        EXPECT_TRUE(QTest::qWaitFor([&] { return hasEnded; }, 10'000));
        EXPECT_EQ(LQLocalMusic::isLocalSongBySongId(8), hadRoom);
        EXPECT_EQ(QFile::exists(path), !hadRoom);
        EXPECT_EQ(QFile::exists(music + "/short.mp3"), hadRoom) << "once, when all others are here";
        EXPECT_EQ(defaults.value("migrated").toBool(), hadRoom);
        EXPECT_EQ(queues, 1);
    }
}

TEST_F(AppMigraterTest, AnIncompleteFolderIsLeftAlone) {
    makeEarlier();
    QDir(earlier + items[2]).removeRecursively();
    bool migrated = true;
    LQAppMigrater::migrateWithCompletion([&](bool done) { migrated = done; });
    EXPECT_FALSE(migrated);
    EXPECT_EQ(state.objectForKey("70500"), 1);
    EXPECT_EQ(contentOf("DataBase"), "own");
}

TEST_F(AppMigraterTest, CopiesThatCannotBeWholeAreNone) {
    makeEarlier();
    QFile::link(earlier + "nowhere", earlier + "DataBase/broken"); // can't be copied
    bool migrated = true;
    LQAppMigrater::migrateWithCompletion([&](bool done) { migrated = done; });
    EXPECT_FALSE(migrated);
    EXPECT_EQ(state.objectForKey("70500").toInt(), 0);
    LQAppMigrater::finish();
    for (const QString& item : items) {
        EXPECT_EQ(contentOf(item), "own");
        EXPECT_FALSE(QFile::exists(own + item + ".migrating"));
    }
}

TEST_F(AppMigraterTest, TheNextStartHasTheEarlierData) {
    makeEarlier();
    bool migrated = false, relaunched = false;
    LQAppMigrater::migrateWithCompletion([&](bool done) { migrated = done; },
                                         [&](auto) { relaunched = true; });
    ASSERT_TRUE(migrated && relaunched);
    EXPECT_EQ(contentOf("DataBase"), "own") << "while the client still has it open";

    // Killed at the last moment before the copies counted: it begins anew.
    ASSERT_TRUE(QFile::remove(own + "migration.ready"));
    LQAppMigrater::finish();
    migrated = false;
    LQAppMigrater::migrateWithCompletion([&](bool done) { migrated = done; }, [](auto) {});
    ASSERT_TRUE(migrated);

    // A start that was killed after half of it.
    ASSERT_TRUE(QDir().rename(own + items[0], own + items[0] + ".bak"));
    for (int start = 0; start < 2; ++start) {
        LQAppMigrater::finish();
        for (const QString& item : items) {
            EXPECT_EQ(contentOf(item), "earlier");
            EXPECT_EQ(contentOf(item + ".bak"), "own");
        }
    }
    LQAppMigrater::migrateWithCompletion([&](bool done) { migrated = done; });
    EXPECT_FALSE(migrated);
    EXPECT_EQ(state.objectForKey("70500"), 3);
}
