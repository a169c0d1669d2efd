#include "PlayerFixture.h"
#include "Settings/LQGlobalConfiguration.h"

#include <QJsonArray>
#include <QJsonDocument>

using namespace testing;
using namespace tonvale::player_message;

namespace {

struct PlayerServiceTest : PlayerFixture {
    // A list of the service's songs from 1001 on, while nothing plays.
    void fill(int count) {
        QList<qint64> ids;
        for (int i = 0; i < count; ++i)
            ids << 1001 + i;
        list().addSongIdArray(ids, LQSongPlaylist::Replace);
        EXPECT_TRUE(QTest::qWaitFor([&] { return list().numberOfItems() == count; }));
    }
};

} // namespace

TEST_F(PlayerServiceTest, PlaysSongsByTheirIdentifiers) {
    player.playWithSongIds({"1001", "1002", "1003"}, "mainlist", 1);
    EXPECT_EQ(playing(), "1002-high.mp3");
    EXPECT_TRUE(player.isPlaying());
    EXPECT_EQ(player.currentSong()->songName, "伞骨第七根");
    EXPECT_EQ(player.playQuality(), 3);
    EXPECT_EQ(list().numberOfItems(), 3);
    engine->say(completed);
    EXPECT_EQ(playing(), "1003-high.mp3");

    player.playWithSongIds({"1004"}, "another");
    EXPECT_EQ(playing(), "1004-high.mp3");
    EXPECT_EQ(list().identifier(), "another");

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
    EXPECT_EQ(player.progress(), 0.5);
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("seek 24000"); }));
    engine->say(seekDone);
    engine->say(tonvale::player_message::playing);
    EXPECT_TRUE(QTest::qWaitFor([&] { return heard.endsWith(0.5); }, 700));
    ASSERT_EQ(heard.size(), 11);
    for (int tick = 0; tick <= 10; ++tick)
        EXPECT_NEAR(heard[tick], tick * 0.05, 1e-9);
    EXPECT_EQ(player.volume(), 0.5);

    player.pause();
    EXPECT_EQ(engine->volume, 0);
    EXPECT_EQ(player.volume(), 0.5); // what the listener set
    EXPECT_FALSE(player.isMute());
    player.setMute(true);
    player.setMute(true);
    EXPECT_EQ(player.volume(), 0);
    player.setMute(false);
    EXPECT_EQ(player.volume(), 0.5);
    player.seek(1.2);
    player.seek(std::nan(""));
    QTest::qWait(60);
    EXPECT_EQ(engine->takeCalls().filter("seek").size(), 1);
}

// The row that was clicked plays, not the one that was current.
TEST_F(PlayerServiceTest, AskedForASongWithoutAnAddressItGetsThatSongOne) {
    fill(5);
    playing(); // the first song of a new queue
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
    ASSERT_TRUE(QTest::qWaitFor([&] { return item->prepareState() == LQAudioPlayItem::PrepareFailed; }));
    list().audioPlaylist()->appendPlayItems({item}); // as a kept queue has it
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
    item->updateWithRemoteSong(std::make_shared<LQRemoteSong>(QVariantMap{{"songId", 1002}}));
    item->setPrepareState(LQAudioPlayItem::PrepareFailed);
    LQRemoteSongDataCenter::sharedInstance().clearCache();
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
    const auto record = QJsonDocument::fromJson(R"({"songs": [{"songId": 1002, "purviewRoleVOs": [
        {"quality": "h", "isExist": true, "operationVOs": [{"purpose": 1, "upgradeRole": 0}]}]}]})")
                            .object();
    const PlayItemPtr item = list().audioPlaylist()->items()[1];
    item->updateWithRemoteSong(
        std::make_shared<LQRemoteSong>(record["songs"].toArray()[0].toObject().toVariantMap()));
    item->setPrepareState(LQAudioPlayItem::PrepareFailed);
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
    std::static_pointer_cast<LQRemoteSong>(item->song())->listenFiles[0].expire = QDateTime();
    engine->position = 12'000;
    engine->say(downloadSpeed, 100);
    engine->say(error, -5);
    EXPECT_EQ(playing(), "1001-high.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();

    engine->say(error, -5); // now it's the song's own fault
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_FALSE(player.isPlaying());
}

// The network was away for a moment when its details were asked for.
TEST_F(PlayerServiceTest, ASongThatCouldNotBePreparedIsTriedAgainAtTheNextClick) {
    fill(1);
    playing();
    output->stop();
    engine->say(stopped);
    list().audioPlaylist()->items()[0]->setPrepareState(LQAudioPlayItem::PrepareFailed);
    player.play(0);
    EXPECT_EQ(playing(), "1001-high.mp3");
}

TEST_F(PlayerServiceTest, AnotherQualityGoesOnAtTheSamePlace) {
    fill(1);
    playing();
    engine->position = 12'000;
    player.changePlayQuality(2);
    EXPECT_EQ(playing(), "1001.mp3");
    EXPECT_TRUE(engine->calls.contains("seek 12000")) << engine->calls.join(' ').toStdString();
    EXPECT_EQ(player.playQuality(), 2);
    EXPECT_EQ(LQGlobalConfiguration::songListeningQuality(), 2);
    EXPECT_EQ(toast(), "音质切换成功");
    LQGlobalConfiguration::setSongListeningQuality(3);
}

TEST_F(PlayerServiceTest, FollowsChangesOfItsList) {
    fill(3);
    EXPECT_EQ(playing(), "1001-high.mp3"); // nobody asked for another one
    list().removePlayItemWithIndex(0);
    EXPECT_EQ(playing(), "1002-high.mp3");
    engine->say(paused);
    list().removePlayItemWithIndex(0);
    QTest::qWait(100);
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_EQ(player.currentSong()->songId, 1003);
    lists.listById("other")->addSongIdArray({1001}, LQSongPlaylist::Replace);
    QTest::qWait(200);
    EXPECT_EQ(player.currentSong()->songId, 1003);
    list().removeAllPlayItems();
    player.play();
    EXPECT_EQ(toast(), "没有可以播放的歌曲");
}
