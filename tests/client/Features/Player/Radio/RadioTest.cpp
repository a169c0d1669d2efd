/*
 * Runs radio queues through the whole player and checks when they ask for more songs, which edits
 * they turn down and what stays when the service has nothing to offer. A test prepares the
 * gateway's answer before the call that asks for it, and playing() then waits for the opened song
 * and lets the scripted engine play it. Where order matters, a fault with a long delay holds an
 * answer back until the faults are cleared.
 */
#include "../Service/PlayerFixture.h"
#include "Player/Radio/LQRadioPlaylist.h"
#include "Widgets/HUD/LQSpinner.h"

#include <QJsonArray>

#include <numeric>

using namespace testing;
using namespace std::chrono_literals;

namespace {

constexpr auto radioSongs = "wexo.nimbara.music.radio.getradiosongs";

struct RadioTest : PlayerFixture {
    // The next answer has these many songs from 1001 on.
    void expectSongs(int count) {
        QList<int> songs(count);
        std::iota(songs.begin(), songs.end(), 1001);
        expectSongs(songs);
    }
    void expectSongs(const QList<int>& songs) {
        QJsonArray records;
        for (const int song : songs)
            records.append(QJsonObject{{"songId", song}});
        gateway_.answerNext(radioSongs, service::GatewayAnswer::success(QJsonObject{{"list", records}}));
    }
    size_t requests() const { return gateway_.calls(radioSongs).size(); }
};

} // namespace

TEST_F(RadioTest, AsksForMoreSongsNearItsEnd) {
    expectSongs(10);
    player.radioArtist(7);
    EXPECT_EQ(toast(), "正在播放艺人电台");
    EXPECT_EQ(playing(), "1001-high.mp3");
    ASSERT_EQ(list().identifier(), "artist");
    ASSERT_EQ(list().numberOfItems(), 10);
    const QJsonObject request = gateway_.calls(radioSongs)[0].model;
    EXPECT_EQ(request, QJsonObject({{"radioType", 5}, {"extraId", 7}, {"limit", 20}}));

    // Index 7 of ten still has two songs behind it, which is too early to ask. The short wait
    // gives an unwanted request time to show up in the count.
    player.play(7);
    playing();
    QTest::qWait(50);
    EXPECT_EQ(requests(), 1);
    // The second batch runs from 1001 to 1012 and so repeats the ten songs that are there. The
    // final count of 12 shows that just 1011 and 1012 were added; with the repeated ones it would
    // be 22.
    expectSongs(12);
    const std::string details = "/gw/wexo.nimbara.music.songservice.getsongs";
    service_.clearRequests();
    // With the details held back, the new identifiers are known but the songs can't join the list
    // yet. The move back to index 8 falls into this gap and must not start a third request.
    service_.setFault(details, {.delay = 1min, .times = 1});
    list().moveToIndex(8);
    list().moveToIndex(9);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(details).empty(); }));
    list().moveToIndex(8); // the new songs are still being added
    service_.clearFaults();
    ASSERT_TRUE(QTest::qWaitFor([&] { return list().numberOfItems() == 12; }));
    EXPECT_EQ(requests(), 2);
}

TEST_F(RadioTest, SongsThatComeAfterItWasClearedDoNotPlay) {
    // The list is cleared at two moments: while the identifiers are on their way, and while the
    // details for them are.
    for (const std::string& late :
         {"/gw/" + std::string(radioSongs), std::string("/gw/wexo.nimbara.music.songservice.getsongs")}) {
        expectSongs(5);
        player.radioArtist(7);
        playing();
        service_.clearRequests();
        expectSongs({1006, 1007});
        service_.setFault(late, {.delay = 1min, .times = 1});
        list().moveToIndex(4);
        ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(late).empty(); }));
        list().removeAllPlayItems();
        service_.clearFaults(); // now they come
        // Nothing is expected to happen, so there is no event to wait for, just a time in which a
        // late song could appear.
        QTest::qWait(300);
        EXPECT_EQ(list().numberOfItems(), 0) << late;
        EXPECT_TRUE(opened().isEmpty()) << late;
    }
}

TEST_F(RadioTest, ABatchWithTheCurrentSongGoesOnBehindIt) {
    expectSongs(5);
    player.radioGuess();
    playing();
    // 1004 is in this batch and is also the song that play(3) makes current. It isn't added twice,
    // so five songs and two new ones make 7, and 1005 and 1006 follow it.
    expectSongs({1006, 1004, 1007});
    player.play(3);
    EXPECT_EQ(playing(), "1004-high.mp3");
    ASSERT_TRUE(QTest::qWaitFor([&] { return list().numberOfItems() == 7; }));
    for (const char* const next : {"1005-high.mp3", "1006-high.mp3"}) {
        player.playNext();
        EXPECT_EQ(playing(), next);
    }
}

TEST_F(RadioTest, OnlyTheServiceEditsIt) {
    expectSongs(3);
    player.radioGuess();
    playing();
    // The callback of the add fails the test if it is called, as an edit that is turned down
    // reports no added songs.
    for (const auto& edit : std::vector<std::function<void()>>{
             [&] { list().addSongIdArray({1005}, LQSongPlaylist::Tail, [](qint64) { FAIL(); }); },
             [&] { list().removePlayItemWithIndex(0); }, [&] { list().movePlayItemFromIndex(0, 2); }}) {
        edit();
        EXPECT_EQ(toast(), "电台模式不支持列表编辑");
        EXPECT_EQ(list().songWithIndex(0)->songId, 1001);
        EXPECT_EQ(list().numberOfItems(), 3);
    }
    // The cast isn't checked at run time. It holds because radioGuess() has made the radio the
    // active list.
    static_cast<LQRadioPlaylist&>(list()).dislikeCurrent();
    EXPECT_EQ(playing(), "1002-high.mp3");
    const auto dislikes = [&] { return gateway_.calls("wexo.nimbara.fav.songfavoriteservice.unlikesong"); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return !dislikes().empty(); }));
    EXPECT_EQ(dislikes()[0].model["songIds"], "1001");
}

TEST_F(RadioTest, WhatPlaysGoesOnWhenThereIsNoAnswer) {
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    gateway_.answerNext(radioSongs, service::GatewayAnswer::failure("FAIL", "away"));
    player.radioGuess();
    ASSERT_TRUE(QTest::qWaitFor([&] { return requests() == 1; }));
    QTest::qWait(100);
    EXPECT_EQ(list().identifier(), "mainlist");
    EXPECT_TRUE(player.isPlaying());
}

TEST_F(RadioTest, PlaysSongsLikeTheOneThatPlays) {
    const std::string similarSongs = "wexo.nimbara.recommend.songservice.getroamingsongs";
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    gateway_.answerNext(similarSongs, service::GatewayAnswer::success());
    player.radioSimilarSongs(1002);
    ASSERT_TRUE(QTest::qWaitFor([] { return toast() == "没有找到相似歌曲"; }));
    EXPECT_EQ(list().identifier(), "mainlist");

    // Here "list" is null and the record stands under "songs", so the search has to read the
    // latter. It has one record, so the other of the two items below doesn't come from the answer.
    gateway_.answerNext(similarSongs,
                        service::GatewayAnswer::success(QJsonObject{
                            {"list", QJsonValue()}, {"songs", QJsonArray{QJsonObject{{"songId", 1003}}}}}));
    player.radioSimilarSongs(1001);
    for (const QWidget* const widget : QApplication::allWidgets())
        EXPECT_FALSE(qobject_cast<const LQSpinner*>(widget)) << "the search has a picture of its own";
    ASSERT_TRUE(QTest::qWaitFor([&] { return list().identifier() == "similarRadio"; }));
    EXPECT_EQ(list().numberOfItems(), 2);
    EXPECT_EQ(toast(), "下一首开始播放相似歌曲");
    QTest::qWait(100);
    // Changing to the new list must not open the playing song a second time.
    EXPECT_TRUE(opened().isEmpty());
    EXPECT_TRUE(player.isPlaying());
    player.playNext();
    EXPECT_NE(playing(), "1001-high.mp3");
}
