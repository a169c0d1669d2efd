/*
 * Sends text commands through the shell and checks what they do to the player and its active list.
 * The fixture sets the shell up and registers the commands before a test runs one; run() then puts
 * the scheme in front, and parameters come as a query in the command or as a map. Results are read
 * from the engine's calls and from the songs of the active list, often after a wait, since the
 * details of songs come from the service.
 */
#include "Player/Service/PlayerCommands.h"
#include "PlayerFixture.h"
#include "Shell/LQShell.h"
#include "Shell/Valve/LQValves.h"

using namespace testing;
using namespace std::chrono_literals;

namespace {

// One type plays both parts: the shell owns the configuration, and authorityService() makes a
// separate object for its caller to own.
struct Everybody : LQMacPipelineConfiguration, LQAuthorityService {
    QString loginCommand() const override { return {}; }
    bool isLogin() const override { return true; }
    std::unique_ptr<LQAuthorityService> authorityService() const override {
        return std::make_unique<Everybody>();
    }
};

struct PlayerCommandsTest : PlayerFixture {
    PlayerCommandsTest() {
        // The shell is a shared instance that outlives a test, so each test sets its pipeline
        // again.
        LQShell::sharedInstance().configPipeline(std::make_unique<Everybody>());
        registerPlayerCommands();
    }
    static void run(const QString& command, const QVariantMap& parameters = {}) {
        LQShell::sharedInstance().exec("lqcommand://" + command, parameters);
    }
    QStringList songs() {
        QStringList ids;
        for (const auto& song : lists.activeList()->songs())
            ids << QString::number(song->songId);
        return ids;
    }
};

} // namespace

TEST_F(PlayerCommandsTest, PlaysFromTheSongThatIsNamed) {
    const QVariantMap list{{"playlist", "mainlist"}, {"songIds", "1001,1002,1003"}};
    QVariantMap named = list;
    named["songId"] = "1002";
    run("player/play", named);
    EXPECT_EQ(playing(), "1002-high.mp3");
    EXPECT_EQ(lists.activeList()->currentIndex(), 1);
    run("player/next");
    EXPECT_EQ(playing(), "1003-high.mp3");
    // No playlist and no songs are named here, so the index, and the song below, are looked up in
    // the list that is active already.
    run("player/play?index=0");
    EXPECT_EQ(playing(), "1001-high.mp3");
    run("player/play?songId=1003&mode=RepeatOne");
    EXPECT_EQ(playing(), "1003-high.mp3");
    EXPECT_EQ(lists.activeList()->playModeString(), "RepeatOne");
}

TEST_F(PlayerCommandsTest, SeeksOnlyWithinTheSong) {
    run("player/play", {{"playlist", "mainlist"}, {"songIds", "1001"}});
    playing();
    // Drops the calls that opened the song, so that the comparison below sees just what the seeks
    // caused.
    engine->takeCalls();
    for (const QVariantMap& parameters :
         {QVariantMap{{"progress", 1.2}}, QVariantMap{{"progress", "abc"}}, QVariantMap()})
        run("player/seek", parameters);
    QTest::qWait(100);
    // The three commands together leave a single seek, to the start. A progress of 1.2 lies behind
    // the end of the song.
    EXPECT_THAT(engine->calls, ElementsAre("seek 0"));
}

TEST_F(PlayerCommandsTest, AddsSongsWhereTheyAreWanted) {
    run("playlist/add", {{"songIds", "1001,1002"}, {"position", "tail"}}); // to an empty list: plays them
    EXPECT_EQ(playing(), "1001-high.mp3");
    // The position is understood in capitals too. Both songs go behind the current one and keep
    // their order, which gives 1001, 1003, 1004, 1002.
    run("playlist/add", {{"songIds", "1003,1004"}, {"position", "NEXT"}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return songs().size() == 4; }));
    EXPECT_THAT(songs(), ElementsAre("1001", "1003", "1004", "1002"));
    EXPECT_EQ(toast(), "已经添加2首歌曲");
    // These three commands make the list longer by one: 1027 doesn't get in, and 1005 is there
    // once, at the end, though it was asked for twice.
    run("playlist/add", {{"songIds", "1005"}});
    run("playlist/add", {{"songIds", "1027"}, {"position", "tail"}}); // nobody may hear it
    run("playlist/add", {{"songIds", "1005"}, {"position", "tail"}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return songs().size() == 5; }));
    EXPECT_EQ(songs().last(), "1005");
    EXPECT_TRUE(opened().isEmpty());
}

TEST_F(PlayerCommandsTest, WhatIsAddedWhileOtherSongsAreOnTheirWayJoinsThem) {
    constexpr auto getSongs = "/gw/wexo.nimbara.music.songservice.getsongs";
    const struct {
        const char* place;
        QVariantMap asked, added;
        QStringList queue;
    } cases[] = {
        {"an empty queue", {{"songIds", "1001"}}, {{"songIds", "1002,1003"}}, {"1001", "1002", "1003"}},
        {"a song of a list",
         {{"songIds", "1004,1005"}, {"songId", "1005"}},
         {{"songIds", "1006,1007"}},
         {"1004", "1005", "1006", "1007"}},
    };
    // The bindings are copies, since the cases are const and the playlist and position are put
    // into the maps below.
    for (auto [place, asked, added, queue] : cases) {
        service_.clearRequests();
        // Just the first request is held, so the details of the added songs can overtake those of
        // the songs that were asked for before them.
        service_.setFault(getSongs, {.delay = 1min, .times = 1});
        asked["playlist"] = "mainlist";
        run("player/play", asked);
        ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(getSongs).empty(); }));
        added["position"] = "tail";
        run("playlist/add", added);
        QTest::qWait(100);
        service_.clearFaults(); // now they come, after those that were added
        playing();
        EXPECT_TRUE(QTest::qWaitFor([&] { return songs() == queue; }))
            << place << songs().join(' ').toStdString();
    }

    // Not those that are chosen afterwards.
    service_.clearRequests();
    service_.setFault(getSongs, {.delay = 1min, .times = 1});
    run("player/play", {{"playlist", "mainlist"}, {"songIds", "1008"}, {"songId", "1008"}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return !service_.requests(getSongs).empty(); }));
    // These two belong to the choice of 1008. When 1011 is chosen instead, they go with it, and
    // the late answer must not bring them back.
    run("playlist/add", {{"songIds", "1009,1010"}, {"position", "tail"}});
    run("player/play", {{"playlist", "mainlist"}, {"songIds", "1011"}});
    EXPECT_EQ(playing(), "1011-high.mp3");
    service_.clearFaults();
    QTest::qWait(300);
    EXPECT_THAT(songs(), ElementsAre("1011"));
}
