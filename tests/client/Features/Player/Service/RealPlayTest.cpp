#include "../../../Foundation/Gateway/GatewayFixture.h"
#include "Library/LQSongCacheManager.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Queue/LQPlaylistManager.h"
#include "Player/Service/LQPlayerService.h"
#include "platform/MainThread.h"
#include "platform/Paths.h"

#include <QDir>

using namespace testing;

// With the real engine, the development service's songs and a silent sound server.
TEST_F(GatewayFixture, AStreamIsKeptWhileItPlaysOn) {
    tonvale::setMainThreadRunner(platform::runOnMainThread);
    LQPlaylistManager lists;
    LQPlayerService player(std::make_unique<LQAudioListPlayer>());
    player.playWithSongIds({"1001"}, "mainlist");
    ASSERT_TRUE(QTest::qWaitFor([&] { return player.playbackTime() > 0.2; }));
    const QDir streams(platform::paths::clientApplicationSupport() + "/Tmp/playerCache");
    EXPECT_TRUE(QTest::qWaitFor([&] { return streams.isEmpty(); }, 20000)) << streams.entryList().join(' ').toStdString();
    for (const double place : {0.9, 0.1}) {
        player.seek(place);
        EXPECT_TRUE(QTest::qWaitFor([&] {
            return player.progress() > place + 0.01 && player.progress() < place + 0.05 && player.isPlaying();
        })) << place << ' ' << player.progress();
    }
}
