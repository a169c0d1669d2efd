/*
 * Runs the tray's strip and logo through the shared LQTraySupport, with a real window beside them.
 * The fixture sets the two settings and rebuilds the strip; notifications and the messages of a
 * pretended engine then make it update. Support, settings and user outlive a test, so each is put
 * back at the end. Several tests compare places on the screen and wait for the desktop to act.
 */
#include "../../Features/Player/Service/PlayerFixture.h"
#include "Account/LQUser.h"
#include "Desktop/MenuBar/LQTraySupport.h"
#include "Desktop/MenuBar/MenuBarStrip.h"
#include "Desktop/MenuBar/TrayLogoView.h"
#include "Settings/LQGlobalConfiguration.h"
#include "SongLists/LQFavoriteButton.h"
#include "platform/NotificationCenter.h"
#include "platform/SystemAppearance.h"

#include <xcb/xcb.h>

using namespace testing;

namespace {

struct MenuBarTest : PlayerFixture {
    LQTraySupport& tray = LQTraySupport::sharedInstance();

    // With both off there is no strip and tray.strip() is null, so pointers to it or its parts
    // don't outlast that call.
    void show(bool lyric, bool controls) {
        LQGlobalConfiguration::setEnableTrayLyric(lyric);
        LQGlobalConfiguration::setEnableTrayPlayback(controls);
        tray.rebuildTrayViewIfNeed();
    }
    ~MenuBarTest() override { show(false, false); }
};

} // namespace

TEST_F(MenuBarTest, TheStripIsAsLongAsItsParts) {
    // The lengths don't simply add up: 214 and 133 would be 347, but both parts together take 317.
    const struct {
        bool lyric, controls;
        int length;
    } cases[] = {{true, false, 214}, {false, true, 133}, {true, true, 317}};
    for (const auto& [lyric, controls, length] : cases) {
        show(lyric, controls);
        ASSERT_TRUE(tray.strip());
        EXPECT_EQ(tray.strip()->size(), QSize(length, 22));
        EXPECT_TRUE(tray.strip()->isVisible());
    }
    show(false, false);
    EXPECT_FALSE(tray.strip());
}

TEST_F(MenuBarTest, TheStripComesBackToItsPlace) {
    show(true, true);
    QWidget* const strip = tray.strip();
    const QPoint place = strip->pos();
    strip->hide();
    strip->move(place + QPoint(2, 16)); // as i3 does by itself
    // The progress notification is what makes the strip look at its own state, show itself and go
    // back.
    platform::NotificationCenter::defaultCenter().post(LQPlayProgressChangedNotification);
    EXPECT_TRUE(strip->isVisible());
    EXPECT_EQ(strip->pos(), place);
}

TEST_F(MenuBarTest, TheLogoFillsWithTheSong) {
    // The height runs evenly from 4 to 18, so half a song gives 4 + 14 / 2 = 11.
    EXPECT_EQ(TrayLogoView::fillHeight(0), 4);
    EXPECT_EQ(TrayLogoView::fillHeight(0.5), 11);
    EXPECT_EQ(TrayLogoView::fillHeight(1), 18);
    TrayLogoView logo;
    // Counts the rows with at least one strongly red pixel; the break keeps a row from counting
    // twice. At progress 0 there must be none, although fillHeight(0) is 4.
    const auto filled = [&](double progress) {
        logo.setProgress(progress);
        const QImage picture = logo.picture();
        int rows = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                if (picture.pixelColor(x, y).red() > 200) {
                    ++rows;
                    break;
                }
        return rows;
    };
    EXPECT_EQ(filled(0), 0);
    EXPECT_GT(filled(0.2), 0);
    EXPECT_GT(filled(0.9), filled(0.2) + 5);
}

TEST_F(MenuBarTest, TheIconIsSeenOnAnyPanel) {
    auto& appearance = platform::SystemAppearance::instance();
    for (const bool isDark : {false, true}) {
        appearance.setOverride(isDark);
        const QImage icon = TrayLogoView().icon();
        // The panel's colour needn't follow the theme, so either theme's icon must have both dark
        // and light pixels. Half transparent edges don't count.
        bool dark = false, light = false;
        for (int y = 0; y < icon.height(); ++y)
            for (int x = 0; x < icon.width(); ++x) {
                const QColor color = icon.pixelColor(x, y);
                dark |= color.alpha() == 255 && color.lightness() < 50;
                light |= color.alpha() == 255 && color.lightness() > 200;
            }
        EXPECT_TRUE(dark && light) << isDark;
    }
    // An empty override gives the appearance back to the system for later tests.
    appearance.setOverride({});
}

TEST_F(MenuBarTest, TheStripLeavesTheActiveWindowAlone) {
    show(true, true);
    const QRect place = tray.strip()->geometry();
    // Reaching 50 to both sides of the strip and starting at its top, the window covers it. Moved
    // 10 below its bottom, it leaves it free.
    window.setGeometry(place.adjusted(-50, 0, 50, 100));
    EXPECT_TRUE(QTest::qWaitFor([&] { return !tray.strip()->isVisible(); }));
    window.move(place.left(), place.bottom() + 10);
    EXPECT_TRUE(QTest::qWaitFor([&] { return tray.strip()->isVisible(); }));
}

// Coming up there, it would leave all other windows minimised on some desktops.
TEST_F(MenuBarTest, TheStripStaysAwayWhileTheDesktopIsShown) {
    // Sets on the root window what a window manager would set. It goes over Qt's own connection,
    // so the server takes it in order with Qt's requests.
    const auto showDesktop = [](uint32_t shown) {
        auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
        const QByteArray name = "_NET_SHOWING_DESKTOP";
        const auto question = xcb_intern_atom(x11, 0, uint16_t(name.size()), name.data());
        auto* const atom = xcb_intern_atom_reply(x11, question, nullptr);
        xcb_change_property(x11, XCB_PROP_MODE_REPLACE,
                            xcb_setup_roots_iterator(xcb_get_setup(x11)).data->root, atom->atom,
                            XCB_ATOM_CARDINAL, 32, 1, &shown);
        // Replies of xcb are allocated with malloc and belong to the caller.
        std::free(atom);
    };
    show(true, true);
    const QRect place = tray.strip()->geometry();
    window.setGeometry(place.adjusted(-50, 0, 50, 100));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !tray.strip()->isVisible(); }));
    showDesktop(1);
    // The window no longer covers the strip, so only the shown desktop can keep it away. The wait
    // gives it time to come up wrongly.
    window.hide();
    QTest::qWait(100);
    EXPECT_FALSE(tray.strip()->isVisible());
    showDesktop(0);
    platform::NotificationCenter::defaultCenter().post(LQPlayProgressChangedNotification);
    EXPECT_TRUE(tray.strip()->isVisible());
}

TEST_F(MenuBarTest, TheLogoTellsOfTheSong) {
    show(false, true);
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    // A name may look like markup. If Qt took the tip for rich text, it would try to load the
    // image, so the words must be there but not as a tag.
    player.currentSong()->songName = "<img src=/dev/zero>";
    platform::NotificationCenter::defaultCenter().post(LQPlayItemChangedNotification);
    const QString tip = tray.strip()->logo().toolTip();
    EXPECT_TRUE(tip.contains("img src=/dev/zero")) << tip.toStdString();
    EXPECT_FALSE(Qt::mightBeRichText(tip)) << tip.toStdString();

    player.pause();
    engine->say(tonvale::player_message::paused);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !player.isPlaying(); }));
    const QImage before = tray.strip()->logo().picture();
    // While paused no progress comes in by itself, yet a seek must still move the logo's filling.
    player.seek(0.9);
    engine->say(tonvale::player_message::paused);
    EXPECT_TRUE(QTest::qWaitFor([&] { return tray.strip()->logo().picture() != before; }));
}

TEST_F(MenuBarTest, ABurstOfClicksOnTheHeartIsOneRequest) {
    const char* const api = "wexo.nimbara.fav.songfavoriteservice.favoritesong";
    LQUser::currentUser().updateWithDictionary({{"userId", 7}});
    show(false, true);
    auto* const heart = tray.strip()->findChild<LQFavoriteButton*>();
    heart->click(); // no song yet
    QTest::qWait(200);
    EXPECT_EQ(gateway_.calls(api).size(), 0u);
    player.playWithSongIds({"1001"}, "mainlist");
    playing();
    // Three plain toggles would also end as a favourite, so it is the count of requests below that
    // tells a burst from one click.
    for (int i = 0; i < 3; ++i)
        heart->click();
    EXPECT_TRUE(QTest::qWaitFor([&] { return heart->isFavorite(); }, 30'000)); // two answers later
    QTest::qWait(200);
    EXPECT_EQ(gateway_.calls(api).size(), 1u);
    EXPECT_EQ(tray.strip()->findChild<TrayLogoView*>()->toolTip().left(1), "♪");
    LQUser::currentUser().updateWithDictionary({});
}
