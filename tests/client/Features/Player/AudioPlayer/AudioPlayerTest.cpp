#include "Player/AudioPlayer/TrustedDuration.h"
#include "ScriptedEngine.h"
#include "SoundEffect/RecordedEffects.h"

#include <QTest>
#include <gmock/gmock.h>

using namespace testing;
using namespace tonvale::player_message;

namespace {

const QString stream = "http://host/1.mp3";

PlayItemPtr itemOf(qint64 songId, const QString& url = stream, double duration = 200) {
    const auto item = std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Remote, songId);
    item->url = url;
    item->duration = duration;
    item->setPrepareState(url.isNull() ? LQAudioPlayItem::NotPrepared : LQAudioPlayItem::Prepared);
    return item;
}

// Prepares when the test says so.
struct Provider : LQAudioPlayerPlayItemDetailProvider {
    bool canPreparePlayItem(const LQAudioPlayItem& item) const override {
        return item.prepareState() != LQAudioPlayItem::Prepared;
    }
    void preparePlayItemIfNeeded(const PlayItemPtr& item) override {
        item->setPrepareState(LQAudioPlayItem::Preparing);
    }
};

struct AudioPlayerTest : Test {
    static constexpr std::chrono::milliseconds patience{150}; // three seconds, for this test

    AudioPlayerTest() {
        player.setDetailProvider(provider);
        QObject::connect(&player, &LQAudioPlayer::stateChanged, [&](auto state) { states << state; });
        QObject::connect(&player, &LQAudioPlayer::playException,
                         [&](auto, const LQError& error) { errors << error; });
        QObject::connect(&player, &LQAudioPlayer::willBeginPlayItem,
                         [&](const PlayItemPtr& item) { item->cachePath = "/tmp/1.mp3"; });
    }

    void playAt30Seconds(const PlayItemPtr& item) {
        player.setPlayItem(item);
        player.play();
        engine->beginPlaying();
        engine->position = 30'000;
        engine->takeCalls();
    }

    std::shared_ptr<test::ScriptedEngine::Script> engine = std::make_shared<test::ScriptedEngine::Script>();
    test::RecordedEffects effects;
    std::shared_ptr<Provider> provider = std::make_shared<Provider>();
    LQAudioPlayer player{std::make_unique<test::ScriptedEngine>(engine), effects.manager,
                         [engine = engine] { return engine->now; }, patience};
    QList<LQAudioPlayer::State> states;
    QList<LQError> errors;
};

} // namespace

TEST_F(AudioPlayerTest, OpensThenStartsThenPlays) {
    player.setPlayItem(itemOf(1));
    QObject::connect(&player, &LQAudioPlayer::willBeginPlayItem, [&] { effects.calls << "begin"; });
    player.play();
    EXPECT_THAT(engine->takeCalls(), ElementsAre("cache /tmp/1.mp3", "play " + stream + " 0"));
    EXPECT_THAT(effects.takeCalls(), ElementsAre("begin", "reverb reset", "equalizer reset", "bass reset",
                                                 "treble reset", "virtualizer reset"));
    states.clear();
    engine->say(stopped); // of the song before
    player.play();        // impatient
    EXPECT_TRUE(engine->calls.isEmpty());
    engine->duration = 200'000;
    engine->say(prepared);
    EXPECT_THAT(engine->takeCalls(), ElementsAre("start"));
    engine->say(playing);
    EXPECT_THAT(states, ElementsAre(LQAudioPlayer::Stopped, LQAudioPlayer::Playing));
    player.pause();
    player.play();
    EXPECT_THAT(engine->takeCalls(), ElementsAre("pause", "resume"));
}

TEST_F(AudioPlayerTest, ReportsOnceThatNothingComes) {
    player.setPlayItem(itemOf(1));
    player.play();
    EXPECT_TRUE(errors.isEmpty());
    ASSERT_TRUE(QTest::qWaitFor([&] { return !errors.isEmpty(); }));
    QTest::qWait(400); // it doesn't say so again
    ASSERT_EQ(errors.size(), 1);
    EXPECT_EQ(errors[0].domain, "LQPlayerSDKError");
    EXPECT_EQ(errors[0].code, 400010000);
    engine->beginPlaying(); // late, but it comes
    EXPECT_EQ(player.state(), LQAudioPlayer::Playing);
}

TEST_F(AudioPlayerTest, ShowsTheTargetUntilTheEngineIsThere) {
    playAt30Seconds(itemOf(1));
    for (const double nowhere : {-0.01, 1.01, std::nan("")})
        player.seek(nowhere);
    EXPECT_TRUE(engine->calls.isEmpty());

    player.seek(0.5);
    EXPECT_THAT(engine->takeCalls(), ElementsAre("seek 100000"));
    engine->position = 30'500;
    EXPECT_DOUBLE_EQ(player.currentTime(), 100);
    EXPECT_NEAR(player.duration(), 200, 0.001);
    engine->position = 100'200;
    engine->say(seekDone);
    EXPECT_DOUBLE_EQ(player.currentTime(), 100.2);

    player.stop();
    player.seek(0.25); // where to begin the next time
    EXPECT_DOUBLE_EQ(player.currentTime(), 50);
    player.play();
    engine->takeCalls();
    engine->beginPlaying();
    EXPECT_THAT(engine->takeCalls(), ElementsAre("seek 50000", "start"));
    player.stop();
    player.play(); // but not for ever
    engine->takeCalls();
    engine->beginPlaying();
    EXPECT_THAT(engine->takeCalls(), ElementsAre("start"));
}

TEST_F(AudioPlayerTest, AStreamWithoutALengthHasTheListedOne) {
    const PlayItemPtr item = itemOf(1);
    player.setPlayItem(item);
    player.play();
    EXPECT_EQ(player.duration(), 0);
    engine->beginPlaying(0);
    EXPECT_EQ(player.duration(), 200);
    EXPECT_EQ(item->duration, 200);
    engine->takeCalls();
    player.seek(0.5);
    EXPECT_THAT(engine->takeCalls(), ElementsAre("seek 100000"));
}

TEST_F(AudioPlayerTest, WaitsForAnItemThatIsBeingPrepared) {
    const PlayItemPtr item = itemOf(1, {});
    player.setPlayItem(item);
    EXPECT_EQ(item->prepareState(), LQAudioPlayItem::Preparing);
    player.play();
    EXPECT_TRUE(engine->calls.isEmpty());
    item->url = stream;
    item->setPrepareState(LQAudioPlayItem::Prepared);
    EXPECT_THAT(engine->takeCalls(), Contains("play " + stream + " 0"));

    const PlayItemPtr failing = itemOf(2, {});
    player.setPlayItem(failing);
    player.play();
    failing->setPrepareState(LQAudioPlayItem::PrepareFailed);
    ASSERT_EQ(errors.size(), 1);
    EXPECT_EQ(errors[0].message, "Prepare Failed");

    const PlayItemPtr unwanted = itemOf(3, {});
    player.setPlayItem(unwanted);
    player.play();
    player.pause();
    engine->takeCalls();
    unwanted->url = stream;
    unwanted->setPrepareState(LQAudioPlayItem::Prepared);
    EXPECT_TRUE(engine->calls.isEmpty());
}

// As a song is whose address has expired, while it still plays from there.
TEST_F(AudioPlayerTest, AnItemThatIsPreparedAnewPlaysOn) {
    const PlayItemPtr item = itemOf(1);
    playAt30Seconds(item);
    for (const auto end : {LQAudioPlayItem::Prepared, LQAudioPlayItem::PrepareFailed}) {
        item->url = QString();
        item->setPrepareState(LQAudioPlayItem::Preparing);
        player.pause();
        player.play();
        item->setPrepareState(end);
        player.seek(0.5);
        EXPECT_THAT(engine->takeCalls(), ElementsAre("pause", "resume", "seek 100000")) << end;
        EXPECT_TRUE(errors.isEmpty()) << end;
    }
}

TEST_F(AudioPlayerTest, AStreamThatBreaksRightAfterAPauseStaysSilent) {
    playAt30Seconds(itemOf(1));
    engine->say(downloadSpeed, 60);
    player.pause();
    engine->say(error, -5); // before it has told of the pause
    EXPECT_TRUE(errors.isEmpty());
    EXPECT_EQ(player.state(), LQAudioPlayer::Stopped);
    EXPECT_EQ(player.currentTime(), 30);
    player.play();
    engine->beginPlaying();
    EXPECT_THAT(engine->calls, Contains("seek 30000"));
}

TEST_F(AudioPlayerTest, APauseWhileItOpensHolds) {
    player.setPlayItem(itemOf(1));
    player.play();
    player.pause();
    engine->takeCalls();
    engine->say(prepared);
    EXPECT_TRUE(engine->calls.isEmpty());
    EXPECT_EQ(player.state(), LQAudioPlayer::Paused);
    player.play();
    EXPECT_THAT(engine->takeCalls(), ElementsAre("start"));

    player.stop();
    player.play();
    player.pause();
    engine->say(error, -19);
    EXPECT_TRUE(errors.isEmpty());
    engine->takeCalls();
    player.play();
    EXPECT_THAT(engine->takeCalls(), Contains("play " + stream + " 0"));
}

TEST_F(AudioPlayerTest, AnEqualItemPlaysOnAndAnotherOneStops) {
    const PlayItemPtr first = itemOf(1);
    playAt30Seconds(first);
    player.setPlayItem(itemOf(1, "http://host/other.mp3"));
    EXPECT_EQ(player.currentPlayItem(), first);
    EXPECT_TRUE(engine->calls.isEmpty());

    const PlayItemPtr second = itemOf(2);
    player.setPlayItem(second);
    EXPECT_THAT(engine->takeCalls(), ElementsAre("stop"));
    EXPECT_EQ(first->metric.playedDuration, 30);
    EXPECT_EQ(second->metric.playedDuration, 0);
}

TEST_F(AudioPlayerTest, AnErrorLeavesThePlaceToGoOnFrom) {
    const PlayItemPtr item = itemOf(1);
    playAt30Seconds(item);
    engine->say(downloadSpeed, 60);
    engine->position = 0; // the engine has closed the song
    engine->say(error, -19, 403);
    ASSERT_EQ(errors.size(), 1);
    EXPECT_EQ(errors[0].domain, "LQPlayerEngineError");
    EXPECT_EQ(errors[0].code, -19);
    EXPECT_EQ(errors[0].details["iError"], 403);
    EXPECT_EQ(item->metric.playedDuration, 30);
    EXPECT_EQ(player.state(), LQAudioPlayer::Stopped);
    for (int attempt = 0; attempt < 2; ++attempt) { // the line breaks again at once
        EXPECT_EQ(player.currentTime(), 30);
        engine->takeCalls();
        player.play();
        engine->beginPlaying();
        EXPECT_THAT(engine->calls, Contains("seek 30000"));
        engine->say(seekDone);
        engine->position = 0;
        engine->say(error, -19);
    }
}

TEST_F(AudioPlayerTest, MeasuresEachPlay) {
    const PlayItemPtr item = itemOf(1);
    playAt30Seconds(item);
    for (const int speed : {100, 50, 7})
        engine->say(downloadSpeed, speed);
    EXPECT_EQ(item->metric.downloadSpeed, 52);
    for (const double seconds : {2.9, 3.1}) {
        engine->now = item->metric.startToPlayTime + seconds;
        engine->say(bufferingStarted);
    }
    EXPECT_EQ(item->metric.blockTimes, 1);
    EXPECT_EQ(item->metric.fileSize, 3'000'000'000);
    engine->say(streamCached);
    engine->say(downloadSpeed, 1000);
    EXPECT_EQ(item->metric.downloadSpeed, 52);

    player.stop();
    player.play();
    engine->say(downloadSpeed, 10);
    EXPECT_EQ(item->metric.downloadSpeed, 10);
}

TEST(TrustedDurationTest, AStreamsGuessedDurationGivesWayToTheListedOne) {
    const struct {
        double engine, listed;
        bool isStream;
        double trusted;
    } cases[] = {
        {131.7, 120, true, 120},   {131.7, 120, false, 131.7},
        {122.3, 120, true, 122.3}, {122.5, 120, true, 120},
        {10.9, 10, true, 10.9}, // listed in whole seconds
        {240, 1, true, 240},    // nothing was listed
        {0, 120, true, 120},       {0, 1, true, 0},
    };
    for (const auto& [engine, listed, isStream, trusted] : cases)
        EXPECT_EQ(trustedDuration(engine, listed, isStream), trusted) << engine << " of " << listed;
}
