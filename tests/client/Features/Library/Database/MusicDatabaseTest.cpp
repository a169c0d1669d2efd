/*
 * Checks the music database from the file up to the functions that store songs and downloads. The
 * tests of MusicDatabaseFile open files in a temporary folder: old versions, interrupted starts,
 * damaged pages and a file from a later version, mostly by closing one manager and letting the
 * next find what is there. The MusicDatabaseTest ones work on the one database behind
 * musicDatabase(), so a test that alters its tables has to put them back.
 */
#include "FaultyDisk.h"
#include "Library/Database/LQDBManager.h"
#include "Library/Database/LQLocalSongDBInterface.h"
#include "Library/Database/LQSongDownloadDBInterface.h"
#include "Library/Database/SongRecords.h"
#include "Song/LQRemoteSong.h"
#include "platform/DiskRoom.h"

#include <QFile>
#include <QTemporaryDir>
#include <gmock/gmock.h>

#include <sys/stat.h>

using namespace testing;

namespace {

// A file as that version of the client left it, with one song in everything.
void makeFile(const QString& path, int version) {
    // Columns come in steps: these two from version 2, those of download_info from 3, ref_type
    // from 4. The upgrade has to cope with each mixture.
    const QString added = version >= 2 ? ", album_logo text, length integter" : "";
    const QString song = "song_id integer unique, song_name text" + added;
    const QString statements[] = {
        version >= 4 ? "create table song_info(ref_type integer, " + song + ")"
                     : "create table song_info(" + song + ")",
        "insert into song_info(song_id, song_name) values(7, 'Seven')",
        "create table import_songs(auto_id integer primary key, song_name text, audio_id integer" + added +
            ")",
        "insert into import_songs(song_name, audio_id) values('Mine', 1)",
        version >= 3 ? "create table download_info(song_id integer, file_url text, file_size integer, "
                       "quality integter, task_status integter)"
                     : "create table download_info(song_id integer, file_url text, file_size integer)",
        "insert into download_info(song_id, file_url) values(7, 'first'), (7, 'second'), (8, 'third')",
        "create table lyric_info(lyric_id integer, song_id integer, lyric_type integer, using_status "
        "integer, "
        "lyric_url text, disk_filepath text)",
        "insert into lyric_info(lyric_id, song_id) values(1, 7), (1, 7)",
        "create table audio_info(auto_id integer primary key, song_id integer, local_file text)",
        "insert into audio_info(song_id, local_file) values(7, '/7.mp3')",
        "create table common_list(auto_id integer primary key, list_type integer)",
        "insert into common_list(list_type) values(100)",
        "create table list_items(list_auto_id integer, item_id integer, item_type integer)",
        "insert into list_items(list_auto_id, item_id) values(1, 1)"};
    // The statements run inside the callback, while the file is being opened with the given
    // version.
    UlvoDB db(path, version, [&](const auto&, UlvoDBSteps& steps, int, int) {
        for (const QString& statement : statements)
            EXPECT_TRUE(steps.update(statement)) << statement.toStdString();
    });
    EXPECT_TRUE(db.isOpen());
}

QStringList texts(UlvoDB db, const QString& sql) {
    QStringList result;
    auto rows = db.execQuery(sql).resultSet;
    while (rows.next())
        result << rows.stringForColumnIndex(0);
    return result;
}

// Holds for a file made by makeFile and upgraded since. It adds a row to song_info, so a second
// call on the same file would fail.
void expectComplete(UlvoDB db, const std::string& what) {
    SCOPED_TRACE(what);
    EXPECT_EQ(texts(db, "pragma user_version"), QStringList("8"));
    // Rows without a reason get 0. Were it null, the joined text would be null too, not "Seven0".
    EXPECT_EQ(texts(db, "select song_name || ref_type from song_info"), QStringList("Seven0"));
    EXPECT_EQ(texts(db, "select song_name from import_songs where length is null"), QStringList("Mine"));
    // Song 7 had two downloads, "first" and "second". The upgrade keeps the earlier one, and the
    // columns it adds stay null.
    EXPECT_EQ(texts(db, "select file_url from download_info where quality is null"),
              QStringList({"first", "third"}));
    EXPECT_EQ(texts(db, "select lyric_id from lyric_info"), QStringList("1"));
    EXPECT_EQ(texts(db, "select local_file from audio_info where gmt_create is null"), QStringList("/7.mp3"));
    EXPECT_EQ(texts(db, "select item_id from list_items where pos_index is null"), QStringList("1"));
    // No table or index whose name begins with an underscore may remain from the upgrade. The
    // escape is needed because a bare underscore in LIKE stands for any character.
    EXPECT_EQ(texts(db, "select name from sqlite_master where name like '\\_%' escape '\\'"), QStringList());
    // One row for each reason.
    const QString replace = "replace into song_info(song_id, ref_type) values(7, 2)";
    // Replacing twice with reason 2 leaves one such row, and the row with reason 0 stays beside
    // it: song and reason are unique together, no longer the song alone.
    EXPECT_FALSE(db.execUpdate(replace).error || db.execUpdate(replace).error);
    EXPECT_EQ(texts(db, "select ref_type from song_info order by 1"), QStringList({"0", "2"}));
}

struct MusicDatabaseFile : Test {
    QTemporaryDir folder;
    QString path = folder.filePath("DataBase/Music.sqlite");
    MusicDatabaseFile() { QDir(folder.path()).mkdir("DataBase"); }
    void startAgain() {
        // The log and its index belong to the removed file and must not meet the next one of the
        // same name.
        for (const char* end : {"", "-wal", "-shm"})
            QFile::remove(path + end);
    }
};

std::shared_ptr<LQLocalSong> localSong(const char* name, double time, qint64 songId = 0) {
    auto song = std::make_shared<LQLocalSong>();
    song->songName = name;
    song->gmtCreate = time;
    song->songId = songId;
    song->path = QString("/%1.mp3").arg(name);
    return song;
}

QString names() {
    QStringList result;
    for (const auto& song : LQLocalSongDBInterface::queryLocalSongs())
        result << song->songName;
    return result.join(' ');
}

} // namespace

TEST_F(MusicDatabaseFile, ComesUpFromEveryVersionWithAllRows) {
    for (int version = 1; version < 8; ++version) {
        makeFile(path, version);
        const LQDBManager manager(path);
        EXPECT_EQ(manager.oldVersion(), version);
        expectComplete(manager.database(), std::to_string(version));
        startAgain();
    }
}

// A column that only one side knows would be dropped in silence, or let every row be refused.
TEST_F(MusicDatabaseFile, RecordsHaveTheColumnsOfTheirTables) {
    const LQDBManager manager(path);
    QStringList tables;
    for (const LQDBTable* const table :
         {&music_table::songInfo, &music_table::audioInfo, &music_table::commonList, &music_table::listItems,
          &music_table::importSongs, &music_table::downloadInfo, &music_table::lyricInfo}) {
        tables << table->name;
        // Compares both ways but without regard to order: a column missing from the table fails as
        // well as one missing from the record.
        EXPECT_THAT(texts(manager.database(), "select name from pragma_table_info('" + table->name + "')"),
                    UnorderedElementsAreArray(table->columns))
            << table->name.toStdString();
    }
    // The list above must also name every table in the file, so a new table without an entry here
    // fails.
    EXPECT_THAT(texts(manager.database(), "select name from sqlite_master where type = 'table'"),
                UnorderedElementsAreArray(tables));
}

TEST_F(MusicDatabaseFile, AStartThatWasKilledIsCompletedByTheNext) {
    for (const int version : {0, 2, 5}) {
        bool killed = true;
        // Lets the start get three writes further in each round, until it comes to its end without
        // being killed. Thus the kills fall all along the upgrade, or along the creation of the
        // tables for version 0, where no file exists before.
        for (int writes = 0; killed; writes += 3) {
            startAgain();
            if (version > 0)
                makeFile(path, version);
            killed = FaultyDisk::runAndKill(writes, [&] { LQDBManager manager(path); });
            // The next start, undisturbed, on whatever the killed one has left. It must give the
            // same result at whichever write that one ended.
            const LQDBManager manager(path);
            if (version > 0)
                expectComplete(manager.database(),
                               QString("%1, %2 writes").arg(version).arg(writes).toStdString());
            else
                EXPECT_EQ(texts(manager.database(), "select count(*) from song_info"), QStringList("0"));
        }
    }
}

TEST_F(MusicDatabaseFile, RowsThatAnInterruptedVersionLeftAsideComeBack) {
    {
        const LQDBManager manager(path);
        // Makes the state of a stopped upgrade by hand. Song 8 is in both the old and the new
        // table with different names, and lyric_info exists only under its temporary name.
        EXPECT_FALSE(manager.database()
                         .execBatchUpdate("create table _temp_song_info(song_id integer, song_name text);"
                                          "insert into _temp_song_info values(7, 'Seven'), (8, 'Eight');"
                                          "insert into song_info(song_id, song_name) values(8, 'Newer');"
                                          "alter table lyric_info rename to _temp_lyric_info;"
                                          "insert into _temp_lyric_info(lyric_id, song_id) values(1, 7);")
                         .error);
    }
    const LQDBManager manager(path);
    // The file has the current version already, so no upgrade is due, and the rows must come back
    // all the same. Song 7 returns from the old table, while song 8 keeps "Newer": a row in the
    // new table wins.
    EXPECT_EQ(manager.oldVersion(), -1);
    EXPECT_EQ(texts(manager.database(), "select song_name from song_info order by song_id"),
              QStringList({"Seven", "Newer"}));
    EXPECT_EQ(texts(manager.database(), "select song_id from lyric_info"), QStringList("7"));
}

TEST_F(MusicDatabaseFile, ADamagedPageCostsNoMoreThanItsRows) {
    {
        const LQDBManager manager(path);
        EXPECT_FALSE(
            manager.database()
                .execUpdate("with recursive n(i) as (select 1 union all select i + 1 from n where i < 5000) "
                            "insert into song_info(song_id, song_name) select i, 'song ' || i from n")
                .error);
    }
    QFile file(path);
    // Goes to the middle of the file, rounded down to a multiple of 4096, so that one page is
    // overwritten and not parts of two. A size of 200,000 gives 100,000 and then 98,304.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(file.size() / 2 / 4096 * 4096));
    file.write(QByteArray(4096, 'x'));
    file.close();

    {
        LQDBManager manager(path);
        EXPECT_TRUE(manager.repair());
        // A second call has nothing left to repair and says so.
        EXPECT_FALSE(manager.repair());
    }
    ASSERT_TRUE(QFile::resize(path, QFileInfo(path).size() - 4096)); // as after a power cut
    LQDBManager manager(path);
    EXPECT_TRUE(manager.repair()) << "when it was opened";
    EXPECT_FALSE(manager.repair());
    // Of 5000 rows more than 4500 must outlive both the overwritten page and the lost end of the
    // file.
    EXPECT_GT(texts(manager.database(), "select count(*) from song_info")[0].toInt(), 4500);
    // The repaired table must also take changes, not just be readable.
    EXPECT_FALSE(manager.database().execUpdate("replace into song_info(song_id) values(1)").error);
    EXPECT_TRUE(QFile::exists(path + ".bad"));
}

// Else a song that plays couldn't be deleted on a full disk.
TEST_F(MusicDatabaseFile, HasRoomOnTheDiskForChangesToCome) {
    const auto room = [](const QString& path) {
        // Counts the blocks that the disk has really given, 512 bytes each. The file's length
        // wouldn't show room that is kept beyond it.
        struct stat status {};
        return stat(QFile::encodeName(path), &status) == 0 ? status.st_blocks * 512 : -1;
    };
    const QString other = folder.filePath("other");
    ASSERT_TRUE(QFile(other).open(QFile::WriteOnly));
    // A trial on a file of its own: where keeping room gives no blocks, the check below can't
    // succeed and the test is skipped.
    platform::disk_room::keep(other, 1);
    if (room(other) == 0)
        GTEST_SKIP() << "this disk gives no room before it is used";
    LQDBManager{path}; // creates the tables, by way of the log
    const LQDBManager manager(path);
    // The log is empty by its length, yet at least 4,220,000 bytes on the disk are set aside for
    // it.
    EXPECT_EQ(QFileInfo(path + "-wal").size(), 0);
    EXPECT_GE(room(path + "-wal"), 1000 * 4120 + 100'000) << "also when the log is about to begin anew";
}

TEST_F(MusicDatabaseFile, ALaterVersionsFileStaysAsItIs) {
    makeFile(path, 9);
    const auto bytes = [&] {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    // Compared byte by byte, since refusing to open isn't enough: even a changed version number
    // would count as a change to the file.
    const QByteArray before = bytes();
    EXPECT_FALSE(LQDBManager(path).database().isOpen());
    EXPECT_EQ(bytes(), before);
}

TEST(MusicDatabaseTest, ListsLocalMusicNewestFirst) {
    using namespace LQLocalSongDBInterface;
    const auto early = localSong("D10", 10, 2), mine = localSong("I10", 10);
    for (const auto& song : {localSong("D30", 30, 1), early, localSong("D5", 5, 3)})
        ASSERT_TRUE(addDownloadSong(*song));
    for (const auto& song : {localSong("I20", 20), mine})
        ASSERT_TRUE(addImportSong(*song));
    // I10 and D10 have the same time, and the imported song comes first. The others follow their
    // times, whatever the order of adding.
    EXPECT_EQ(names(), "D30 I20 I10 D10 D5");

    // The play queue's row of the same song is its own.
    LQDBSongInfo queued = toDBSongInfo(*early);
    // The new reason makes this a second row for song 2, beside the one of the download. The
    // unknown key must not keep the record from being saved.
    queued.updateWithDictionary({{"refType", LQSongRefPlayQueue}, {"songName", "queued"}, {"nonsense", 1}});
    ASSERT_TRUE(queued.saveToDB());
    EXPECT_TRUE(deleteLocalSong(*early));
    EXPECT_TRUE(deleteLocalSong(*mine));
    EXPECT_EQ(names(), "D30 I20 D5");
    // Deleting the download has removed only its own row; the one of the play queue is left.
    EXPECT_EQ(texts(musicDatabase(), "select song_name from song_info where song_id = 2"),
              QStringList("queued"));
    // Five songs were added and two deleted, so their list entries have gone with them.
    EXPECT_EQ(texts(musicDatabase(), "select count(*) from list_items"), QStringList("3"));

    // Songs from before there were reasons have no row of reason 1.
    ASSERT_FALSE(musicDatabase().execUpdate("update song_info set ref_type = 0 where song_id = 3").error);
    // D5 is song 3, whose row now has reason 0. It must still be listed, with its name.
    EXPECT_EQ(names(), "D30 I20 D5");
}

// Queue and pages may know the number still.
TEST(MusicDatabaseTest, ASongNeverGetsTheNumberOfAnEarlierOne) {
    using namespace LQLocalSongDBInterface;
    qint64 last = 0;
    // An imported song, a downloaded one and another imported one, each deleted before the next is
    // added. SQLite by itself may give the highest number again once its row is gone, so an empty
    // table must not start the count anew.
    for (const qint64 songId : {0, 7, 0}) {
        const auto song = localSong("newest", 1, songId);
        ASSERT_TRUE(songId > 0 ? addDownloadSong(*song) : addImportSong(*song));
        EXPECT_GT(song->audioId, last);
        last = song->audioId;
        ASSERT_TRUE(deleteLocalSong(*song));
    }
}

TEST(MusicDatabaseTest, ASongThatCannotBeStoredLeavesNothing) {
    const QString count = "select (select count(*) from audio_info) + (select count(*) from list_items)";
    const QStringList before = texts(musicDatabase(), count);
    // With its table renamed, the import can't store the song. The count before and after shows
    // that no row in audio_info or list_items stays behind from the attempt.
    ASSERT_FALSE(musicDatabase().execUpdate("alter table import_songs rename to away").error);
    const auto song = localSong("lost", 1);
    EXPECT_FALSE(LQLocalSongDBInterface::addImportSong(*song));
    // The song object must not carry a number either, as if it had been stored.
    EXPECT_EQ(song->audioId, 0);
    // Other tests use the same database and need the table under its name.
    ASSERT_FALSE(musicDatabase().execUpdate("alter table away rename to import_songs").error);
    EXPECT_EQ(texts(musicDatabase(), count), before);
}

TEST(MusicDatabaseTest, ADownloadHasOneRow) {
    using namespace LQSongDownloadDBInterface;
    // Song 5 is given twice. The later model replaces the earlier one and takes its place at the
    // end, so 6 comes first and 5 has quality 3.
    saveModels({LQSongDownloadDBModel({{"song_id", 5}}), LQSongDownloadDBModel({{"song_id", 6}}),
                LQSongDownloadDBModel({{"song_id", 5}, {"quality", 3}})});
    const auto stored = fetchDownloadInfos();
    ASSERT_EQ(stored.size(), 2);
    EXPECT_EQ(stored[0].value("song_id"), 6) << "the order of adding";
    EXPECT_EQ(stored[1].value("quality"), 3);
    EXPECT_EQ(stored[1].value("task_status"), 0);
    // Number 7 has no row, which must not disturb the deletion of 5.
    deleteForSongIds({5, 7});
    EXPECT_EQ(fetchDownloadInfos().size(), 1);
    clearAllDownloadRecords();
    EXPECT_TRUE(fetchDownloadInfos().isEmpty());
}

TEST(MusicDatabaseTest, ARemoteSongIsStoredUnderItsFirstSinger) {
    const LQRemoteSong song({{"songId", 7},
                             {"artistName", "A"},
                             {"singerVOs", QVariantList{QVariantMap{{"artistId", 2}, {"artistName", "B"}}}}});
    const LQDBSongInfo record = toDBSongInfo(song);
    // The song's own artistName is "A", but the first entry of singerVOs goes before it. The id 2
    // comes from that entry too, and survives the way back into a song.
    EXPECT_EQ(record.value("artist_name"), "B");
    LQSong read;
    updateWithDBSongInfo(read, record);
    EXPECT_EQ(read.artistId, 2u);
    EXPECT_EQ(read.songId, 7);
}
