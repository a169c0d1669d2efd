/*
 * Checks what the statistics object reports while a song is played, left, completed or fails.
 * Tests drive it by hand through startPlay, playing and the ending calls, with no player involved.
 * Reports come out in two places: play logs sent to the gateway, read back by playlogs(), and
 * analytics events, which the sink turns into short rows.
 */
#include "../../../Foundation/Gateway/GatewayFixture.h"
#include "Player/Statistics/LQPlayerStatisicsUtil.h"
#include "Statistics/ZKAnalytics.h"

using namespace testing;
using namespace std::chrono_literals;

namespace {

constexpr auto addPlaylog = "wexo.nimbara.playlog.facade.playlogservice.addplaylog";

struct PlayStatisticsTest : GatewayFixture {
    struct Sink : ZKAnalyticsSink {
        void take(const QVariantMap& event) override {
            // A dimension missing from the map reads as an empty string, so the row shows
            // whichever of the two the event carries, as in "onePlay begin".
            if (event["kind"] == "monitor")
                rows << event["table"].toString() + ' ' +
                            (event["dimensions"].toMap()["playType"].toString() +
                             event["dimensions"].toMap()["isSuccess"].toString());
            else
                rows << event["label"].toString();
        }
        QStringList rows;
    };

    PlayStatisticsTest() { ZKAnalytics::getInstance().setSink(sink); }
    // Detaches the sink so that later tests do not report into this fixture's rows.
    ~PlayStatisticsTest() override { ZKAnalytics::getInstance().setSink(nullptr); }

    static PlayItemPtr itemOf(qint64 songId) {
        const auto item = std::make_shared<LQAudioPlayItem>();
        item->updateWithRemoteSong(std::make_shared<LQRemoteSong>(QVariantMap{{"songId", songId}}));
        return item;
    }

    // Start points that the service was told, once these many have come, and nothing more does.
    QList<int> playlogs(size_t count) {
        // A timeout fails the test but still returns the logs that came. The list is cumulative,
        // so count includes the logs of earlier songs in the same test.
        EXPECT_TRUE(QTest::qWaitFor([&] { return gateway_.calls(addPlaylog).size() >= count; }));
        // Leaves time for a surplus log to arrive and show up in the result.
        QTest::qWait(50);
        QList<int> points;
        for (const auto& call : gateway_.calls(addPlaylog))
            points << call.model["startPoint"].toInt();
        return points;
    }

    std::shared_ptr<Sink> sink = std::make_shared<Sink>();
    LQPlayerStatisicsUtil statistics{[] { return 3; }, 300ms}; // two minutes, for this test
    PlayItemPtr song = itemOf(1001);
};

} // namespace

TEST_F(PlayStatisticsTest, ASongIsLoggedAtItsBeginningAndAfterTwoMinutes) {
    statistics.startPlay(song);
    statistics.playing(song);
    EXPECT_THAT(playlogs(2), ElementsAre(1, 120)); // also when it is paused: the clock goes on
    statistics.playing(song);
    statistics.completePlay(song);
    // With the log at 120 already sent, neither playing again nor completing may send another,
    // even after a further full interval.
    QTest::qWait(300);
    EXPECT_THAT(playlogs(2), ElementsAre(1, 120));
    EXPECT_EQ(gateway_.calls(addPlaylog)[0].model["type"], 17);

    statistics.startPlay(song = itemOf(1002)); // skipped early
    statistics.playing(song);
    statistics.leave(song);
    // Longer than the 300 ms interval, so a log at 120 still pending after leave() would have been
    // sent by now.
    QTest::qWait(400);
    statistics.startPlay(itemOf(0)); // no song of the service
    EXPECT_THAT(playlogs(3), ElementsAre(1, 120, 1));

    statistics.startPlay(song = itemOf(1003)); // a short one
    statistics.playing(song);
    // Completing before the interval is over sends the log at 120 without waiting for it; the five
    // are the three earlier logs plus these two.
    statistics.completePlay(song);
    EXPECT_THAT(playlogs(5), UnorderedElementsAre(1, 120, 1, 1, 120)); // sent at once: either may come first
}

TEST_F(PlayStatisticsTest, EachPlayHasOneRecordOfEachKind) {
    statistics.startPlay(song);
    statistics.playing(song);
    // The repeated playing() and leave() must add no rows.
    statistics.playing(song);
    statistics.leave(song);
    statistics.leave(song);
    EXPECT_THAT(sink->rows, ElementsAre("onePlay begin", "beforePlay success", "playsonginfo", "playsong",
                                        "playing success", "onePlay end"));
    sink->rows.clear();
    statistics.startPlay(song);
    // A failure before playing() closes the play by itself: "onePlay end" comes without leave(),
    // and "beforePlay" is reported as failed instead of success.
    statistics.exception(song, {"engine", -5, {}, {}});
    EXPECT_THAT(sink->rows, ElementsAre("onePlay begin", "playException", "playsong", "beforePlay failed",
                                        "onePlay end"));
}
