/*
 * Tests the player's widgets: play bar, queue, quality popover, sound effects, cover, immersive
 * and full-screen views. A typical test fills the song list, starts a song, puts a view into the
 * fixture's window with shown() and then clicks it or sends it events. Results are read from the
 * widgets, the player, the engine's recorded calls or the gateway's. The tests themselves tell the
 * player what its engine has done, through playing() or engine->say(), and they poll with
 * qWaitFor() for what follows later.
 */
#include "../../../support/TextSize.h"
#include "../../Features/Player/Service/PlayerFixture.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Lyrics/View/LQImmersiveLyricVC.h"
#include "Player/SoundEffect/LQPlayerSoundEffectService.h"
#include "PlayerViews/FullScreen/LQFullScreenModeVC.h"
#include "PlayerViews/Immersive/LQImmersivePlayerVC.h"
#include "PlayerViews/PlayBar/LQPlayerSliderBar.h"
#include "PlayerViews/PlayBar/LQPlayerToneQualityController.h"
#include "PlayerViews/PlayBar/LQPlayerView.h"
#include "PlayerViews/Popover/LQPopoverTableCell.h"
#include "PlayerViews/Popover/LQPopoverTableVC.h"
#include "PlayerViews/Queue/LQPlayListVC.h"
#include "PlayerViews/Song/ClockText.h"
#include "PlayerViews/Song/CoverOnDisk.h"
#include "PlayerViews/SoundEffect/LQPlayerSoundEffectSelectionsVC.h"
#include "PlayerViews/SoundEffect/LQPlayerSoundEffectVC.h"
#include "SongLists/LQFavoriteButton.h"
#include "SongLists/LQSongCollectService.h"
#include "Widgets/Image/LQImageView.h"
#include "Widgets/Label/LQLabel.h"
#include "Widgets/Window/LQWindowControlView.h"

#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// Made at the first call and kept until the program ends, so a size that one test sets stays set
// for the tests after it.
test::TextSize& desktop() {
    static test::TextSize size;
    return size;
}

const char* const favoriteApi = "wexo.nimbara.fav.songfavoriteservice.favoritesong";

class PlayerViewsTest : public PlayerFixture {
protected:
    // Replaces the whole list and returns once the callback has come, since songs are added
    // asynchronously. An ASSERT in a helper leaves the helper only, not the test that called it.
    void fill(const QList<qint64>& songs) {
        bool isThere = false;
        list().addSongIdArray(songs, LQSongPlaylist::Replace, [&](qint64) { isThere = true; });
        ASSERT_TRUE(QTest::qWaitFor([&] { return isThere; }));
    }
    // Starts the song at this index, reports through playing() that it plays, and waits until the
    // player agrees. The list must have been filled before.
    void play(qsizetype index) {
        player.play(index);
        playing();
        ASSERT_TRUE(QTest::qWaitFor([&] { return player.isPlaying(); }));
    }
    template <class View>
    View& shown(View* view) {
        // The fixed size keeps positions such as a slider's middle independent of the desktop.
        // setParent() hides a widget, so show() has to come after it, and qWait(0) lets pending
        // events run before the test touches the view. The window owns the view from here on,
        // which is why callers pass a new one and do not delete it.
        window.resize(1000, 600);
        view->setParent(&window);
        view->setGeometry(0, 0, 1000, 600);
        view->show();
        QTest::qWait(0);
        return *view;
    }
    // Finds a button by its accessible name, which follows the state: the bar has 播放 while nothing
    // plays and 暂停 while a song does. Finding one therefore also checks what the view offers. A
    // name that is not there records a failure and gives null.
    static QAbstractButton* button(const QWidget& view, const QString& name) {
        for (auto* const one : view.findChildren<QAbstractButton*>())
            if (one->accessibleName() == name)
                return one;
        ADD_FAILURE() << "no button " << name.toStdString();
        return nullptr;
    }
};

} // namespace

// The call is made for its effect alone: it constructs the static object, and the cover test later
// only changes its value.
void beforeApplication() {
    desktop();
}

TEST_F(PlayerViewsTest, PlayStartsARadioWhenThereIsNothingAndPausesWhatPlays) {
    const LQPlayerView& bar = shown(new LQPlayerView);
    button(bar, u"播放"_s)->click();
    playing();
    ASSERT_TRUE(QTest::qWaitFor([&] { return player.isPlaying(); }));
    EXPECT_EQ(list().type(), LQSongPlaylist::Radio);
    // This button comes with the radio, so it confirms on the bar what type() says of the list.
    EXPECT_TRUE(button(bar, u"不喜欢"_s));
    button(bar, u"暂停"_s)->click();
    // Plays the engine's answer to the click, before the player is expected to count as paused.
    engine->say(tonvale::player_message::paused);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !player.isPlaying(); }));
    EXPECT_TRUE(button(bar, u"播放"_s));
}

TEST_F(PlayerViewsTest, ABurstOfClicksOnTheHeartIsOneRequestForTheSongOfTheClick) {
    ASSERT_EQ(signIn(plainUser), QString());
    fill({1002, 1003});
    play(0);
    const LQPlayerView& bar = shown(new LQPlayerView);
    const auto* const heart = bar.findChild<LQFavoriteButton*>();
    auto& lists = LQSongCollectService::globalService();
    // The number is odd: when each click toggles, five clicks from off end at on, while an even
    // number would end where it began.
    for (int i = 0; i < 5; ++i)
        bar.findChild<LQFavoriteButton*>()->click();
    player.play(1); // before the answer, or even the request
    playing();
    ASSERT_TRUE(QTest::qWaitFor([&] { return lists.isFavorite(1002); }));
    // Leaves time for a second request to arrive; counted at once, a late duplicate would be
    // missed.
    QTest::qWait(200);
    EXPECT_EQ(gateway_.calls(favoriteApi).size(), 1U);
    EXPECT_EQ(player.currentSong()->songId, 1003);
    // The heart now stands for 1003, which nobody clicked, although 1002 has just become a
    // favourite.
    EXPECT_FALSE(heart->isFavorite());
    lists.setFavorite(true, {1003}, true); // elsewhere
    EXPECT_TRUE(QTest::qWaitFor([&] { return heart->isFavorite(); }));
}

TEST_F(PlayerViewsTest, WhatTheServiceDoesNotKnowIsToldAndNotAskedFor) {
    const auto item = std::make_shared<LQAudioPlayItem>();
    LQLocalSong song({{"audioId", 7}, {"songName", "Seven"}});
    song.path = u"/seven.mp3"_s;
    item->updateWithLocalSong(song);
    // Set by hand, so that the player takes the item as ready.
    item->setPrepareState(LQAudioPlayItem::Prepared);
    list().audioPlaylist()->appendPlayItems({item});
    player.play(); // by its index the file would be looked for
    playing();
    const LQPlayerView& bar = shown(new LQPlayerView);
    // The first element is spelled std::pair to fix the type that the bare braces after it take.
    // Each pair is a button's name and the message its click must bring.
    for (const auto& [name, message] : {std::pair(u"收藏"_s, u"导入本地的歌曲暂不支持收藏"_s),
                                        {u"歌曲品质：本地"_s, u"本地歌曲不支持音质切换"_s},
                                        {u"更多"_s, u"本地歌曲暂不支持更多功能"_s}}) {
        button(bar, name)->click();
        EXPECT_EQ(toast(), message);
    }
    // That nothing was asked can only be told after a request has had time to arrive.
    QTest::qWait(200);
    EXPECT_TRUE(gateway_.calls(favoriteApi).empty());
}

TEST_F(PlayerViewsTest, TheSliderTellsTheTimeAndTakesTheSongThere) {
    // The fraction is dropped: 122.5 s is 2 minutes and 2 seconds. With two digits of minutes, as
    // for 760 s or 12:40, the text has no spaces round the slash. A total of zero still gives a
    // text.
    const struct {
        double elapsed, total;
        const char* text;
    } cases[] = {{122.5, 245, "2:02 / 4:05"}, {380, 760, "6:20/12:40"}, {0, 0, "0:00 / 0:00"}};
    for (const auto& [elapsed, total, text] : cases)
        EXPECT_EQ(LQPlayerSliderBar::timeText(elapsed, total), text);

    fill({1001});
    play(0);
    auto* const slider = shown(new LQPlayerView).findChild<LQPlayerSliderBar*>();
    // Paused first, so that the click on the slider has to resume the song as well as move it.
    player.pause();
    engine->say(tonvale::player_message::paused);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !player.isPlaying(); }));
    // Drops the calls recorded so far, so that those found below come from the click.
    engine->takeCalls();
    QTest::mouseClick(slider, Qt::LeftButton, {}, {slider->width() / 2, slider->height() / 2});
    ASSERT_TRUE(QTest::qWaitFor([&] { return engine->calls.contains("resume"); }));
    EXPECT_EQ(engine->calls.filter("seek").size(), 1);
    // The click is at half the width. Duration is in seconds and position in milliseconds, so half
    // of 200 s would be 200 * 500 = 100,000.
    EXPECT_NEAR(double(engine->position), player.duration() * 500, 100);

    player.pause();
    engine->say(tonvale::player_message::paused);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !player.isPlaying(); }));
    engine->takeCalls();
    // The argument is a share of the song from 0 to 1, like the slider's value, and not a time.
    player.seek(0.7); // by a command
    ASSERT_TRUE(QTest::qWaitFor([&] { return !engine->calls.filter("seek").isEmpty(); }));
    engine->say(tonvale::player_message::seekDone);
    EXPECT_TRUE(QTest::qWaitFor([&] { return std::abs(slider->value() - 0.7) < 0.01; }));
}

TEST_F(PlayerViewsTest, TheRowsOfTheQueueStandForItsItems) {
    fill({1001, 1002, 1003});
    // Goes in at index 1 and gets no row, so rows and items part: the items are 1001, 999999,
    // 1002, 1003, and row 2 stands for item 3. A row number used as an item's index would play
    // 1002 instead of 1003.
    list().audioPlaylist()->appendPlayItems(
        {std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Local, 999'999)}, 1); // nobody knows it
    LQPlayListVC& panel = shown(new LQPlayListVC);
    auto* const table = panel.findChild<LQTableView*>();
    ASSERT_EQ(table->rowCount(), 3);
    const auto songs = [this] {
        QList<qint64> all;
        for (const auto& song : list().songs())
            all << song->songId;
        return all;
    };
    const auto middleOf = [&](int row) { return table->cellForIndexPath({0, row})->geometry().center(); };

    QTest::mouseDClick(table->viewport(), Qt::LeftButton, {}, middleOf(2));
    playing();
    EXPECT_EQ(player.currentSong()->songId, 1003);

    // So does a row's menu.
    auto* const cell = table->cellForIndexPath({0, 1});
    // Queued before the event is sent, because sendEvent() below does not return while the menu is
    // open. The timer fires inside the menu's own event loop.
    QTimer::singleShot(0, &panel, [this] {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        // Moves 1002 from index 2 to 3 while its menu is open. The deletion must still hit 1002
        // and not whatever stands at the old index.
        list().audioPlaylist()->appendPlayItems( // before it
            {std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Local, 888'888)}, 2);
        for (QAction* const action : menu->actions())
            if (action->text() == u"从列表中删除"_s)
                action->trigger();
        menu->close();
    });
    QContextMenuEvent rightClick(QContextMenuEvent::Mouse, {5, 5}, cell->mapToGlobal(QPoint(5, 5)));
    QApplication::sendEvent(cell, &rightClick);
    EXPECT_EQ(songs(), QList<qint64>({1001, 1003}));
    list().addSongIdArray({1002}, LQSongPlaylist::Tail);
    ASSERT_TRUE(QTest::qWaitFor([&] { return songs().size() == 3; }));

    // Two equal texts: the one that was dragged moves.
    for (const int item : {0, 3}) // of one artist
        list().songWithIndex(item)->songName = u"同名"_s;
    // The items are now 1001, 999999, 888888, 1003, 1002. Items 0 and 3 are thus 1001 and 1003, in
    // rows 0 and 1, and both show the same text.
    const QString artist = LQSimpleSongVM(list().songWithIndex(0)).artistName;
    panel.hide();
    // A second panel is built so that its rows are made with the new names.
    LQPlayListVC& second = shown(new LQPlayListVC);
    auto* const rows = second.findChild<LQTableView*>();
    QMimeData dragged;
    dragged.setData(u"playlist.drag.text"_s, (artist + u" - 同名"_s).toUtf8());
    // The text fits rows 0 and 1 alike; the row number settles that 1003 is meant.
    dragged.setData(u"playlist.drag.row"_s, "1");
    // Two pixels above the lower edge of the last row, so the drop counts as behind it: 1001,
    // 1003, 1002 becomes 1001, 1002, 1003.
    const QPointF end(50, rows->cellForIndexPath({0, 2})->geometry().bottom() - 2);
    QDragEnterEvent enter(end.toPoint(), Qt::MoveAction, &dragged, Qt::LeftButton, {});
    QApplication::sendEvent(rows->viewport(), &enter);
    QDropEvent drop(end, Qt::MoveAction, &dragged, Qt::LeftButton, {});
    QApplication::sendEvent(rows->viewport(), &drop);
    EXPECT_EQ(songs(), QList<qint64>({1001, 1002, 1003}));
}

TEST_F(PlayerViewsTest, TheQueueShowsWhatPlaysAndThatItIsEmpty) {
    fill({1001, 1002});
    play(1);
    const LQPlayListVC& panel = shown(new LQPlayListVC);
    const auto texts = [&] { return textsOf(panel); };
    EXPECT_THAT(texts().toStdString(), testing::HasSubstr("共2首歌"));
    // Row 0 is 1001, not the song that plays; its two icons must share one colour.
    auto* const row = panel.findChild<LQTableView*>()->cellForIndexPath({0, 0});
    EXPECT_EQ(static_cast<LQIconButton*>(button(*row, u"更多"_s))->titleColor(),
              row->findChild<LQFavoriteButton*>()->titleColor());
    list().removeAllPlayItems();
    ASSERT_TRUE(QTest::qWaitFor([&] { return texts().contains(u"共0首歌"_s); }));
    const auto labels = panel.findChildren<QLabel*>();
    // Searches the labels by their text; without a match the iterator is the end, so that is ruled
    // out before it is dereferenced.
    const auto empty = std::ranges::find(labels, u"播放列表中还没有歌曲哦"_s, &QLabel::text);
    ASSERT_NE(empty, labels.end());
    EXPECT_TRUE((*empty)->isVisible());
    EXPECT_EQ(clockText(185), "03:05");
    // Rounds to the nearest second, so 59.5 becomes a full minute, whereas the slider's timeText()
    // drops the fraction.
    EXPECT_EQ(clockText(59.5), "01:00");
}

TEST_F(PlayerViewsTest, QualitiesAreOfferedUpToTheBest) {
    // Rows run from quality 2 to the best one available, and a gap is shown but disabled: 2 and 4
    // give three rows with the middle one, 3, disabled. Without qualities there are no rows.
    const struct {
        QList<qint64> available;
        QList<bool> disabled;
    } cases[] = {{{2, 4}, {false, true, false}},
                 {{2, 3}, {false, false}},
                 {{2, 3, 4}, {false, false, false}},
                 {{}, {}}};
    for (const auto& [available, disabled] : cases) {
        QList<bool> rows;
        for (const auto& row : LQPlayerToneQualityController::rowsFor(available))
            rows << row.disabled;
        EXPECT_EQ(rows, disabled);
    }

    const QString picture = LQServiceSettings::defaultPicture().toString();
    // One image is an icon's name, the other an address. Its first four letters are put in
    // capitals, and it must still be taken for an address.
    for (const QString& image : {u"ic-vip"_s, picture.toUpper().left(4) + picture.mid(4)}) {
        auto* const row = new LQPopoverTableCell;
        row->bindData({u"高品质"_s, image});
        shown(row);
        const auto images = row->findChildren<LQImageView*>();
        EXPECT_TRUE(QTest::qWaitFor([&] {
            return std::ranges::none_of(images, [](const auto* view) { return view->image().isNull(); });
        })) << image.toStdString();
        row->setHighlighted(true);
        // In a highlighted row the icon turns white, while a picture keeps its own colours.
        const QColor colour = images.first()->grab().toImage().pixelColor(8, 2);
        EXPECT_EQ(colour == Qt::white, image == u"ic-vip") << colour.name().toStdString();
    }

    LQPopoverTableVC list({160, 100});
    // Captured by reference below, so raising it changes what the data source answers.
    int rows = 0;
    list.tableView()->setDataSource(&list,
                                    {.numberOfRowsInSection = [&](int) { return rows; },
                                     .cellForRowAtIndexPath =
                                         [&](const auto&) {
                                             return list.tableView()->dequeueReusableCellWithIdentifier(
                                                 LQPopoverTableCell::identifier);
                                         }});
    // The same popover is shown with 0, 1 and 2 rows; a count kept from the showing before would
    // fail here.
    for (; rows < 3; ++rows) {
        list.show();
        EXPECT_EQ(list.tableView()->rowCount(), rows);
        list.hide();
    }

    fill({1001});
    play(0);
    shown(new LQPlayerView);
    LQPlayerToneQualityController chooser(&window);
    chooser.showPopoverOf(&window);
    const QList<qint64> available = player.availableQualitiesForCurrentSong();
    ASSERT_FALSE(available.isEmpty());
    LQPopoverTableVC* popover = nullptr;
    // The popover lives in a top-level window of its own, not below the fixture's. findChild()
    // does not consider the widget it is called on, so the list made above is not itself taken for
    // it.
    for (QWidget* const widget : QApplication::topLevelWidgets())
        if (auto* const found = widget->findChild<LQPopoverTableVC*>())
            popover = found;
    ASSERT_TRUE(popover);
    // Quality 2 is in row 0, so quality 4, for example, is in row 2.
    const int last = int(available.last() - 2);
    LQTableView* const table = popover->tableView();
    QTest::mouseClick(table->viewport(), Qt::LeftButton, {},
                      table->cellForIndexPath({0, last})->geometry().center());
    EXPECT_TRUE(QTest::qWaitFor([&] { return player.playQuality() == available.last(); }));
}

TEST_F(PlayerViewsTest, NamesLeadSomewhere) {
    const auto local = std::make_shared<LQLocalSong>();
    local->songName = u"a&b=c"_s;
    local->audioId = 7;
    const LQSimpleSongVM ofLocal(local), none{nullptr};
    // Unescaped, the name's & and = would cut the query short and add a parameter b.
    EXPECT_EQ(ofLocal.songHref(), "pelora://search?query=a%26b%3Dc");
    // A null song is allowed and gives usable values: the id "0", empty names, and it counts as
    // local.
    EXPECT_EQ(none.songId, "0");
    EXPECT_TRUE(none.isLocal && none.isEmpty() && none.songName.isEmpty() && none.artistName.isEmpty());

    const auto remote = std::make_shared<LQRemoteSong>(QVariantMap{
        {"songId", 5}, {"songName", "s"}, {"artistId", 9}, {"artistName", "two"}, {"albumId", 3}});
    // The list of singers goes before the song's own artist fields, so 8 and "first" win over 9
    // and "two".
    remote->singerVOs << LQSongSinger({{"artistId", 8}, {"artistName", "first"}});
    const LQSimpleSongVM ofRemote(remote);
    EXPECT_TRUE(ofRemote.songHref().endsWith("/song/index.html?id=5"));
    EXPECT_TRUE(ofRemote.artistHref().endsWith("/artist-detail/index.html?id=8"));
    EXPECT_EQ(ofRemote.albumHref(), "pelora://album?id=3");
    EXPECT_EQ(ofRemote.artistName, "first");
}

TEST_F(PlayerViewsTest, ASongIsTheSameOneWhenItHasBeenDownloaded) {
    const auto imported = [](qint64 audioId, qint64 songId) {
        return std::make_shared<LQLocalSong>(QVariantMap{{"audioId", audioId}, {"songId", songId}});
    };
    const auto ofService = [](qint64 songId) {
        return std::make_shared<LQRemoteSong>(QVariantMap{{"songId", songId}});
    };
    // Entries with equal numbers are the same song, and the loops compare all pairs in both
    // orders. The imported file with audioId 7 has no songId and differs from the service's song
    // 7, while the one with songId 7 is that song, whatever its audioId. A null song equals only
    // itself.
    const std::pair<int, std::shared_ptr<LQSong>> songs[] = {
        {0, nullptr},      {1, imported(7, 0)}, {2, imported(8, 0)},
        {3, ofService(7)}, {3, imported(9, 7)}, {4, ofService(8)},
    };
    for (const auto& [one, song] : songs)
        for (const auto& [other, otherSong] : songs)
            EXPECT_EQ(LQSimpleSongVM(song).isSameSong(LQSimpleSongVM(otherSong)), one == other)
                << one << other;
}

TEST_F(PlayerViewsTest, AnEffectSwitchesTheEffectsOn) {
    auto& effects = LQPlayerSoundEffectService::sharedInstance();
    effects.setOpen(false);
    const LQPlayerSoundEffectVC& panel = shown(new LQPlayerSoundEffectVC);
    auto* const names = panel.findChild<LQPlayerSoundEffectSelectionsVC*>();
    auto* const table = names->findChild<LQTableView*>();
    const auto choose = [&](int row) {
        QTest::mouseClick(table->viewport(), Qt::LeftButton, {},
                          table->cellForIndexPath({0, row})->geometry().center());
    };
    // Row 0 must leave the effects off; only a real effect such as row 2 switches them on.
    choose(0);
    EXPECT_FALSE(effects.isOpen());
    choose(2);
    EXPECT_TRUE(effects.isOpen());
    EXPECT_EQ(effects.reverbType(), 2);
    EXPECT_EQ(names->selectedTitle(), u"卧室"_s);
    EXPECT_TRUE(button(panel, u"音效"_s)->isChecked());
    // The service is shared by the whole program, so the effect is taken back for later tests.
    effects.setReverbType(0);
}

TEST_F(PlayerViewsTest, ThePlayersCoverIsAsSharpAsTheScreen) {
    const QTemporaryDir folder;
    const QString picture = folder.filePath("cover.png");
    // Larger than the 400 pixels wanted at most, so the picture itself never limits the result.
    ASSERT_TRUE(QImage(1000, 1000, QImage::Format_Mono).save(picture));
    const auto item = std::make_shared<LQAudioPlayItem>();
    LQLocalSong song({{"audioId", 7}, {"albumLogo", QUrl::fromLocalFile(picture).toString()}});
    song.path = u"/seven.mp3"_s;
    item->updateWithLocalSong(song);
    item->setPrepareState(LQAudioPlayItem::Prepared);
    list().audioPlaylist()->appendPlayItems({item});
    player.play();
    playing();
    CoverOnDisk cover(200, 0.5, &window);
    int pixels = 0;
    QObject::connect(&cover, &CoverOnDisk::coverChanged, &cover,
                     [&](const QImage& image) { pixels = image.width(); });
    // The cover's side is 200, so 100 percent needs 200 pixels and 200 percent needs 400. The last
    // step back to 100 checks that the cover also gets smaller again.
    for (const int percent : {100, 200, 100}) { // of the desktop's text
        desktop().set(uint32_t(percent));
        EXPECT_TRUE(QTest::qWaitFor([&] {
            // Forces a paint at each poll, as the cover is never shown here.
            cover.grab();
            return pixels == 2 * percent;
        })) << percent;
    }
}

TEST_F(PlayerViewsTest, TheCoverMakesRoomForTheWordsInASmallWindow) {
    fill({1001});
    play(0);
    LQImmersivePlayerVC& view = shown(new LQImmersivePlayerVC);
    const auto* const cover = view.findChild<CoverOnDisk*>();
    const auto* const lyric = view.findChild<LQImmersiveLyricVC*>();
    // The side stops at 400 and shrinks with the room: a height of 400 less the 54 above and 82
    // below leaves 264. When too little would be left, the cover is hidden, which counts as 0.
    for (const auto& [size, side] : {std::pair(QSize(944, 670), 400),
                                     {{800, 982}, 400},
                                     {{640, 982}, 256},
                                     {{500, 982}, 0},
                                     {{944, 400}, 264},
                                     {{400, 400}, 0}}) {
        view.resize(size);
        EXPECT_EQ(cover->isVisible() ? cover->height() : 0, side) << size.width();
        EXPECT_GE(lyric->width(), 200) << size.width();
        EXPECT_GE(lyric->height(), 100) << size.width();
        EXPECT_TRUE(view.rect().adjusted(0, 54, 0, -82).contains(lyric->geometry())) << size.width();
        // A hidden cover keeps its old geometry, so an overlap matters only while it is visible.
        EXPECT_FALSE(cover->isVisible() && cover->geometry().intersects(lyric->geometry())) << size.width();
    }
}

TEST_F(PlayerViewsTest, AFullScreenThatIsLeftLeavesNothingBehind) {
    fill({1001, 1002});
    play(0);
    for (int i = 0; i < 5; ++i) {
        const QPointer<LQFullScreenModeVC> view = &shown(new LQFullScreenModeVC);
        delete view;
        // Gives 1, 0, 1, 0, 1, so each round changes the song just after the view was deleted. A
        // connection the view had left behind would then run.
        player.play((i + 1) % 2);
        playing();
    }
    EXPECT_TRUE(window.findChildren<LQFullScreenModeVC*>().isEmpty());
}

TEST_F(PlayerViewsTest, MovingThePointerShowsTheWayOutOfFullScreen) {
    // Needed first: windowHandle() is null until the window has a native one.
    window.show();
    const auto* const controls = shown(new LQFullScreenModeVC).findChild<LQWindowControlView*>();
    EXPECT_FALSE(controls->isVisible());
    // Sent to the native window, so the move takes Qt's usual way to the widgets, as a real
    // pointer's would.
    QTest::mouseMove(window.windowHandle(), {300, 300});
    EXPECT_TRUE(QTest::qWaitFor([&] { return controls->isVisible(); }));
}
