/*
 * Drives an LQAudioListPlayer with a scripted engine and a list of three songs, and reads from the
 * engine's recorded calls which song was opened. The tested path runs from the end of a song or a
 * next/previous call, through the list's choice, to a new play call on the engine. The fixture
 * already calls play(), so a test has to ask opened() for song 1 before it looks at later ones.
 */
#include "Player/Playlist/LQAudioPlaylist.h"
#include "ScriptedEngine.h"
#include "SoundEffect/RecordedEffects.h"

#include <gmock/gmock.h>

using namespace testing;
using namespace tonvale::player_message;

namespace {

struct ListPlayerTest : Test {
    ListPlayerTest() {
        PlayItems items;
        for (qint64 id = 1; id <= 3; ++id) {
            items << std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Remote, id);
            items.last()->url = QString("/%1").arg(id);
        }
        list->appendPlayItems(items);
        player.setDataSource(list);
        player.setDetailProvider(list);
        player.reloadData();
        player.play();
    }

    // The song that was opened since the last question; the engine then plays it.
    QString opened() {
        // A recorded call such as "play /2" gives "2": the text after the first slash, up to the
        // next space. With no play call the answer is empty.
        const QStringList plays = engine->takeCalls().filter("play ");
        engine->beginPlaying();
        engine->takeCalls();
        return plays.join(' ').section('/', 1).section(' ', 0, 0);
    }

    std::shared_ptr<test::ScriptedEngine::Script> engine = std::make_shared<test::ScriptedEngine::Script>();
    test::RecordedEffects effects;
    std::shared_ptr<LQAudioPlaylist> list = std::make_shared<LQAudioPlaylist>();
    LQAudioListPlayer player{std::make_unique<test::ScriptedEngine>(engine), effects.manager};
};

} // namespace

TEST_F(ListPlayerTest, FollowsTheList) {
    EXPECT_EQ(opened(), "1");
    QStringList heard;
    QObject::connect(&player, &LQAudioListPlayer::playCompleteWithPlayItem, [&](const PlayItemPtr& item) {
        // Shows that the signal comes while the finished song is still the current one.
        heard << item->url + " while " + player.currentPlayItem()->url;
    });
    engine->say(completed);
    EXPECT_THAT(heard, ElementsAre("/1 while /1"));
    EXPECT_EQ(opened(), "2");
    player.playNext();
    EXPECT_EQ(opened(), "3");
    player.playPrevious();
    EXPECT_EQ(opened(), "2");
    player.reloadData(); // the same song plays on
    EXPECT_TRUE(engine->calls.isEmpty());

    list->setPlayMode(LQAudioPlaylist::RepeatOne);
    engine->say(completed);
    EXPECT_EQ(opened(), "2");
    player.playNext();
    EXPECT_EQ(opened(), "3");

    player.pause();
    engine->say(completed); // it was, when the pause came
    EXPECT_TRUE(engine->takeCalls().filter("play ").isEmpty());
    player.play();
    EXPECT_EQ(opened(), "3");

    list->removePlayItems(list->items().first(2));
    player.playNext(); // the only song, from its start
    EXPECT_EQ(opened(), "3");
    // The player must not keep the list alive: with the test's reference gone, it has no current
    // song.
    list.reset();
    player.playNext();
    EXPECT_EQ(player.currentPlayItem(), nullptr);
}
