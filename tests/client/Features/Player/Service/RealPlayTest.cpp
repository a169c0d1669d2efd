/*
 * Plays a song with the real engine from the development service and follows its file into the
 * cache. The steps build on each other: the stream is played and kept, the player seeks in it, the
 * kept file plays without a request, and after the file is damaged the stream is fetched again.
 */
#include "../../../Foundation/Gateway/GatewayFixture.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Service/LQPlayerService.h"
#include "platform/MainThread.h"

using namespace testing;

// With the real engine, the development service's songs and a silent sound server.
TEST_F(GatewayFixture, AStreamIsKeptWhileItPlaysOn) {
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    const auto& cache = LQSongCacheManager::sharedInstance();
    const auto cached = [&] { return cache.cacheSongPathForSongId(1001); };
    LQPlaylistManager lists;
    LQPlayerService player(std::make_unique<LQAudioListPlayer>());
    const auto plays = [&](double place) {
        return QTest::qWaitFor([&] {
            // The lower bound shows that the sound moves on from the place, the upper one that the
            // seek took effect: after the seek from 0.9 to 0.1, progress has to be below 0.2.
            return player.isPlaying() && player.progress() > place + 0.005 && player.progress() < place + 0.1;
        });
    };
    player.playWithSongIds({"1001"}, "mainlist");
    EXPECT_TRUE(plays(0));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !cached().isNull(); }));
    EXPECT_EQ(cache.levelOfSongId(1001), 3);
    for (const double place : {0.9, 0.1}) { // its file has gone from where the engine put it
        player.seek(place);
        EXPECT_TRUE(plays(place)) << place << ' ' << player.progress();
    }

    service_.clearRequests();
    player.playNext(); // the only song, again
    EXPECT_TRUE(plays(0));
    EXPECT_TRUE(service_.requests("/audio/").empty());

    QFile kept(cached());
    ASSERT_TRUE(kept.open(QIODevice::WriteOnly));
    // The cache still names this file, so the next start meets the damage and has to turn to the
    // service.
    kept.write("damaged");
    kept.close();
    player.playNext();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !service_.requests("/audio/").empty(); }));
    EXPECT_TRUE(plays(0));
}
