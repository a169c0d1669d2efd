/*
 * Tests the player's service from the click to the calls that reach the engine: choosing songs,
 * late answers, pauses, seeks, failures, changes of quality and edits of the list. Wishes go in
 * through the player or its list, the scripted engine reports what the test says, and opened() or
 * playing() tells which songs were opened since the last look. Both take the engine's calls away,
 * so a later check sees just what followed. Faults on the service delay or refuse answers, which
 * lets a test put a second wish before the first answer.
 */
#include "Gateway/LQReachabilityManager.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Statistics/LQPlayerStatistics.h"
#include "PlayerFixture.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Storage/Module/UVFSCacheManager.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QSettings>
#include <QTemporaryFile>

using namespace testing;
using namespace tonvale::player_message;
using namespace std::chrono_literals;

namespace {

// These are paths, as the service's faults and its log of requests name them. The gateway takes
// the same names without "/gw/".
constexpr auto getSongs = "/gw/wexo.nimbara.music.songservice.getsongs",
               getRadioSongs = "/gw/wexo.nimbara.music.radio.getradiosongs";

struct PlayerServiceTest : PlayerFixture {
    // A list of the service's songs from 1001 on, while nothing plays.
    void fill(int count) {
        QList<qint64> ids;
        for (int i = 0; i < count; ++i)
            ids << 1001 + i;
        // A queue that replaces another while nothing plays begins by itself, which is why tests
        // call playing() after fill() without asking for a song.
        list().addSongIdArray(ids, LQSongPlaylist::Replace);
        EXPECT_TRUE(QTest::qWaitFor([&] { return list().numberOfItems() == count; }));
    }
    // The temporary file is gone when this returns, so the song's path has to name the library's
    // own copy. Tests remove the songs they import, as the library isn't emptied by the fixture.
    static LQLocalMusic::Song download(qint64 songId) {
        QTemporaryFile file;
        EXPECT_TRUE(file.open() && file.write("sound") && file.flush() &&
                    LQLocalMusic::importDownloadSong(
                        std::make_shared<LQRemoteSong>(QVariantMap{{"songId", songId}}), file.fileName()));
        return LQLocalMusic::localSongBySongId(songId);
    }
};

struct AfterAStart : PlayerFixture {
    // The function runs while the fixture's `start` is built, before the lists and the player, so
    // the player finds the queue and the fault when it begins. It may use service_, which belongs
    // to a base that is complete by then.
    AfterAStart()
        : PlayerFixture([this] {
              keepQueue({1001, 1022});
              service_.setFault(getSongs, {.status = 503}); // away at first
          }) {}
};

} // namespace

TEST_F(AfterAStart, ASongThatIsShownWithoutItsDetailsIsAskedForOnce) {
    const auto hasQualities = [&] { return !player.availableQualitiesForCurrentSong().isEmpty(); };
    player.play();
    EXPECT_EQ(playing(), "1001.mp3");
    QTest::qWait(100);
    EXPECT_LE(service_.requests(getSongs).size(), 3); // for the queue, and for this song: shown, and heard
    EXPECT_FALSE(hasQualities());
    service_.clearFaults();
    EXPECT_TRUE(QTest::qWaitFor([&] { // again: an answer from before may still be on its way
        // The wait looks again and again, so the notice that makes the player ask anew is repeated
        // until the qualities are there.
        platform::NotificationCenter::defaultCenter().post(LQNetworkStatusChangedNotification);
        return hasQualities();
    }));
    EXPECT_EQ(player.playQuality(), LQQualityHigh);

    service_.clearRequests();
    player.playNext();
    EXPECT_EQ(playing(), "1022.mp3");
    EXPECT_TRUE(QTest::qWaitFor(hasQualities));
    // One request, for the details of 1022. Going back to 1001 adds none, as its details are still
    // known.
    EXPECT_EQ(service_.requests(getSongs).size(), 1);
    player.playPrevious();
    EXPECT_EQ(playing(), "1001.mp3"); // from the cache, as before
    EXPECT_TRUE(hasQualities());
    EXPECT_EQ(service_.requests(getSongs).size(), 1);
}

TEST_F(AfterAStart, DetailsThatCouldNotBeHadComeWithTheSound) {
    // Both requests have to be out, and their refusals in, before the faults are cleared.
    // Otherwise a late success could bring the details without the play below.
    ASSERT_TRUE(QTest::qWaitFor([&] { return service_.requests(getSongs).size() == 2; }));
    QTest::qWait(100);
    EXPECT_TRUE(player.availableQualitiesForCurrentSong().isEmpty());
    service_.clearFaults();
    player.play();
    EXPECT_EQ(playing(), "1001.mp3");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !player.availableQualitiesForCurrentSong().isEmpty(); }));
}

TEST_F(PlayerServiceTest, PlaysSongsByTheirIdentifiers) {
    player.playWithSongIds({"1001", "1002", "1003"}, "mainlist", 1);
    EXPECT_EQ(playing(), "1002-high.mp3");
    EXPECT_TRUE(player.isPlaying());
    EXPECT_EQ(player.currentSong()->songName, "伞骨第七根");
    EXPECT_EQ(player.playQuality(), 3);
    EXPECT_EQ(list().numberOfItems(), 3);
    // The end of a song moves on to the next one without a wish of the listener.
    engine->say(completed);
    EXPECT_EQ(playing(), "1003-high.mp3");

    player.playWithSongIds({"1004"}, "another");
    EXPECT_EQ(playing(), "1004-high.mp3");
    EXPECT_EQ(list().identifier(), "another");

    // An empty identifier leaves no song to play. The listener is told so, and the list "another"
    // stays active.
    player.playWithSongIds({""}, "third");
    EXPECT_EQ(toast(), "没有歌曲可播放");
    EXPECT_EQ(list().identifier(), "another");
}

TEST_F(PlayerServiceTest, TheSoundComesBackSoftlyAfterASeek) {
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    player.setVolume(0.5);
    QList<double> heard;
    QObject::connect(output, &LQAudioListPlayer::volumeChanged, [&](double volume) { heard << volume; });
    player.seek(0.5);
    // Progress shows the new place at once, before the seek has reached the engine. Half of the
    // song is 24000 milliseconds there, so it lasts 48 seconds.
    EXPECT_EQ(player.progress(), 0.5);
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("seek 24000"); }));
    engine->say(seekDone);
    engine->say(tonvale::player_message::playing);
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.endsWith(0.5); }));
    // The volume climbs from 0 to 0.5 in ten steps of 0.05, which makes eleven values with the
    // silence at the beginning.
    ASSERT_EQ(heard.size(), 11);
    for (int tick = 0; tick <= 10; ++tick)
        EXPECT_NEAR(heard[tick], tick * 0.05, 1e-9);
    EXPECT_EQ(player.volume(), 0.5);

    player.pause();
    // Just the engine is silenced for a pause. The volume that the player reports is still the
    // listener's.
    EXPECT_EQ(engine->volume, 0);
    EXPECT_EQ(player.volume(), 0.5); // what the listener set
    EXPECT_FALSE(player.isMute());
    player.setMute(true);
    // Muting twice must not take the silence for the volume to come back to, or 0.5 would be lost.
    player.setMute(true);
    EXPECT_EQ(player.volume(), 0);
    player.setMute(false);
    EXPECT_EQ(player.volume(), 0.5);
    // Neither of these places lies in the song, so no seek follows. The one that is counted below
    // is the 24000 from before, since the calls weren't taken in between.
    player.seek(1.2);
    player.seek(std::nan(""));
    QTest::qWait(60);
    EXPECT_EQ(engine->takeCalls().filter("seek").size(), 1);
}

TEST_F(PlayerServiceTest, TheLastClickWinsHoweverSlowTheAnswers) {
    service_.setFault(getSongs, {.delay = 1min, .times = 1});
    player.playWithSongIds({"1025"}, "slow", 0); // for members
    ASSERT_TRUE(QTest::qWaitFor([&] { return service_.requests(getSongs).size() == 1; }));
    player.playWithSongIds({"1001"}, "mainlist", 0);
    EXPECT_EQ(playing(), "1001-high.mp3");
    service_.clearFaults(); // now it comes
    QTest::qWait(300);
    EXPECT_EQ(list().identifier(), "mainlist");
    // The late answer is about a song for members. If it still counted, it would ask the listener
    // to sign in for something no longer wanted.
    EXPECT_EQ(loginWindow(), nullptr);

    // The same race with a radio, whose late songs must not replace the list that was chosen after
    // it.
    service_.setFault(getRadioSongs, {.delay = 1min, .times = 1});
    player.radioGuess();
    player.playWithSongIds({"1002"}, "mainlist", 0);
    EXPECT_EQ(playing(), "1002-high.mp3");
    service_.clearFaults();
    QTest::qWait(300);
    EXPECT_EQ(list().identifier(), "mainlist");
    EXPECT_TRUE(opened().isEmpty());
}

TEST_F(PlayerServiceTest, APauseWinsOverAnAnswerThatIsStillToCome) {
    const std::pair<const char*, std::function<void()>> wishes[] = {
        {getSongs,
         [&] {
             player.playWithSongIds({"1001", "1002"}, "mainlist");
         }}, // into an empty queue
        {getSongs, [&] { player.playWithSongIds({"1003"}, "mainlist", 0); }},
        {getRadioSongs, [&] { player.radioGuess(); }},
    };
    for (const auto& [api, wish] : wishes) {
        service_.clearRequests();
        service_.setFault(api, {.delay = 1min, .times = 1});
        wish();
        ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(api).empty(); }));
        // The wish has been sent but its answer is still held, so the pause comes between the two.
        player.pause();
        service_.clearFaults(); // now it comes
        QTest::qWait(300);
        EXPECT_TRUE(opened().isEmpty()) << api;
    }
    // The two songs are those of the first wish, which filled an empty queue. The song and the
    // radio that were asked for later left it as it was, and play() begins with its first song.
    EXPECT_EQ(list().numberOfItems(), 2);
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
}

// A pause and a seek wait for silence before they reach the engine.
TEST_F(PlayerServiceTest, TheSecondOfTwoQuickWishesWins) {
    // The cases share one queue, so their order counts: the first goes from 1001 to 1002 and the
    // second to 1003, which is the song at index 2 that the last case removes.
    const struct {
        const char* wishes;
        std::function<void()> first, second;
        QStringList opened;
    } cases[] = {
        {"pause, next", [&] { player.pause(); }, [&] { player.playNext(); }, {"1002-high.mp3"}},
        {"seek, next", [&] { player.seek(0.5); }, [&] { player.playNext(); }, {"1003-high.mp3"}},
        {"pause, play", [&] { player.pause(); }, [&] { player.play(); }, {}},
        {"pause, remove", [&] { player.pause(); }, [&] { list().removePlayItemWithIndex(2); }, {}},
    };
    fill(4);
    playing();
    for (const auto& [wishes, first, second, songs] : cases) {
        engine->takeCalls();
        first();
        second();
        QTest::qWait(100);
        // The seek is dropped in the case that asks for one too, because the next song comes
        // before the silence it waits for.
        EXPECT_TRUE(engine->calls.filter("seek ").isEmpty()) << wishes;
        EXPECT_EQ(opened(), songs) << wishes;
        if (!songs.isEmpty())
            engine->beginPlaying();
        // After the removal the pause still holds, so the next song isn't played. The std::string
        // makes this a comparison of text and not of pointers.
        EXPECT_EQ(engine->status == PlayerEngine::Playing, wishes != std::string("pause, remove")) << wishes;
    }
}

TEST_F(PlayerServiceTest, AListThatComesLateDoesNotTakeTheNextWishesPlace) {
    service_.setFault(getSongs, {.delay = 1min, .times = 1});
    player.playWithSongIds({"1001", "1002"}, "mainlist");
    ASSERT_TRUE(QTest::qWaitFor([&] { return service_.requests(getSongs).size() == 1; }));
    // The held list is set free, and the fault that follows slows just the next request. So the
    // old list arrives while 1003 is still being asked for.
    service_.clearFaults(); // now it comes, and the next one later
    service_.setFault(getSongs, {.delay = 400ms, .times = 1});
    player.playWithSongIds({"1003"}, "mainlist", 0);
    EXPECT_EQ(playing(), "1003-high.mp3");

    service_.setFault(getSongs, {.delay = 200ms, .times = 1});
    player.playWithSongIds({"1004", "1005"}, "another");
    // The new list isn't there yet, but the step counts from its first song: 1004 would have
    // begun, so 1005 plays.
    player.playNext();
    EXPECT_EQ(playing(), "1005-high.mp3");
}

// The song that is shown is the one that "play" begins with.
TEST_F(PlayerServiceTest, SongsThatComeAfterAPauseAreShownFromTheOneThatWasChosen) {
    const std::pair<std::optional<qsizetype>, qint64> cases[] = {{1, 1004}, {std::nullopt, 1003}};
    for (const auto& [index, shown] : cases) {
        fill(3);
        player.play(0);
        playing();
        service_.clearRequests();
        // With the details still known there would be no request to hold back.
        LQRemoteSongDataCenter::sharedInstance().clearCache();
        service_.setFault(getSongs, {.delay = 1min});
        player.playWithSongIds({"1003", "1004"}, "mainlist", index);
        const auto isAsked = [&] { return !service_.requests(getSongs).empty(); };
        ASSERT_TRUE(QTest::qWaitFor(isAsked));
        if (index) { // the first answer allows the song, the second one brings the list
            service_.clearRequests();
            service_.clearFaults();
            service_.setFault(getSongs, {.delay = 1min});
            ASSERT_TRUE(QTest::qWaitFor(isAsked));
        }
        // The pause comes while the list is on its way. The songs are still put in and the chosen
        // one is shown, but nothing is opened until play().
        player.pause();
        service_.clearFaults();
        EXPECT_TRUE(QTest::qWaitFor([&] { return player.currentSong()->songId == shown; })) << shown;
        EXPECT_TRUE(opened().isEmpty());
        player.play();
        EXPECT_EQ(playing(), QString::number(shown) + "-high.mp3");
    }
}

TEST_F(PlayerServiceTest, SaysWhyNothingPlays) {
    gateway_.answerNext("wexo.nimbara.music.songservice.getsongs",
                        service::GatewayAnswer::failure("FAIL", "away"));
    player.playWithSongIds({"1001"}, "mainlist");
    // A request that failed and an answer without a song that may be heard are told apart by their
    // messages.
    EXPECT_TRUE(QTest::qWaitFor([] { return toast() == "网络错误,无法播放"; }));
    player.playWithSongIds({"1027"}, "mainlist"); // nobody may hear it
    EXPECT_TRUE(QTest::qWaitFor([] { return toast() == "没有歌曲可播放"; }));
}

TEST_F(PlayerServiceTest, TheLocalSongThatWasClickedPlaysThoughOneBeforeItIsGone) {
    // No song has the number 999. The index counts in the identifiers as they were given, so 1
    // means the second of them, song 1; counted among the songs that were found, it would be song
    // 2.
    QStringList ids{"999"};
    for (const qint64 songId : {1, 2})
        ids << QString::number(download(songId)->audioId);
    player.playWithAudioIds(ids, "mainlist", 1);
    playing();
    EXPECT_EQ(player.currentSong()->songId, 1);
    for (const qint64 songId : {1, 2})
        LQLocalMusic::deleteAudioWithSong(LQLocalMusic::localSongBySongId(songId));
}

TEST_F(PlayerServiceTest, SongsStayInTheLibraryWhileTheMusicFolderIsAway) {
    const auto song = download(1001);
    const QString music = LQLocalSongFileManager::musicDirectory();
    // First the whole folder is missing, then just the song's file. Both times the song goes on
    // from the service, but it leaves the library only in the second case.
    for (const bool isAway : {true, false}) {
        ASSERT_TRUE(isAway ? QDir().rename(music, music + ".away") : QFile::remove(song->path));
        player.playWithAudioIds({QString::number(song->audioId)}, "mainlist", 0);
        ASSERT_TRUE(QTest::qWaitFor([&] { return !engine->takeCalls().filter("play /").isEmpty(); }));
        engine->say(error, -1);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !engine->calls.filter("play http").isEmpty(); }));
        EXPECT_EQ(LQLocalMusic::isLocalSongBySongId(1001), isAway);
        // Puts the folder back after the first round. In the second one nothing was moved away, so
        // the rename has to fail.
        EXPECT_EQ(QDir().rename(music + ".away", music), isAway);
    }
}

// The queue may hold a song that was deleted, under a number that is another's by now.
TEST_F(PlayerServiceTest, ASongOutlivesTheMissingFileOfAnother) {
    const auto deleted = download(1), song = download(2);
    player.playWithAudioIds({QString::number(deleted->audioId)}, "mainlist", 0);
    playing();
    LQLocalMusic::deleteAudioWithSong(deleted);
    // Gives the queued item the number of the other song. The missing file then points to a song
    // that still exists, and neither its file nor its entry may be removed.
    output->currentPlayItem()->prepareId = song->audioId;
    engine->say(error, -1);
    EXPECT_TRUE(QFile::exists(song->path));
    EXPECT_TRUE(LQLocalMusic::isLocalSongBySongId(2));
    LQLocalMusic::deleteAudioWithSong(song);
}

TEST_F(PlayerServiceTest, ASongIsLeftInTheListWhereItBegan) {
    struct Notes : LQPlayerStatistics {
        void startPlay(const PlayItemPtr&) override { moments << "start"; }
        void playing(const PlayItemPtr&) override { moments << "playing"; }
        void completePlay(const PlayItemPtr&) override { moments << "complete"; }
        void exception(const PlayItemPtr&, const LQError&) override { moments << "exception"; }
        void leave(const PlayItemPtr&) override { moments << "leave"; }
        QStringList moments;
    };
    const auto first = std::make_shared<Notes>(), second = std::make_shared<Notes>();
    // Notes belong to the identifier of a list, so each object hears of the songs that began in
    // its own.
    lists.registerStatisicsObject(first, "mainlist");
    lists.registerStatisicsObject(second, "another");
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    player.playWithSongIds({"1002"}, "another");
    playing();
    // The first song is left after "another" has become active, and yet its own list gets the
    // note. It was broken off, so there is no "complete".
    EXPECT_THAT(first->moments, ElementsAre("start", "playing", "leave"));
    EXPECT_THAT(second->moments, ElementsAre("start", "playing"));
}

TEST_F(PlayerServiceTest, TheVolumeIsKeptWithoutAnOrderlyEnd) {
    player.setVolume(0.32);
    // Reads the stored value while the player is still alive, so it can't come from what is saved
    // at the end.
    const auto storage = UVFSCacheManager::sharedManager().cacheForModule("player");
    EXPECT_TRUE(QTest::qWaitFor(
        [&] { return storage->sqliteCache().objectForKey(QString("volume")).toDouble() == 0.32; }));
}

// The row that was clicked plays, not the one that was current.
TEST_F(PlayerServiceTest, AskedForASongWithoutAnAddressItGetsThatSongOne) {
    fill(5);
    playing(); // the first song of a new queue
    // Without an address the song has to be prepared first. Index 0 stays current meanwhile, so
    // the click has to remember the row it meant.
    list().audioPlaylist()->items()[4]->url = {};
    player.play(4);
    EXPECT_EQ(playing(), "1005-high.mp3");
    EXPECT_EQ(list().currentIndex(), 4);
}

TEST_F(PlayerServiceTest, ASongForMembersPlaysAfterSignIn) {
    fill(4);
    playing();
    const auto item = std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Remote, 1025);
    LQRemoteSongDataCenter::sharedInstance().songById(1025, [&](const auto& song) {
        item->updateWithRemoteSong(song);
        item->setPrepareState(LQAudioPlayItem::PrepareFailed);
    });
    // The callback holds `item` by reference and marks it as failed last, so after this wait it
    // has done its work.
    ASSERT_TRUE(QTest::qWaitFor([&] { return item->prepareState() == LQAudioPlayItem::PrepareFailed; }));
    list().audioPlaylist()->appendPlayItems({item}); // as a kept queue has it
    // This has to be in place before play(), which brings up the window it answers. After the
    // sign-in the click is carried on without another one.
    inNextWindow([](QWidget&) {
        LQAccount::authorizeUser(member, "pelora", [](const LQUser&) { LQAccount::dismissLogin(); }, {});
    });
    player.play(4);
    EXPECT_EQ(playing(), "1025-high.mp3");
    EXPECT_EQ(list().currentIndex(), 4);
}

TEST_F(PlayerServiceTest, ASongThatNobodyKnowsIsAskedForOnce) {
    fill(2);
    playing();
    const PlayItemPtr item = list().audioPlaylist()->items()[1];
    // The record has nothing but its number, and the shared details are cleared below, so the
    // player has to ask the service.
    item->updateWithRemoteSong(std::make_shared<LQRemoteSong>(QVariantMap{{"songId", 1002}}));
    item->setPrepareState(LQAudioPlayItem::PrepareFailed);
    LQRemoteSongDataCenter::sharedInstance().clearCache();
    // Forgets the earlier calls, so that the count of one belongs to this click alone.
    gateway_.reset();
    gateway_.answerNext("wexo.nimbara.music.songservice.getsongs", service::GatewayAnswer::success());
    player.play(1);
    ASSERT_TRUE(QTest::qWaitFor([] { return toast() == "网络错误，请稍候再试"; }));
    EXPECT_EQ(gateway_.calls("wexo.nimbara.music.songservice.getsongs").size(), 1);
    EXPECT_TRUE(opened().isEmpty());
}

// The listener may hear it, but the service has no file.
TEST_F(PlayerServiceTest, ASongWithoutFilesIsGivenUp) {
    fill(2);
    playing();
    // The song has a right to be heard in quality "h" but no listenFiles, which is a different
    // case from a song that nobody may hear.
    const auto record = QJsonDocument::fromJson(R"({"songs": [{"songId": 1002, "purviewRoleVOs": [
        {"quality": "h", "isExist": true, "operationVOs": [{"purpose": 1, "upgradeRole": 0}]}]}]})")
                            .object();
    const PlayItemPtr item = list().audioPlaylist()->items()[1];
    item->updateWithRemoteSong(
        std::make_shared<LQRemoteSong>(record["songs"].toArray()[0].toObject().toVariantMap()));
    item->setPrepareState(LQAudioPlayItem::PrepareFailed);
    // The same answer is ready twice, so a second look at the service finds no file either.
    for (int i = 0; i < 2; ++i)
        gateway_.answerNext("wexo.nimbara.music.songservice.getsongs",
                            service::GatewayAnswer::success(record));
    player.play(1);
    EXPECT_TRUE(QTest::qWaitFor([] { return toast().contains("暂无版权"); }));
    EXPECT_TRUE(opened().isEmpty());
}

TEST_F(PlayerServiceTest, ADeadAddressIsRenewedAndTheSongGoesOn) {
    fill(1);
    playing();
    const PlayItemPtr item = list().audioPlaylist()->items()[0];
    // A null date makes the address count as expired, so the error is met with a new address
    // instead of an end.
    std::static_pointer_cast<LQRemoteSong>(item->song())->listenFiles[0].expire = QDateTime();
    engine->position = 12'000;
    engine->say(downloadSpeed, 100);
    engine->say(error, -5);
    EXPECT_EQ(playing(), "1001-high.mp3");
    // playing() took the calls up to the opening, so this seek followed it: the renewed song goes
    // on at 12 seconds.
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();

    engine->say(error, -5); // now it's the song's own fault
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_FALSE(player.isPlaying());
}

TEST_F(PlayerServiceTest, AfterANetworkFailureASongGoesOnAtItsPlace) {
    fill(1);
    playing();
    engine->position = 12'000;
    // The address hasn't expired and there is no copy in the cache, so nothing is opened by
    // itself. The place is remembered for the listener's next play().
    engine->say(bufferingStarted);
    engine->say(error, -5);
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();

    // Or from the cache, which has it in a lower quality.
    QTemporaryFile sound;
    ASSERT_TRUE(sound.open() && sound.write("sound") && sound.flush());
    LQSongCacheManager::sharedInstance().addCacheSongWithId(1001, LQQualityStandard, sound.fileName());
    // Now the cache has a copy, and the same error moves to it at once, even though its quality is
    // lower.
    engine->say(error, -5);
    EXPECT_EQ(playing(), "1001.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();
}

// By this machine's clock, which may be slow, the address is still good.
TEST_F(PlayerServiceTest, ARefusedAddressIsRenewedOnceForEachClick) {
    fill(1);
    playing();
    engine->position = 12'000;
    output->pause();
    engine->say(paused);
    engine->say(error, -5);
    // Each click opens the song twice: with the address it has, and after the refusal with a
    // renewed one. A second refusal ends it, and the next click may renew once more.
    for (const size_t click : {1U, 2U}) {
        player.play();
        for (int attempt = 0; attempt < 2; ++attempt) {
            ASSERT_TRUE(QTest::qWaitFor([&] { return !opened().isEmpty(); })) << click << attempt;
            // The count begins after the first opening, so it holds just the request for the
            // renewal.
            if (attempt == 0)
                service_.clearRequests();
            engine->say(error, -5, 403);
        }
        QTest::qWait(100);
        EXPECT_TRUE(opened().isEmpty());
        EXPECT_EQ(service_.requests(getSongs).size(), 1);
    }
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
    // The engine went back to position 0 with each opening, so the 12 seconds must come from what
    // the player kept.
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();
}

TEST_F(PlayerServiceTest, ASongThatFailsWhilePausedStaysSilent) {
    fill(1);
    playing();
    engine->position = 12'000;
    player.pause();
    // The pause reaches the engine after the sound has faded. Before that, the message below would
    // answer a call that wasn't made yet.
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("pause"); }));
    engine->say(paused);
    engine->say(tonvale::player_message::playing); // overtaken by the pause
    EXPECT_FALSE(player.isPlaying());
    // An expired address is renewed at once while a song plays. Here the song is paused, so the
    // renewal has to wait for play().
    std::static_pointer_cast<LQRemoteSong>(player.currentSong())->listenFiles[0].expire = QDateTime();
    engine->say(error, -5);
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();
}

TEST_F(PlayerServiceTest, ADamagedFileIsReplacedOnceAndNotForEver) {
    fill(1);
    playing();
    list().audioPlaylist()->items()[0]->url = "/damaged.mp3";
    // Replacing the damaged file needs an address, and with the details forgotten that takes a
    // request, which fails here. It must stay at one request until the listener clicks again.
    LQRemoteSongDataCenter::sharedInstance().clearCache();
    service_.clearRequests();
    service_.setFault(getSongs, {.status = 503});
    engine->say(error, -5);
    EXPECT_TRUE(QTest::qWaitFor([] { return toast() == "网络错误，请稍候再试"; }));
    QTest::qWait(100);
    EXPECT_EQ(service_.requests(getSongs).size(), 1);
    EXPECT_FALSE(player.isPlaying());
    service_.clearFaults();
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
}

TEST_F(PlayerServiceTest, ADamagedFileThatCannotBeDeletedGivesWayToTheStream) {
    const QString cache = platform::paths::clientApplicationSupport() + "/playerCache/";
    // A folder with something in it stands where the song's file would be, so deleting it as a
    // file fails. It and its level have to be there before fill() looks for the song.
    ASSERT_TRUE(QDir().mkpath(cache + "1001.mp3/stays"));
    QSettings(cache + ".levels", QSettings::IniFormat).setValue("1001", 3);
    fill(1);
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("play " + cache + "1001.mp3 1"); }));
    engine->takeCalls();
    engine->say(error, -19);
    EXPECT_EQ(playing(), "1001-high.mp3");
}

TEST_F(PlayerServiceTest, AnAddressThatLeadsNowhereIsGivenUp) {
    const std::string api = "wexo.nimbara.music.songservice.getsongs";
    // Takes the service's true record before the answers are prepared, so that nothing but the
    // address differs from a usable song.
    const QVariant record = call(QString::fromStdString(api), {{"songIds", QVariantList{1001}}}).data.value();
    for (const char* const address : {"", "//host/1.mp3"}) {
        QString answer = QJsonDocument::fromVariant(record).toJson();
        answer.replace(QRegularExpression(R"("listenFile": "[^"]*")"),
                       QString(R"("listenFile": "%1")").arg(address));
        // Ten answers are more than the attempts that are counted, so a further try gets the bad
        // address again and not the service's good one.
        for (int i = 0; i < 10; ++i)
            gateway_.answerNext(
                api, service::GatewayAnswer::success(QJsonDocument::fromJson(answer.toUtf8()).object()));
        LQRemoteSongDataCenter::sharedInstance().clearCache();
        player.playWithSongIds({"1001"}, "mainlist");
        int attempts = 0;
        const auto isTriedForEver = [&] {
            // Each opening is answered with an error, and that may open the song again at once.
            // The limit of five keeps this loop from running on with it.
            for (; attempts < 5 && !opened().isEmpty(); ++attempts)
                engine->say(error, -19);
            return attempts > 2;
        };
        EXPECT_FALSE(QTest::qWaitFor(isTriedForEver, 700)) << address;
        EXPECT_TRUE(QTest::qWaitFor([&] { return isTriedForEver() || !output->isWanted(); })) << address;
        // Answers that weren't used would otherwise be given to the next address.
        gateway_.reset();
    }
}

// The network was away for a moment when its details were asked for.
TEST_F(PlayerServiceTest, ASongThatCouldNotBePreparedIsTriedAgainAtTheNextClick) {
    fill(1);
    playing();
    output->stop();
    engine->say(stopped);
    // The song is current already and its preparation has failed. Choosing the same row again has
    // to prepare it anew.
    list().audioPlaylist()->items()[0]->setPrepareState(LQAudioPlayItem::PrepareFailed);
    player.play(0);
    EXPECT_EQ(playing(), "1001-high.mp3");
}

TEST_F(PlayerServiceTest, AnotherQualityGoesOnAtTheSamePlace) {
    fill(1);
    playing();
    engine->position = 12'000;
    player.changePlayQuality(2);
    // The name without "-high" is the stream of quality 2 here, as this test puts nothing into the
    // cache.
    EXPECT_EQ(playing(), "1001.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();
    EXPECT_EQ(player.playQuality(), 2);
    EXPECT_EQ(LQGlobalConfiguration::songListeningQuality(), 2);
    EXPECT_EQ(toast(), "音质切换成功");

    engine->say(seekDone);
    engine->position = 15'000;
    output->pause();
    engine->say(paused); // and it stays so
    // While paused, the new quality takes effect without opening the song; the file is opened by
    // the next play(), at 15 seconds.
    player.changePlayQuality(3);
    ASSERT_TRUE(QTest::qWaitFor([&] { return player.playQuality() == 3; }));
    EXPECT_TRUE(opened().isEmpty());
    for (const qint64 quality : {2, 3}) { // chosen again, with nothing open
        engine->say(stopped);
        player.changePlayQuality(quality);
        ASSERT_TRUE(QTest::qWaitFor([&] { return player.playQuality() == quality; }));
        EXPECT_TRUE(opened().isEmpty()) << quality;
    }
    // The engine has reported a stop twice by now, and still the player knows where the song was
    // left.
    EXPECT_NEAR(player.playbackTime(), 15, 0.1);
    player.play();
    EXPECT_EQ(playing(), "1001-high.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 15000")) << engine->calls.join(' ').toStdString();

    service_.clearRequests();
    service_.setFault(getSongs, {.delay = 1min, .times = 1});
    player.changePlayQuality(2);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(getSongs).empty(); }));
    // Quality 3 is chosen again while the answer for 2 is held. When that comes, it must neither
    // open a file nor change the setting.
    player.changePlayQuality(3); // rather not
    service_.clearFaults();
    QTest::qWait(300);
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_EQ(LQGlobalConfiguration::songListeningQuality(), 3);
}

// It was kept in a better one than the listener had chosen.
TEST_F(PlayerServiceTest, AQualityHoldsForTheNextSongsThoughThisOneHasItAlready) {
    fill(1);
    playing();
    // Lowers the setting while the song plays on in the high quality. Choosing what already plays
    // changes nothing for this song but has to be written down for the next ones.
    LQGlobalConfiguration::setSongListeningQuality(LQQualityStandard);
    player.changePlayQuality(player.playQuality());
    EXPECT_EQ(LQGlobalConfiguration::songListeningQuality(), LQQualityHigh);
}

TEST_F(PlayerServiceTest, ASongRemovedBeforeItsFirstSoundGivesWayToTheNext) {
    fill(3);
    playing();
    list().removePlayItemWithIndex(0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return opened() == QStringList("1002-high.mp3"); }));
    // This is the old song's end, which arrives after 1002 was opened. It must not be taken for
    // the end of 1002, which is prepared but hasn't sounded when it is removed.
    engine->say(stopped);
    engine->say(prepared);
    list().removePlayItemWithIndex(0);
    EXPECT_EQ(playing(), "1003-high.mp3");
}

TEST_F(PlayerServiceTest, FollowsChangesOfItsList) {
    fill(3);
    EXPECT_EQ(playing(), "1001-high.mp3"); // nobody asked for another one
    list().removePlayItemWithIndex(0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return opened() == QStringList("1002-high.mp3"); }));
    // 1004 goes right behind the current song, which makes 1002, 1004, 1003. That is why the next
    // removal leads to 1004.
    lists.activeList()->addSongIdArray({1004}, LQSongPlaylist::Next);
    ASSERT_TRUE(QTest::qWaitFor([&] { return list().numberOfItems() == 3; }));
    list().removePlayItemWithIndex(0); // while it opens
    EXPECT_EQ(playing(), "1004-high.mp3");
    output->pause();
    engine->say(paused);
    // Removing a paused song shows the one behind it without opening it.
    list().removePlayItemWithIndex(0);
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_EQ(player.currentSong()->songId, 1003);
    // Songs for a list that isn't active must leave the current song alone.
    lists.listById("other")->addSongIdArray({1001}, LQSongPlaylist::Replace);
    QTest::qWait(200);
    EXPECT_EQ(player.currentSong()->songId, 1003);
    list().removeAllPlayItems();
    player.play();
    EXPECT_EQ(toast(), "没有可以播放的歌曲");
}
