/*
 * Checks the player's decisions as plain functions, without a player, an engine or a service:
 * where a song plays from, whether a file on disk is the whole stream, what to do before a song
 * plays and what to do after it failed. Most tests walk through a table whose rows pair a
 * situation with the expected result. A new rule usually means a new row, and rows that differ in
 * one field show what that field changes.
 */
#include "Player/Service/PlayDecisions.h"

#include <gmock/gmock.h>

using namespace testing;

TEST(PlayDecisionsTest, ASongPlaysFromTheBestPlaceThatIsAllowed) {
    // Quality 3 picks "h" over "l". A cached song of level 3 gives way to a stream of level 4
    // while the network is there, and plays when it isn't; one of level 4 beats an allowed 3.
    // Without an allowed quality there is no address at all. The reported quality doesn't go below
    // 2, even for the cached song of level 1.
    const struct {
        const char* files; // letters of the qualities that have an address
        std::optional<qint64> allowed;
        std::optional<CachedSong> cached;
        bool isReachable;
        QString url;
        qint64 quality;
        bool isCached;
    } cases[] = {
        {"hl", 3, {}, true, "http://h", 3, false},
        {"f", 3, {}, true, "http://f", 2, false}, // below what the listener can choose
        {"hl", {}, {}, true, {}, 2, false},
        {"s", 4, CachedSong{"/c", 3}, true, "http://s", 4, false},
        {"s", 4, CachedSong{"/c", 3}, false, "/c", 3, true},
        {"h", 3, CachedSong{"/c", 4}, true, "/c", 4, true},
        {"", 4, CachedSong{"/c", 1}, true, "/c", 2, true},
    };
    for (const auto& [files, allowed, cached, isReachable, url, quality, isCached] : cases) {
        QVariantList records;
        for (const char letter : std::string(files))
            records << QVariantMap{{"quality", QString(letter)},
                                   {"listenFile", QString("http://%1").arg(letter)},
                                   {"expire", 4102444800000.0}};
        const PlaySource source =
            choosePlaySource(LQRemoteSong({{"listenFiles", records}}), allowed, cached, isReachable);
        EXPECT_EQ(source.url, url) << files;
        EXPECT_EQ(source.quality, quality) << files;
        EXPECT_EQ(source.isCached, isCached) << files;
        // Details are needed when there is neither a record nor a cached song to play. The one row
        // without records has a cached song, so it needs none.
        EXPECT_EQ(source.needsDetails, records.isEmpty() && !isCached) << files;
    }
}

TEST(PlayDecisionsTest, AStreamIsWholeWithinFivePercent) {
    // The five percent are of the size on disk, not of the expected one. With 9'523'810 bytes,
    // 476'190 are missing and 476'190.5 are allowed; one byte less misses 476'191 and may miss
    // 476'190.45. Above, 10'526'315 bytes are 526'315 too many with 526'315.75 allowed, and one
    // more byte breaks the limit.
    for (const auto& [onDisk, isWhole] : std::vector<std::pair<qint64, bool>>{{9'600'000, true},
                                                                              {9'400'000, false},
                                                                              {9'523'810, true},
                                                                              {9'523'809, false},
                                                                              {10'526'315, true},
                                                                              {10'526'316, false},
                                                                              {0, false}})
        EXPECT_EQ(isWholeStream(10'000'000, onDisk), isWhole) << onDisk;
    // An expected size of zero can't confirm a file, whatever is on disk.
    EXPECT_FALSE(isWholeStream(0, 100));
}

TEST(PlayDecisionsTest, AskedForASong) {
    using enum BeforePlaying;
    // The flags tell how far the song has come. Rights without an address lead to Authorize, but
    // after an authorization the song goes on to Play, so it isn't authorized for ever. In the
    // same way, a song that was fetched and still has nothing isn't fetched again.
    const SongToPlay unknown, ready{.hasAddress = true}, refused{.hasRights = true}, cached{.isCached = true},
        fetched{.wasFetched = true}, empty{.hasRights = true, .wasAuthorized = true},
        removed{.isLocal = true, .isRemoved = true},
        lost{.isLocal = true, .isRemoved = true, .isOfService = true};
    // An empty optional means there is no song. A cached song, and a removed one that the service
    // also has, get Play even offline.
    const struct {
        std::optional<SongToPlay> song;
        BeforePlaying online, offline;
    } cases[] = {
        {{}, Nothing, Nothing},    {ready, Play, SayOffline},           {refused, Authorize, SayOffline},
        {empty, Play, SayOffline}, {unknown, FetchDetails, SayOffline}, {fetched, SayOffline, SayOffline},
        {cached, Play, Play},      {removed, SayRemoved, SayRemoved},   {lost, Play, Play}};
    for (const auto& [song, online, offline] : cases) {
        EXPECT_EQ(decideBeforePlaying(song, true), online);
        EXPECT_EQ(decideBeforePlaying(song, false), offline);
    }
}

TEST(PlayDecisionsTest, WhySomethingHasNoAddress) {
    const QString refused = decideRecovery(FailedItem{.hasRights = true}, true).message;
    EXPECT_TRUE(refused.contains("暂无版权"));
    for (const bool isReachable : {true, false}) // the service hasn't said anything
        EXPECT_TRUE(decideRecovery(FailedItem{}, isReachable).message.contains("网络错误"));
}

TEST(PlayDecisionsTest, AfterAnError) {
    using enum Recovery::Action;
    // wasPrepared is what ends the attempts: an expired or refused address is renewed online, but
    // with that flag the same failure stops. An item without a url differs from one whose url is
    // empty: the first stops, the second is played online. Action and message are separate, as
    // mayStillPlay stops without a word and a missing file of the service's song is replaced with
    // one.
    const struct {
        std::optional<FailedItem> item;
        Recovery::Action online, offline;
        bool speaks, speaksOffline;
    } cases[] = {
        {{}, Stop, Stop, true, true},
        {FailedItem{.isLocal = true, .isFileMissing = true, .isOfService = true}, PlayOnline, PlayOnline,
         true, true},
        {FailedItem{.isLocal = true, .isOfService = true}, PlayOnline, PlayOnline, false, false},
        {FailedItem{.isLocal = true, .isFileMissing = true}, RemoveItem, RemoveItem, true, true},
        {FailedItem{.isLocal = true}, RemoveItem, RemoveItem, true, true},
        {FailedItem{}, Stop, Stop, true, true}, // no address
        {FailedItem{.isLocal = true, .isSilenced = true}, Stop, Stop, true, true},
        {FailedItem{.url = "/cached", .isSilenced = true}, Stop, Stop, true, true},
        {FailedItem{.isLocal = true, .mayStillPlay = true}, Stop, Stop, false, false},
        {FailedItem{.url = "/cached", .mayStillPlay = true}, Stop, Stop, false, false},
        {FailedItem{.url = "/cached"}, PlayOnline, PlayOnline, false, false},
        {FailedItem{.url = "/cached", .isCached = true, .wasPrepared = true}, Stop, Stop, true, true},
        {FailedItem{.url = ""}, PlayOnline, PlayOnline, false, false},
        {FailedItem{.url = "", .wasPrepared = true}, Stop, Stop, true, true},
        {FailedItem{.url = "http://a", .isCached = true}, PlayCached, PlayCached, false, false},
        {FailedItem{.url = "http://a", .isCached = true, .wasPrepared = true}, Stop, Stop, true, true},
        {FailedItem{.url = "http://a"}, Stop, Stop, true, true},
        {FailedItem{.url = "http://a", .mayStillPlay = true}, Stop, Stop, false, true},
        {FailedItem{.url = "http://a", .hasExpired = true}, PlayOnline, Stop, false, true},
        {FailedItem{.url = "http://a", .hasExpired = true, .wasPrepared = true}, Stop, Stop, true, true},
        {FailedItem{.url = "http://a", .wasRefused = true}, PlayOnline, Stop, false, true},
        {FailedItem{.url = "http://a", .wasRefused = true, .wasPrepared = true}, Stop, Stop, true, true},
    };
    for (const auto& [item, online, offline, speaks, speaksOffline] : cases) {
        EXPECT_EQ(decideRecovery(item, true).action, online);
        EXPECT_EQ(decideRecovery(item, false).action, offline);
        // A null message means that the listener is told nothing, so null is tested and not just
        // emptiness.
        EXPECT_EQ(!decideRecovery(item, true).message.isNull(), speaks);
        EXPECT_EQ(!decideRecovery(item, false).message.isNull(), speaksOffline);
    }
}
