/*
 * Checks the order of the interim queue, its current song and its way through the songs. Songs are
 * written as letters: a letter's code is the song's number, so a whole queue reads as a string
 * such as "ABC" before and after each change.
 */
#include "Interim/InterimQueue.h"

#include <QSet>
#include <gmock/gmock.h>

using namespace testing;

namespace {

LQSongs songs(const QString& ids) {
    LQSongs result;
    for (const QChar id : ids)
        result << std::make_shared<LQSong>(QVariantMap{{"songId", id.unicode()}});
    return result;
}

QString ids(const InterimQueue& queue) {
    QString result;
    for (const auto& song : queue.songs())
        result += QChar(ushort(song->songId));
    return result;
}

QString current(const InterimQueue& queue) {
    return queue.current() ? QString(QChar(ushort(queue.current()->songId))) : QString();
}

InterimQueue queueOf(const QString& ids, qsizetype index) {
    InterimQueue queue;
    queue.add(songs(ids), InterimQueue::Instead);
    queue.moveTo(index);
    return queue;
}

} // namespace

TEST(InterimQueueTest, SongsTakeTheirPlaceAndTheCurrentOneStays) {
    // In the first case B plays: X leaves the end and goes behind B together with the new Y. In
    // the second B itself is among the added songs; it stays the current one and only A moves.
    const struct {
        const char *before, *added, *after;
        InterimQueue::Place place;
        const char* current;
    } cases[] = {
        {"ABCX", "XY", "ABXYC", InterimQueue::Next, "B"}, // X moves
        {"ABCX", "AB", "BACX", InterimQueue::Next, "B"},  // B is there already
        {"ABC", "AD", "BCAD", InterimQueue::Tail, "B"},   {"ABC", "D", "D", InterimQueue::Instead, "D"},
        {"", "DE", "DE", InterimQueue::Next, "D"},        {"ABC", "", "", InterimQueue::Instead, ""},
    };
    for (const auto& [before, added, after, place, playing] : cases) {
        InterimQueue queue = queueOf(before, 1);
        // An empty row starts from a fresh queue, not from one that was told to move to index 1.
        if (!*before)
            queue = {};
        queue.add(songs(added), place);
        EXPECT_EQ(ids(queue), after) << before << '+' << added;
        EXPECT_EQ(current(queue), playing) << before << '+' << added;
    }
}

TEST(InterimQueueTest, PlaysInARing) {
    InterimQueue queue = queueOf("ABC", 2);
    queue.move(1);
    EXPECT_EQ(current(queue), "A");
    queue.move(-1);
    EXPECT_EQ(current(queue), "C");
    // A queue without songs has nowhere to go; the move must simply return.
    InterimQueue().move(1);
}

TEST(InterimQueueTest, MixedItPlaysEverySongOnceAndWhatWasPutNextFirst) {
    InterimQueue queue = queueOf("ABCDEFGH", 3);
    queue.setMode(InterimQueue::Random);
    EXPECT_EQ(current(queue), "D");
    queue.add(songs("XY"), InterimQueue::Next);
    QString played;
    // Eight songs and two added ones make ten moves. Ten different letters mean that none came
    // twice, and that D, current at the start, had its turn again.
    for (int i = 0; i < 10; ++i) {
        queue.move(1);
        played += current(queue);
    }
    EXPECT_TRUE(played.startsWith("XY")) << played.toStdString();
    EXPECT_EQ(QSet<QChar>(played.begin(), played.end()).size(), 10);
}
