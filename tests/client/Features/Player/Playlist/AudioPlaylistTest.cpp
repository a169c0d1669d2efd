/*
 * Checks the order of an LQAudioPlaylist, its current item and its signals, with songs written as
 * single letters so that a whole list reads as a string. Changes are first tried in list order,
 * then the ring, the skipping of songs and the random order are checked. Random numbers are fixed
 * or seeded where a test depends on the exact order or should be repeatable. Where no order can be
 * foreseen, the tests collect what was heard and look for repeats.
 */
#include "Player/Playlist/LQAudioPlaylist.h"

#include <QSet>
#include <gmock/gmock.h>

using namespace testing;

namespace {

// Songs are letters.
PlayItems itemsOf(const QString& letters) {
    // The letter's code becomes the prepareId, so "A" is 65. Each call makes new objects, and a
    // test that removes itemsOf("B") therefore relies on the list comparing songs, not pointers.
    PlayItems items;
    for (const QChar letter : letters)
        items << std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Remote, letter.unicode());
    return items;
}

QString letters(const PlayItems& items) {
    QString text;
    for (const PlayItemPtr& item : items)
        text += QChar(char16_t(item->prepareId));
    return text;
}

struct ListOf : LQAudioPlaylist {
    explicit ListOf(const QString& letters, qint64 index = 0) {
        // Filling and positioning come before the connections, so the counters start at 0 and
        // count just what the test itself does.
        appendPlayItems(itemsOf(letters));
        moveToPosition(index);
        connect(this, &LQAudioPlaylist::modified, [this] { ++changes; });
        connect(this, &LQAudioPlaylist::hasSkipRound, [this] { ++skipRounds; });
    }
    QString current() { return currenItem() ? letters({currenItem()}) : QString(); }
    int changes = 0;
    int skipRounds = 0;
};

} // namespace

TEST(AudioPlaylistTest, ItemsTakeTheirPlaceAndTheCurrentOneStays) {
    const auto append = [](const char* items, qint64 position) {
        return [=](LQAudioPlaylist& list) { list.appendPlayItems(itemsOf(items), position); };
    };
    const auto next = [](const char* items) {
        return [=](LQAudioPlaylist& list) { list.appendPlayItemsNextToPlay(itemsOf(items)); };
    };
    const auto move = [](qint64 from, qint64 to) {
        return [=](LQAudioPlaylist& list) { list.movePlayItemFromPositon(from, to); };
    };
    const auto remove = [](const char* items) {
        return [=](LQAudioPlaylist& list) { list.removePlayItems(itemsOf(items)); };
    };
    // Each row has the list, its current index, the change, the list and song expected afterwards,
    // and the number of modified signals, 1 unless given. A song already there moves instead of
    // appearing twice: X in ABCX goes behind B for ABXYC. A move's target is a gap in the old
    // list, so 0 to 2 puts A before C, 4 means the end, and 5 does nothing. When the current song
    // goes, the next one left takes over, or the first if none follows. A range is a start and a
    // count, and one that reaches past the end is refused.
    const struct {
        const char* before;
        qint64 index;
        std::function<void(LQAudioPlaylist&)> change;
        const char *after, *current;
        int changes = 1;
    } cases[] = {
        {"ACD", 0, append("BC", 1), "ABCD", "A"},
        {"ACD", 0, append("B", 4), "ACD", "A", 0},
        {"ABCX", 1, next("XY"), "ABXYC", "B"},
        {"ABCX", 1, next("AB"), "BACX", "B"}, // B is there already
        {"", 0, next("DE"), "DE", "D"},
        {"ABCD", 0, move(0, 2), "BACD", "A"},
        {"ABCD", 0, move(0, 4), "BCDA", "A"},
        {"ABCD", 1, move(3, 0), "DABC", "B"},
        {"ABCD", 0, move(0, 5), "ABCD", "A", 0},
        {"ABC", 1, remove("B"), "AC", "C"},
        {"ABC", 1, remove("BC"), "A", "A"},
        {"ABC", 1, remove("AX"), "BC", "B"},
        {"ABC", 1, remove("ABC"), "", ""},
        {"ABC", 2, [](auto& list) { list.removePlayItemsInRange(1, 1); }, "AC", "C"},
        {"ABC", 2, [](auto& list) { list.removePlayItemsInRange(2, 2); }, "ABC", "C", 0},
        {"ABC", 0,
         [&](auto& list) {
             // Each letter goes to the front, so D, E, F end up as FED. The inner transaction must
             // not signal on its own: one signal is expected for all three.
             list.modifyInTransaction([&] {
                 append("D", 0)(list);
                 append("E", 0)(list);
                 list.modifyInTransaction([&] { append("F", 0)(list); });
             });
         },
         "FEDABC", "A"},
    };
    for (const auto& [before, index, change, after, current, changes] : cases) {
        ListOf list(before, index);
        change(list);
        EXPECT_EQ(letters(list.items()), after) << before;
        EXPECT_EQ(list.current(), current) << before;
        EXPECT_EQ(list.changes, changes) << before << " to " << after;
    }
    // An empty list still reports position 0, so a position alone doesn't prove that there is a
    // current item.
    EXPECT_EQ(ListOf("").currentPosition(), 0);
}

TEST(AudioPlaylistTest, PlaysInARing) {
    ListOf list("ABC", 2);
    list.moveNext();
    EXPECT_EQ(list.current(), "A");
    list.movePrevious();
    EXPECT_EQ(list.current(), "C");
    // RepeatOne holds only for the automatic step at a song's end. A move that is asked for still
    // goes on, here from C round to A.
    list.setPlayMode(LQAudioPlaylist::RepeatOne);
    list.automaticallyMoveNext();
    EXPECT_EQ(list.current(), "C");
    list.moveNext();
    EXPECT_EQ(list.current(), "A");
}

TEST(AudioPlaylistTest, PassesOverWhatCannotPlay) {
    for (const auto mode : {LQAudioPlaylist::RepeatAll, LQAudioPlaylist::Random}) {
        ListOf list("ABACA"); // the same song more than once
        list.setPlayMode(mode);
        // Only C may play. The first move finds it, and the second goes round without finding
        // another and stays on C. Over both moves hasSkipRound comes once.
        list.setShouldSkipItem([](const LQAudioPlayItem& item) { return item.prepareId != 'C'; });
        list.moveNext();
        EXPECT_EQ(list.current(), "C");
        list.moveNext();
        EXPECT_EQ(list.current(), "C");
        EXPECT_EQ(list.skipRounds, 1);
    }
}

TEST(AudioPlaylistTest, ShufflesByExchangingWithLaterItems) {
    // With 1 as each number, every item changes places with its neighbour: ABCD, BACD, BCAD, BCDA.
    // The last one has no later item and stays.
    EXPECT_EQ(letters(shuffleItems(itemsOf("ABCD"), [] { return 1; })), "BCDA");
    ListOf list("ABCD");
    // The source of numbers is set before the mode, so that the random order is made with it. Read
    // as a ring, BCDA has B after A, then C.
    list.setRandom([] { return 1; });
    list.setPlayMode(LQAudioPlaylist::Random);
    EXPECT_EQ(list.current(), "A");
    list.moveNext();
    EXPECT_EQ(list.current(), "B");
    list.removePlayItems(itemsOf("B"));
    EXPECT_EQ(list.current(), "C"); // the one that would have followed
}

TEST(AudioPlaylistTest, InRandomOrderAChangeLeavesTheRestAsItWas) {
    ListOf list("ABCDEFGHIJ");
    list.setPlayMode(LQAudioPlaylist::Random);
    QString heard = list.current();
    const auto hearNext = [&] {
        list.moveNext();
        heard += list.current();
    };
    // Five songs are heard after this, the current one included, so heard[4] is the song now
    // playing.
    for (int i = 0; i < 4; ++i)
        hearNext();
    // X and then Y are put directly behind the current song, so Y comes before X. Z only has to
    // turn up somewhere in the rest of the round.
    list.appendPlayItemsNextToPlay(itemsOf("X"));
    list.appendPlayItems(itemsOf("Z"));
    list.appendPlayItemsNextToPlay(itemsOf("Y"));
    // A move in the visible list must not disturb the random order.
    list.movePlayItemFromPositon(0, 7);
    // Five songs have been heard, so at least one of these six hasn't, and exactly one is removed.
    for (const char* const unheard : {"A", "B", "C", "D", "E", "F"}) {
        if (!heard.contains(unheard)) {
            list.removePlayItems(itemsOf(unheard));
            break;
        }
    }
    list.appendPlayItems(itemsOf(list.current())); // the same song anew
    list.movePrevious();
    EXPECT_EQ(list.current(), heard[3]);
    list.moveNext();
    EXPECT_EQ(list.current(), heard[4]);
    // Ten songs, three added and one removed make 12. Five were heard, so seven moves must bring
    // the others without a repeat.
    for (int i = 0; i < 7; ++i)
        hearNext();
    EXPECT_EQ(heard.sliced(5, 2), "YX");
    EXPECT_EQ(QSet<QChar>(heard.begin(), heard.end()).size(), 12) << heard.toStdString();
}

TEST(AudioPlaylistTest, InRandomOrderEverySongPlaysOnceAndWhatWasPutNextFirst) {
    ListOf list("ABCDEFGH", 3);
    list.setRandom([] { return 0; }); // after D comes E
    list.setPlayMode(LQAudioPlaylist::Random);
    EXPECT_EQ(list.current(), "D");
    list.appendPlayItemsNextToPlay(itemsOf("XYF")); // F is there already
    QString played;
    // X and Y make ten songs of eight, since F is only moved. Ten moves must play ten different
    // ones, so D itself has to come round again too.
    for (int i = 0; i < 10; ++i) {
        list.moveNext();
        played += list.current();
    }
    EXPECT_TRUE(played.startsWith("XYF")) << played.toStdString();
    EXPECT_EQ(QSet<QChar>(played.begin(), played.end()).size(), 10) << played.toStdString();
}

TEST(AudioPlaylistTest, InRandomOrderAClickedSongIsHeardNowAndTheUnheardOnesFollow) {
    const QString songs = "ABCDEFGHIJKL";
    for (quint32 seed = 0; seed < 300; ++seed) {
        // The list and the clicks draw from one seeded generator, so a failing seed printed by the
        // assertion gives the same run again. It is declared before the list, whose function
        // refers to it.
        QRandomGenerator random(seed);
        ListOf list(songs);
        list.setRandom([&] { return random.generate(); });
        list.setPlayMode(LQAudioPlaylist::Random);
        QString heard = list.current(); // each song at its last time
        while (heard.size() < songs.size()) {
            const bool isClick = random.bounded(2) == 0;
            isClick ? list.moveToPosition(random.bounded(int(songs.size()))) : list.moveNext();
            // A click may return to a song already heard, but a plain next must bring an unheard
            // one as long as there is any.
            ASSERT_TRUE(isClick || !heard.contains(list.current())) << seed << heard.toStdString();
            // A song that is heard again moves to the end: "ABC" with a click on A becomes "BCA".
            heard.remove(list.current()) += list.current();
        }
        // Going back must retrace exactly that order, with a song clicked twice only at its later
        // place.
        for (qsizetype last = heard.size() - 1; last > 0; --last) {
            list.movePrevious();
            ASSERT_EQ(list.current(), heard[last - 1]) << seed;
        }
    }
}

TEST(AudioPlaylistTest, InRandomOrderTheRoundBeginsWithTheChosenSong) {
    ListOf list("");
    list.setRandom([] { return 0; });
    // The mode is set while the list is empty, so the random order has to form as the songs
    // arrive.
    list.setPlayMode(LQAudioPlaylist::Random);
    list.appendPlayItems(itemsOf("ABCDEFGH"));
    EXPECT_NE(list.current(), "D"); // which is how far a queue is when a song of it is chosen
    list.moveToPosition(3);
    QString heard = list.current();
    // Six moves after D leave one of the eight songs unheard. The three added then make four,
    // which the last four moves must play, for 11 different songs in all.
    for (int i = 0; i < 10; ++i) {
        if (i == 6)
            list.appendPlayItems(itemsOf("XYZ"));
        list.moveNext();
        heard += list.current();
    }
    EXPECT_EQ(QSet<QChar>(heard.begin(), heard.end()).size(), 11) << heard.toStdString();
}
