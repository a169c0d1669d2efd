/*
 * Checks that the play queue survives the end of the program, by saving it, reading it back and
 * comparing. Within one process, the willTerminate signal makes the manager save its active list,
 * and a second manager or the storage service reads it as the next run would. For a sudden end,
 * the test program starts itself again, kills that process while it saves, and lets another one
 * read what is left. That pair is disabled in ordinary runs, because the first of them never ends.
 */
#include "../Service/PlayerFixture.h"
#include "Library/Database/LQDBManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Playlist/LQPlaylistStorageService.h"
#include "Player/Radio/LQRadioPlaylist.h"
#include "platform/ApplicationLifecycle.h"

#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QTemporaryFile>

using namespace testing;

namespace {

// The longer the queue, the more likely a kill falls within a save.
constexpr int many = 2000;

// Songs `first`, `first` + 1, ...
std::shared_ptr<LQSongPlaylist> listOf(qint64 first, int count) {
    // The items go straight into the inner audio list, so no preparation is involved and the list
    // is complete on return.
    const auto list = std::make_shared<LQSongPlaylist>("mainlist");
    PlayItems items;
    for (int i = 0; i < count; ++i) {
        items << std::make_shared<LQAudioPlayItem>();
        items.last()->updateWithRemoteSong(std::make_shared<LQRemoteSong>(
            QVariantMap{{"songId", first + i}, {"songName", QString("Song %1").arg(first + i)}}));
    }
    list->audioPlaylist()->appendPlayItems(items);
    return list;
}

struct QueueStorageTest : PlayerFixture {
    // A part of this test in a process of its own, with the home `folder`.
    static void start(QProcess& process, const QTemporaryDir& folder, const char* test) {
        // With its own home folder the child keeps its data apart from that of the tests in this
        // process.
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        for (const char* variable : {"HOME", "XDG_DATA_HOME"})
            environment.insert(variable, folder.path());
        process.setProcessEnvironment(environment);
        // Output and errors come through one channel, so a failure message shows everything the
        // child wrote.
        process.setProcessChannelMode(QProcess::MergedChannels);
        // The program calls itself, limited to a single test. Disabled tests need the extra flag
        // even when the filter names them.
        process.start(
            QCoreApplication::applicationFilePath(),
            {"--gtest_also_run_disabled_tests", QString("--gtest_filter=QueueProcess.%1").arg(test)});
        ASSERT_TRUE(process.waitForStarted());
    }
};

} // namespace

TEST_F(QueueStorageTest, TheQueueComesBackAsItWas) {
    const auto list = listOf(0, 4); // the first song has no identifier, and isn't kept
    list->audioPlaylist()->moveToPosition(2);
    list->setPlayMode("RepeatOne");
    lists.activePlaylist(list);
    emit platform::ApplicationLifecycle::instance().willTerminate();

    LQPlaylistManager next;
    const auto restored = next.activeList();
    // Songs 0 to 3 were listed and song 0 is dropped. Position 2 would now be Song 3, so the
    // stored position has to be adjusted for Song 2 to stay current.
    EXPECT_EQ(restored->numberOfItems(), 3);
    EXPECT_EQ(restored->currentSong()->songName, "Song 2");
    EXPECT_EQ(restored->playModeString(), "RepeatOne");
    EXPECT_TRUE(restored->isPrepared()); // whatever the network does
    EXPECT_EQ(restored->type(), LQSongPlaylist::SongList);
}

TEST_F(QueueStorageTest, ASongStaysInTheQueueWhenItsDownloadIsDeleted) {
    QTemporaryFile file;
    ASSERT_TRUE(file.open() && file.write("sound") && file.flush());
    ASSERT_TRUE(LQLocalMusic::importDownloadSong(
        std::make_shared<LQRemoteSong>(QVariantMap{{"songId", 1001}, {"songName", "One"}}), file.fileName()));
    const auto download = LQLocalMusic::localSongBySongId(1001);
    list().addAudioIdArray({download->audioId}, LQSongPlaylist::Replace);
    emit platform::ApplicationLifecycle::instance().willTerminate();
    EXPECT_EQ(LQPlaylistStorageService::lastSongPlaylist()->currentSong(), download);

    // The queue was saved with the download in it and isn't saved again. The song must therefore
    // be restored from its stored identifier and name.
    LQLocalMusic::deleteAudioWithSong(download);
    const auto restored = LQPlaylistStorageService::lastSongPlaylist();
    ASSERT_EQ(restored->numberOfItems(), 1);
    EXPECT_EQ(restored->currentSong()->songId, 1001);
    EXPECT_EQ(restored->currentSong()->songName, "One");
}

TEST_F(QueueStorageTest, AQueueThatCannotBeStoredLeavesTheEarlierOneWhole) {
    const auto store = [&](qint64 first, qint64 position) {
        const auto list = listOf(first, 4);
        list->audioPlaylist()->moveToPosition(position);
        lists.activePlaylist(list);
        emit platform::ApplicationLifecycle::instance().willTerminate();
    };
    store(1, 2);
    // The trigger makes each insert into list_items fail, so the second save breaks off partway.
    EXPECT_FALSE(musicDatabase()
                     .execUpdate("create trigger refuse before insert on list_items "
                                 "begin select raise(abort, 'refused'); end")
                     .error);
    store(11, 0);
    // The trigger stays in the database until it is dropped, and would block later saves as well.
    EXPECT_FALSE(musicDatabase().execUpdate("drop trigger refuse").error);
    const auto restored = LQPlaylistStorageService::lastSongPlaylist();
    ASSERT_EQ(restored->numberOfItems(), 4);
    // Songs 1 to 4 at position 2 give Song 3. Had only the new position 0 been written, this would
    // be Song 1, and with the new songs Song 11.
    EXPECT_EQ(restored->currentSong()->songName, "Song 3");
}

// Another song may have its number in the next run.
TEST_F(QueueStorageTest, ADeletedSongLeavesTheStoredQueue) {
    constexpr qint64 deleted = 1 << 29;
    // No song has this identifier, so the entry looks like one whose song was deleted after the
    // save.
    LQPlaylistStorageService::save({.identifier = "mainlist", .items = {{0, deleted, nullptr}}});
    const auto isStored = [&] {
        return musicDatabase()
            .execQuery("select 1 from list_items where item_id = ?", {deleted})
            .resultSet.next();
    };
    EXPECT_TRUE(isStored());
    EXPECT_EQ(LQPlaylistStorageService::lastSongPlaylist()->numberOfItems(), 0);
    // Reading the queue also has to delete the row, not just pass over it.
    EXPECT_FALSE(isStored());
}

TEST_F(QueueStorageTest, ARadioComesBackAsARadio) {
    LQAudioPlaylist songs;
    songs.identifier = "artist";
    songs.appendPlayItems(listOf(1001, 3)->audioPlaylist()->items());
    const QVariantMap params{{LQRadioTypeKey, 5}, {LQRadioExtraIdKey, 7}, {LQRadioNameKey, "艺人"}};
    lists.activePlaylist(std::make_shared<LQRadioPlaylist>(songs, params));
    emit platform::ApplicationLifecycle::instance().willTerminate();

    LQPlaylistManager next;
    const auto restored = next.activeList();
    EXPECT_EQ(restored->type(), LQSongPlaylist::Radio);
    // The identifier comes from the list of songs that the radio was made from, and must not turn
    // into that of the main list.
    EXPECT_EQ(restored->identifier(), "artist");
    EXPECT_EQ(restored->params(), params);
}

TEST_F(QueueStorageTest, AQueueIsNeverStoredInPart) {
    // All rounds share one folder, so each writer starts from what the killed one before it left.
    const QTemporaryDir home;
    for (int round = 0; round < 4; ++round) {
        QProcess writer, reader;
        start(writer, home, "DISABLED_KeepsSaving");
        // Waits until one whole queue is stored. Before that, an empty database would look like a
        // failure.
        while (!writer.readAll().contains("saved") && writer.waitForReadyRead())
            ;
        QTest::qWait(int(QRandomGenerator::global()->bounded(150)));
        // The process ends at a random moment without a chance to tidy up. Waiting for its end
        // keeps writer and reader from using the database together.
        writer.kill();
        writer.waitForFinished();
        start(reader, home, "DISABLED_ReadsAWholeQueue");
        EXPECT_TRUE(reader.waitForFinished() && reader.exitCode() == 0) << reader.readAll().toStdString();
    }
}

TEST(QueueProcess, DISABLED_KeepsSaving) {
    // Both snapshots are made beforehand, so the loop spends its time on saving. They differ in
    // every identifier, 1 to 2000 against 10001 to 12000.
    const auto first = LQPlaylistStorageService::snapshot(*listOf(1, many));
    const auto second = LQPlaylistStorageService::snapshot(*listOf(10001, many));
    LQPlaylistStorageService::save(first);
    std::puts("saved");
    // Output to a pipe is buffered, and without the flush the parent would not see the word.
    std::fflush(stdout);
    while (true) {
        LQPlaylistStorageService::save(second);
        LQPlaylistStorageService::save(first);
    }
}

TEST(QueueProcess, DISABLED_ReadsAWholeQueue) {
    const auto list = LQPlaylistStorageService::lastSongPlaylist();
    ASSERT_EQ(list->numberOfItems(), many);
    // Either queue will do, as both span 1999. A mixture beginning with song 1 and ending with
    // song 12000 would give 11999.
    EXPECT_EQ(list->songWithIndex(many - 1)->songId - list->songWithIndex(0)->songId, many - 1);
}
