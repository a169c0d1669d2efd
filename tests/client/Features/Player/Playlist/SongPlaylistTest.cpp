/*
 * Checks how an LQSongPlaylist deals with songs that have to be prepared before they can join it.
 * A scripted pipeline keeps each request until the test answers it, so answers can come late, out
 * of order, with fewer songs or after the list is gone. An observer writes down the list's
 * notifications, and blocks given to the list write into the same record, which shows their order.
 * Runs are numbered by the order in which the list asked for them.
 */
#include "Player/Playlist/LQPlayerItemPreparingPipeline.h"
#include "Player/Playlist/LQSongPlaylist.h"

#include "platform/NotificationCenter.h"

#include <gmock/gmock.h>

#include <array>
#include <memory>

using namespace testing;

namespace {

// Lets items through when the test says so, and those that it says.
struct ScriptedPipeline : LQPlayerItemPreparingValve {
    struct Run {
        PlayItems items;
        Complete complete;
    };
    void processSongs(const PlayItems& items, const Complete& complete) override {
        runs << Run{items, complete};
    }
    // Answers with all the items of that run. A test calls `complete` itself when some of them
    // should be refused. Runs stay in the list, so the numbers don't shift.
    void finish(qsizetype run) { runs[run].complete(runs[run].items); }
    QList<Run> runs;
};

struct SongPlaylistTest : Test {
    SongPlaylistTest() {
        for (const QString& name : {LQPlaylistModifiedNotification, LQPlaylistPreparedNotification,
                                    LQPlayModeChangedEventNotification})
            platform::NotificationCenter::defaultCenter().addObserver(
                &observer, name, [this](const platform::Notification& notification) {
                    const QVariantMap& info = notification.userInfo;
                    // The notification centre is shared, so notes about lists with another
                    // identifier are passed over.
                    if (info["playlist"] == "test")
                        heard << (notification.name + " " + info["new"].toString() + info["mode"].toString())
                                     .trimmed()
                                     .toStdString();
                });
    }

    std::vector<qint64> songIds() const {
        std::vector<qint64> ids;
        for (const auto& song : list.songs())
            ids.push_back(song->songId);
        return ids;
    }
    auto note(const std::string& text) {
        return [this, text] { heard << text; };
    }

    const std::string modified = "LQPlaylistModifiedNotificaition",
                      prepared = "LQPlaylistPreparedNotification";
    QObject observer;
    QList<std::string> heard;
    // Declared before the list, because members are made in this order and the list receives the
    // pipeline.
    std::shared_ptr<ScriptedPipeline> pipeline = std::make_shared<ScriptedPipeline>();
    LQSongPlaylist list{"test", {}, pipeline};
};

} // namespace

TEST_F(SongPlaylistTest, AdditionsKeepTheOrderOfTheCalls) {
    list.addSongIdArray({1, 2}, LQSongPlaylist::Tail);
    list.addSongIdArray({3}, LQSongPlaylist::Next, [&](qint64 count) { heard << std::to_string(count); });
    list.whenPrepared(note("play"));
    // The later addition is answered first and has to wait. Only after 1 and 2 are in can 3 go
    // behind the current song 1, which gives 1, 3, 2.
    pipeline->finish(1);
    EXPECT_THAT(heard, IsEmpty());
    pipeline->finish(0);
    EXPECT_THAT(songIds(), ElementsAre(1, 3, 2));
    // Each addition is announced, then the list is prepared once. The waiting block runs before
    // the one that receives the count.
    EXPECT_THAT(heard, ElementsAre(modified + " true", modified + " false", prepared, "play", "1"));
    EXPECT_TRUE(list.isPrepared());

    list.addSongIdArray({4}, LQSongPlaylist::Replace);
    list.addSongIdArray({5}, LQSongPlaylist::Replace);
    // Here too the order of the calls decides: the answer for 4 comes last, but 5 was asked for
    // later and remains.
    pipeline->finish(3);
    pipeline->finish(2);
    EXPECT_THAT(songIds(), ElementsAre(5));
}

TEST_F(SongPlaylistTest, WhatCannotPlayStaysOut) {
    qint64 added = -1;
    list.addSongIdArray({1, 2, 3}, LQSongPlaylist::Next, [&](qint64 count) { added = count; });
    // Only the third song is let through, so the count is 1 although three were asked for.
    pipeline->runs[0].complete(pipeline->runs[0].items.mid(2));
    EXPECT_EQ(added, 1);
    EXPECT_THAT(songIds(), ElementsAre(3));
    heard.clear();
    list.addSongIdArray({4}, LQSongPlaylist::Replace, [&](qint64 count) { added = count; });
    // A replacement with no playable song leaves the old list in place. The count of 0 and the
    // notifications still come, so nobody waits in vain.
    pipeline->runs[1].complete({});
    EXPECT_EQ(added, 0);
    EXPECT_THAT(songIds(), ElementsAre(3));
    EXPECT_THAT(heard, ElementsAre(modified + " false", prepared));
}

TEST_F(SongPlaylistTest, ABlockThatAddsSongsLetsTheNextOneWait) {
    // The first block makes the list wait for songs again. The second must see that and hold back
    // until the new addition is done, instead of running in the same pass.
    list.whenPrepared([&] { list.addSongIdArray({2}, LQSongPlaylist::Replace); });
    list.whenPrepared(note("play"));
    list.addSongIdArray({1}, LQSongPlaylist::Tail);
    pipeline->finish(0);
    EXPECT_THAT(heard, Not(Contains("play")));
    pipeline->finish(1);
    EXPECT_EQ(heard.last(), "play");
}

TEST_F(SongPlaylistTest, WhatIsThereCanPlayWhileMoreComes) {
    list.addSongIdArray({1}, LQSongPlaylist::Replace);
    list.addSongIdArray({2}, LQSongPlaylist::Tail);
    list.whenPrepared(note("first"));
    pipeline->finish(0);
    EXPECT_THAT(heard, Not(Contains("first"))); // they were asked for together
    pipeline->finish(1);
    EXPECT_THAT(heard, Contains("first"));
    // Songs 1 and 2 are already there, so the block runs at once, though this addition is never
    // answered.
    list.addSongIdArray({3}, LQSongPlaylist::Next);
    list.whenPrepared(note("second"));
    EXPECT_EQ(heard.last(), "second");
}

TEST_F(SongPlaylistTest, OtherSongsDoNotWaitForAnAdditionThatTheyReplace) {
    list.addSongIdArray({1}, LQSongPlaylist::Replace);
    pipeline->finish(0);
    list.addSongIdArray({2}, LQSongPlaylist::Tail);
    list.addSongIdArray({3}, LQSongPlaylist::Replace);
    list.addSongIdArray({4}, LQSongPlaylist::Tail);
    list.whenPrepared(note("play"));
    // Song 4 is answered but has to wait for the replacement by 3 before it. When that turns out
    // empty, the addition of 2 counts again, so 4 still waits and only 1 is listed.
    pipeline->finish(3);
    pipeline->runs[2].complete({}); // nothing replaces what nobody may hear
    EXPECT_THAT(songIds(), ElementsAre(1));
    // This replacement does have a song, so everything asked for earlier is dropped. The block is
    // called without waiting for song 2, whose late answer then changes nothing.
    list.addSongIdArray({5}, LQSongPlaylist::Replace);
    pipeline->finish(4);
    EXPECT_THAT(songIds(), ElementsAre(5));
    EXPECT_EQ(heard.last(), "play");
    pipeline->finish(1);
    EXPECT_THAT(songIds(), ElementsAre(5));
}

TEST_F(SongPlaylistTest, AClearedListStaysEmpty) {
    list.addSongIdArray({1}, LQSongPlaylist::Replace);
    pipeline->finish(0);
    list.addSongIdArray({2}, LQSongPlaylist::Tail);
    // Clearing also cancels the addition under way, so its answer brings nothing back. Additions
    // made afterwards work as usual.
    list.removeAllPlayItems();
    pipeline->finish(1);
    EXPECT_THAT(songIds(), ElementsAre());
    list.addSongIdArray({3}, LQSongPlaylist::Tail);
    pipeline->finish(2);
    EXPECT_THAT(songIds(), ElementsAre(3));
}

TEST_F(SongPlaylistTest, AnswersMayComeAfterTheListHasGone) {
    // The list is built in memory that the test owns and that outlives it. The pipeline still
    // holds the callback when the list is destroyed, so that callback has to find out by itself
    // that the list has gone.
    alignas(LQSongPlaylist) std::array<std::byte, sizeof(LQSongPlaylist)> memory{};
    auto* const gone = new (memory.data()) LQSongPlaylist("gone", QVariantMap(), pipeline);
    gone->addSongIdArray({1}, LQSongPlaylist::Tail);
    std::destroy_at(gone);
    memory.fill({}); // who still asks the list finds null, and crashes
    pipeline->finish(0);
}

TEST_F(SongPlaylistTest, FindsAndRemovesSongs) {
    list.addSongIdArray({1, 2, 3, 4, 5}, LQSongPlaylist::Tail);
    pipeline->finish(0);
    EXPECT_EQ(list.indexOfItemWithSongId(3), 2);
    EXPECT_EQ(list.indexOfItemWithSong(list.songWithIndex(4)), 4);
    EXPECT_EQ(list.indexOfItemWithSongId(9), LQSongPlaylist::notFound);
    EXPECT_EQ(list.songWithSongId(9), nullptr);
    EXPECT_EQ(list.songWithIndex(5), nullptr);
    EXPECT_FALSE(list.isItemValidAtIndex(5));
    heard.clear();
    // The indexes all refer to the list before the call: 0 and 2 are songs 1 and 3, and 17 is
    // ignored. One notification covers the whole removal.
    list.removePlayItemsWithIndexes({0, 2, 17});
    EXPECT_THAT(heard, ElementsAre(modified + " false"));
    EXPECT_THAT(songIds(), ElementsAre(2, 4, 5));
    list.removePlayItemWithSongId(4);
    // Removing a song that is no longer there, or an index past the end, does nothing.
    list.removePlayItemWithSongId(4);
    list.removePlayItemWithIndex(9);
    EXPECT_THAT(songIds(), ElementsAre(2, 5));
}

TEST_F(SongPlaylistTest, NamesItsMode) {
    for (const QString mode : {"Random", "RepeatOne", "RepeatAll"}) {
        list.setPlayMode(mode);
        EXPECT_EQ(heard.last(), "LQPlayModeChangedEventNotification " + mode.toStdString());
        EXPECT_EQ(list.playModeString(), mode);
    }
    list.setPlayMode("RepeatOne");
    // An empty name keeps the mode as it is, while an unknown one falls back to RepeatAll.
    list.setPlayMode({});
    EXPECT_EQ(list.playModeString(), "RepeatOne");
    list.setPlayMode("?");
    EXPECT_EQ(list.playModeString(), "RepeatAll");
}
