#include "../../support/TextSize.h"
#include "../Features/Player/ScriptedEngine.h"
#include "Account/LQAccount.h"
#include "Account/LQUser.h"
#include "App/AppDelegate.h"
#include "App/PlayerActions.h"
#include "App/RemoteCommands.h"
#include "Desktop/MenuBar/LQTraySupport.h"
#include "Desktop/MenuBar/MenuBarStrip.h"
#include "Desktop/QuitWindow.h"
#include "Library/LocalMusic/LQLocalSongManager.h"
#include "Main/Sidebar/LQMenuItemCell.h"
#include "Main/Sidebar/LQMenuViewModel.h"
#include "Main/Window/LQMainContainerVC.h"
#include "Pages/LQWebContainerFactory.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/NowPlaying/LQNowPlayingInfoUpdater.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQPlaylistStorageService.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Radio/LQRadioPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/FullScreen/LQFullScreenModeVC.h"
#include "PlayerViews/Immersive/LQImmersivePlayerVC.h"
#include "PlayerViews/Mini/LQMiniModeView.h"
#include "Settings/LQGlobalConfiguration.h"
#include "SettingsPage/LQSettingsVC.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Song/LQSong.h"
#include "Statistics/ZKAnalytics.h"
#include "Storage/LQConfigService.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Widgets/Slider/LQSlider.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/NotificationCenter.h"
#include "platform/Paths.h"
#include "platform/WebEngine.h"

#include <QAbstractButton>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDir>
#include <QEventLoop>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>
#include <xcb/xcb.h>

#include <thread>

using namespace Qt::StringLiterals;

using namespace testing;
using namespace std::chrono_literals;

namespace {

test::TextSize& desktop() {
    static test::TextSize size;
    return size;
}

} // namespace

void beforeApplication() {
    desktop();
    platform::WebEngine::prepare();
}

namespace {

struct Clicks : ZKAnalyticsSink {
    QStringList clicks;
    void take(const QVariantMap& event) override {
        const QVariantMap details = event[u"properties"_s].toMap();
        if (event[u"kind"_s] == u"click"_s)
            clicks << details[u"action"_s].toString() + u'@' + details[u"source"_s].toString();
    }
};

void wait(std::chrono::milliseconds time) {
    QEventLoop loop;
    QTimer::singleShot(time, Qt::PreciseTimer, &loop, &QEventLoop::quit);
    loop.exec();
}

void until(const std::function<bool()>& condition) {
    for (int i = 0; i < 1000 && !condition(); ++i)
        wait(10ms);
    EXPECT_TRUE(condition());
}

LQMiniModeView* miniPlayer() {
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (auto* const view = window->findChild<LQMiniModeView*>(); view && view->isVisible())
            return view;
    return nullptr;
}

// A window that stands still for half a second stays where it was put.
void leaveAlone() {
    QCursor::pos(); // an answer of the display, after those about the window
    QCoreApplication::processEvents();
    QTest::qWait(700);
    QCoreApplication::processEvents(); // on a crowded machine the wait may end first
}

xcb_connection_t* x11() {
    return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
}

xcb_atom_t atom(const QByteArray& name) {
    const auto question = xcb_intern_atom(x11(), 0, uint16_t(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, decltype(&std::free)> answer(
        xcb_intern_atom_reply(x11(), question, nullptr), &std::free);
    return answer->atom;
}

// What a window manager writes down about itself.
struct WindowManager {
    explicit WindowManager(const QByteArray& name) {
        const auto itself = xcb_window_t(window.winId());
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x11())).data->root;
        xcb_change_property(x11(), XCB_PROP_MODE_REPLACE, root, atom("_NET_SUPPORTING_WM_CHECK"),
                            XCB_ATOM_WINDOW, 32, 1, &itself);
        xcb_change_property(x11(), XCB_PROP_MODE_REPLACE, itself, atom("_NET_WM_NAME"), atom("UTF8_STRING"),
                            8, uint32_t(name.size()), name.data());
    }
    QWidget window;
};

// A place for the application's icon, with its menu.
struct Tray {
    Tray() {
        xcb_set_selection_owner(x11(), xcb_window_t(owner.winId()), atom("_NET_SYSTEM_TRAY_S0"),
                                XCB_CURRENT_TIME);
    }
    void choose(const QString& title) const {
        for (const QWidget* const menu : QApplication::topLevelWidgets())
            for (QAction* const action : menu->actions())
                if (qobject_cast<const QMenu*>(menu) && action->text() == title)
                    return action->trigger();
        ADD_FAILURE() << title.toStdString();
    }
    QWidget owner;
};

struct ApplicationTest : Test {
    std::shared_ptr<test::ScriptedEngine::Script> engine = std::make_shared<test::ScriptedEngine::Script>();
    struct EmptyQueue { // not what an earlier test has left
        EmptyQueue() { LQPlaylistStorageService::save({.identifier = u"mainlist"_s}); }
    } emptyQueue;
    LQPlaylistManager lists;
    LQPlayerService player{
        std::make_unique<LQAudioListPlayer>(std::make_unique<test::ScriptedEngine>(engine))};

    void playASong() {
        const auto item = std::make_shared<LQAudioPlayItem>();
        LQLocalSong song({{"audioId", 7}, {"songName", "Seven"}, {"albumName", "Numbers"}});
        song.path = u"/seven.mp3"_s;
        item->updateWithLocalSong(song);
        item->setPrepareState(LQAudioPlayItem::Prepared);
        lists.activeList()->audioPlaylist()->appendPlayItems({item});
        player.play();
        until([&] { return engine->calls.contains(u"play /seven.mp3 1"_s); });
        engine->beginPlaying();
    }
};

} // namespace

TEST_F(ApplicationTest, StartsWithItsWindowItsStripAndAllItsFeatures) {
    QDir support(platform::paths::clientApplicationSupport());
    ASSERT_TRUE(support.mkpath("Caches/of the last run"));
    AppDelegate app;
    app.applicationDidFinishLaunching();
    EXPECT_TRUE(app.window().isVisible());
    until([&] { return LQTraySupport::sharedInstance().strip() != nullptr; }); // after the first paint
    EXPECT_TRUE(support.exists("qjzapp/apps"));                                // of offline pages
    EXPECT_TRUE(LQTraySupport::sharedInstance().strip()->isVisible());
    EXPECT_FALSE(support.exists("Caches/of the last run"));
}

TEST_F(ApplicationTest, TheSettingsPageIsOneAndStays) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    LQShell::sharedInstance().exec(u"lqcommand://showSetting"_s);
    until([&] { return app.window().findChild<LQSettingsVC*>() != nullptr; });
    const auto* const page = app.window().findChild<LQSettingsVC*>();
    EXPECT_TRUE(page->isVisible());
    LQShell::sharedInstance().exec(u"lqcommand://tab?index=1"_s);
    until([&] { return !page->isVisible(); });
    LQShell::sharedInstance().exec(u"lqcommand://showSetting"_s);
    until([&] { return page->isVisible(); });
    EXPECT_EQ(app.window().findChildren<LQSettingsVC*>().size(), 1);
}

TEST_F(ApplicationTest, APrivatePageOpensAfterSignIn) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    const auto rows = app.window().findChildren<LQMenuItemCell*>();
    const auto row = std::ranges::find(rows, u"最近播放"_s, &LQMenuItemCell::text);
    ASSERT_NE(row, rows.end());
    (*row)->click();
    EXPECT_FALSE((*row)->menuItem()->selected);
    QTimer signIn; // as a page of the sign-in window does
    QObject::connect(&signIn, &QTimer::timeout, [&] {
        if (!QApplication::activeModalWidget())
            return;
        signIn.stop();
        LQUser::currentUser().updateWithDictionary({{"userId", 7}});
        LQAccount::dismissLogin();
    });
    signIn.start(20ms);
    EXPECT_TRUE(QTest::qWaitFor([&] { return (*row)->menuItem()->selected; }));
    LQUser::currentUser().updateWithDictionary({});
    EXPECT_EQ(LQWebContainerFactory::sharedInstance().currentWebContainer()->trk_pageName(),
              "recentplayrecord");
}

TEST_F(ApplicationTest, TheCloseButtonDoesWhatTheSettingsSay) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    const auto buttons = app.window().findChildren<QAbstractButton*>();
    const auto close = std::ranges::find(buttons, u"关闭"_s, &QAbstractButton::accessibleName);
    ASSERT_NE(close, buttons.end());
    LQGlobalConfiguration::setCloseFeature(2); // ends the application, if it ran
    (*close)->click();
    EXPECT_TRUE(app.window().isVisible());
    LQGlobalConfiguration::setCloseFeature(1);
    (*close)->click();
    EXPECT_FALSE(app.window().isVisible());
}

TEST_F(ApplicationTest, TrimsWatchedFoldersWhenTheUserLeavesIt) {
    const QTemporaryDir folder;
    QFile file(folder.filePath("old"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    UVFSCacheManager::sharedManager().monitorDirectory(folder.path(), {UVFSCacheConfig::AllLevels, 0, 0});
    AppDelegate app;
    EXPECT_TRUE(file.exists());
    emit platform::ApplicationLifecycle::instance().didResignActive();
    while (file.exists())
        std::this_thread::yield();
}

TEST_F(ApplicationTest, OpensFilesFoldersAndLinks) {
    const QTemporaryDir folder;
    for (const char* name : {"a b.mp3", "b.mp3"}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(name) > 0);
    }
    const QString address = QUrl::fromLocalFile(folder.filePath("a b.mp3")).toString();
    auto& shell = LQShell::sharedInstance(); // knows no player here
    shell.setEnableRecordExecuteLog(true);
    const auto before = shell.exportExecuteLog().size();
    AppDelegate app;
    app.applicationDidFinishLaunching();
    const struct {
        QStringList addresses;
        qsizetype songs;     // in the library afterwards
        bool shows;          // the window, which was minimised
        const char* current; // in the queue, which keeps its other songs
    } cases[] = {
        {{"https://h5.pelora.example/a.mp3", "ssh://host", "lqcommand://player/next", "relative"},
         0,
         false,
         ""},
        {{}, 0, false, ""},
        {{folder.path(), folder.path()}, 0, true, ""},
        {{"pelora://none"}, 0, true, ""},
        {{folder.path(), address}, 1, true, "a b"},
        {{folder.filePath("b.mp3")}, 2, true, "b"},
        {{folder.path()}, 2, true, "a b"},
    };
    const auto queue = LQPlaylistManager::sharedInstance().activeList();
    for (const auto& [addresses, songs, shows, current] : cases) {
        app.window().showMinimized();
        app.open(addresses);
        EXPECT_EQ(app.window().isMinimized(), !shows) << addresses.join(' ').toStdString();
        const auto currentName = [&] {
            return queue->currentSong() ? queue->currentSong()->songName : QString();
        };
        until([&] { return queue->numberOfItems() == songs && currentName() == current; });
        EXPECT_EQ(LQLocalSongManager::sharedInstance().localSongs().size(), songs);
        EXPECT_EQ(queue->numberOfItems(), songs);
        EXPECT_EQ(currentName(), current);
    }
    EXPECT_TRUE(shell.exportExecuteLog().mid(before).contains("pelora://none"));
    EXPECT_FALSE(shell.exportExecuteLog().mid(before).contains("lqcommand://player/next"));
    EXPECT_EQ(LQPlaylistManager::sharedInstance().activeList()->numberOfItems(), 2);

    const auto radio = std::make_shared<LQRadioPlaylist>(u"private"_s, QVariantMap());
    LQPlaylistManager::sharedInstance().activePlaylist(radio); // lets nobody add to it
    app.open({folder.filePath("b.mp3")});
    until([&] { return player.currentSong() && player.currentSong()->songName == "b"_L1; });
    EXPECT_EQ(LQPlaylistManager::sharedInstance().activeList(), queue);
}

TEST_F(ApplicationTest, SaysWhatItCannotOpenAlsoBeforeItHasTheKeyboard) {
    const QTemporaryDir empty;
    AppDelegate app;
    app.applicationDidFinishLaunching();
    for (const auto& [file, message] : {std::pair(u"/song.ogg"_s, u"不支持导入该类型"_s),
                                        std::pair(empty.path(), u"这个文件夹里没有歌曲"_s)}) {
        app.open({file});
        until([&] {
            return std::ranges::any_of(QApplication::topLevelWidgets(), [&](const QWidget* window) {
                const auto* const view = window->findChild<LQView*>();
                return window->isVisible() && view && view->accessibleName() == message;
            });
        });
    }
}

TEST_F(ApplicationTest, ALinkThatStartsTheClientOpensOverTheFirstPage) {
    auto& shell = LQShell::sharedInstance();
    shell.setEnableRecordExecuteLog(true);
    const auto before = shell.exportExecuteLog().size();
    AppDelegate app;
    app.applicationDidFinishLaunching();
    app.open({"pelora://none"});
    until([&] { return shell.exportExecuteLog().mid(before).contains("pelora://none"); });
    const auto log = shell.exportExecuteLog().mid(before);
    EXPECT_TRUE(log.first(log.indexOf("pelora://none")).contains("lqcommand://tab"));
}

TEST_F(ApplicationTest, PagesComeIntoSightForASearchTheSettingsAndALink) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    playASong();
    LQMainContainerVC& pages = app.container();
    const std::function<void()> players[] = {
        [&] { app.enterOrExitMiniMode(); },
        [&] { app.window().showFullScreen(); },
        [&] { pages.showOrHiddenImmersivePlayerVC(); },
    };
    const auto press = [](Qt::Key key) {
        QWidget* const window = QApplication::activeWindow();
        ASSERT_TRUE(window);
        QTest::keyClick(window->windowHandle(), key, Qt::ControlModifier);
    };
    const std::function<void()> ways[] = {
        [&] { press(Qt::Key_F); },
        [&] { press(Qt::Key_Comma); },
        [&] { app.open({"pelora://none"}); },
    };
    const auto inSight = [&] { return pages.isVisible() && !pages.immersivePlayerPresented(); };
    for (const auto& showPlayer : players)
        for (const auto& askForPages : ways) {
            showPlayer();
            until([&] { return !inSight() && QApplication::activeWindow(); });
            askForPages(); // the immersive player still moves
            until([&] { return inSight() && !pages.findChild<LQImmersivePlayerVC*>(); });
        }
}

TEST_F(ApplicationTest, VolumeStopsAtItsEnds) {
    player.setVolume(0.95);
    PlayerActions::volumeUp();
    EXPECT_EQ(player.volume(), 1);
    player.setVolume(0.05);
    PlayerActions::volumeDown();
    EXPECT_EQ(player.volume(), 0);
}

TEST_F(ApplicationTest, ThePlayBarShowsAVolumeSetElsewhere) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    player.setVolume(0.5);
    PlayerActions::volumeDown();
    const auto sliders = app.window().findChildren<LQSlider*>();
    const auto slider = std::ranges::find(sliders, u"音量"_s, &LQSlider::accessibleName);
    ASSERT_NE(slider, sliders.end());
    EXPECT_DOUBLE_EQ((*slider)->value(), 0.4);
}

TEST_F(ApplicationTest, DraggingThePositionIsNoClick) {
    const auto counted = std::make_shared<Clicks>();
    ZKAnalytics::getInstance().setSink(counted);
    playASong();
    RemoteCommands commands;
    emit commands.remote().pause();
    emit commands.remote().changePosition(50s);
    until([&] { return engine->calls.contains(u"pause"_s); }); // sooner, none would be needed
    emit commands.remote().play();
    until([&] { return engine->calls.contains(u"resume"_s); });
    EXPECT_THAT(engine->takeCalls(), IsSupersetOf({u"pause"_s, u"seek 50000"_s, u"resume"_s}));
    EXPECT_EQ(counted->clicks, QStringList());

    emit commands.remote().pause();
    EXPECT_EQ(counted->clicks, QStringList());
    until([&] { return !counted->clicks.isEmpty(); });
    EXPECT_EQ(counted->clicks.size(), 1);
    ZKAnalytics::getInstance().setSink(nullptr);
}

TEST_F(ApplicationTest, TheDesktopShowsTheAlbumOfWhatPlays) {
    RemoteCommands remote;
    LQNowPlayingInfoUpdater::setUp(remote.remote());
    playASong();
    auto get =
        QDBusMessage::createMethodCall("org.mpris.MediaPlayer2." + QCoreApplication::applicationName(),
                                       "/org/mpris/MediaPlayer2", "org.freedesktop.DBus.Properties", "Get");
    get << "org.mpris.MediaPlayer2.Player"
        << "Metadata";
    const QVariant answer = QDBusConnection::sessionBus().call(get).arguments().value(0);
    EXPECT_EQ(qdbus_cast<QVariantMap>(answer.value<QDBusVariant>().variant())["xesam:album"], "Numbers");
}

TEST_F(ApplicationTest, SigningOutLeavesTheFormOfAList) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    const auto signIn = [](const QVariantMap& user) {
        LQUser::currentUser().updateWithDictionary(user);
        platform::NotificationCenter::defaultCenter().post(LQUserDidChangeNotification);
    };
    const auto page = [] {
        const auto* const shown = LQWebContainerFactory::sharedInstance().currentWebContainer();
        return shown ? HostedPages::identifierOf(shown->url()) : QString();
    };
    signIn({{"userId", 7}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return page() == "index"; }));
    LQWebContainerFactory::sharedInstance().gotoURL(LQMenuViewModel::songCollectEditURL("7"), true);
    ASSERT_EQ(page(), "playlist-edit");
    signIn({});
    EXPECT_EQ(page(), "index");
}

TEST_F(ApplicationTest, TheMiniWindowTakesTheMainOnesPlaceWhileThereIsASong) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    app.enterOrExitMiniMode();
    EXPECT_TRUE(app.window().isVisible());

    QCursor::setPos(0, 0); // not where the mini window comes
    playASong();
    app.enterOrExitMiniMode();
    EXPECT_FALSE(app.window().isVisible());
    LQMiniModeView* const mini = miniPlayer();
    ASSERT_TRUE(mini);
    const auto buttons = mini->findChildren<QAbstractButton*>();
    const auto next = std::ranges::find(buttons, u"下一首"_s, &QAbstractButton::accessibleName);
    const auto close = std::ranges::find(buttons, u"关闭"_s, &QAbstractButton::accessibleName);
    ASSERT_TRUE(next != buttons.end() && close != buttons.end());
    EXPECT_FALSE((*next)->isVisible());
    QEnterEvent enter({5, 5}, {5, 5}, {5, 5});
    QApplication::sendEvent(mini, &enter);
    EXPECT_TRUE((*next)->isVisible());
    // The menu's keys work here too.
    ASSERT_TRUE(QTest::qWaitForWindowActive(mini->window()));
    QTest::keyClick(mini->window()->windowHandle(), Qt::Key_S, Qt::ControlModifier);
    EXPECT_TRUE(app.window().isVisible());
    app.enterOrExitMiniMode();
    ASSERT_TRUE(QTest::qWaitForWindowActive(mini->window()));
    QTest::keyClick(mini->window()->windowHandle(), Qt::Key_F11);
    EXPECT_TRUE(app.window().isVisible() && app.window().isFullScreen());
    app.enterOrExitMiniMode();
    ASSERT_TRUE(QTest::qWaitForWindowActive(mini->window()));
    QTest::keyClick(mini->window()->windowHandle(), Qt::Key_F11);
    EXPECT_TRUE(app.window().isVisible() && app.window().isFullScreen()) << "as it was before";
    app.window().showNormal();
    app.enterOrExitMiniMode();
    (*close)->click(); // the music goes on without a window
    EXPECT_FALSE(mini->isVisible());
    app.showMainWindow(); // as a second start does
    EXPECT_TRUE(app.window().isVisible());
    EXPECT_FALSE(mini->isVisible());
}

TEST_F(ApplicationTest, TheWindowComesBackWithinReachAndElseStaysWhereItWasPut) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    const auto isOnScreen = [&] {
        return app.window().screen()->geometry().contains(app.window().geometry());
    };
    const QSize half = app.window().size() / 2, screen = app.window().screen()->size();
    const std::pair<QPoint, bool> cases[] = {
        {{10, 10}, true},
        {{-half.width(), 10}, true},
        {{-half.width() - 1, 10}, false},
        {{10, screen.height() - half.height() + 1}, false},
        {{5000, 0}, false}, // on a screen that has gone
    };
    for (const auto& [place, isWithinReach] : cases) {
        app.window().move(place);
        app.showCurrentWindow();
        EXPECT_EQ(app.window().pos() == place, isWithinReach) << place.x() << ' ' << place.y();
        EXPECT_TRUE(isWithinReach || isOnScreen());
    }
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&app.window()));
    leaveAlone(); // nobody moves it as soon as it is seen
    const QPoint parked(app.window().screen()->size().width() - app.window().width() / 2, 100);
    app.window().move(parked);
    leaveAlone();
    emit app.window().screen()->availableGeometryChanged({}); // a panel hides itself
    QTest::qWait(1200);
    EXPECT_EQ(app.window().pos(), parked);
    app.window().setGeometry(5000, 0, 3000, 1500); // on a screen that was larger, too
    leaveAlone();
    emit qGuiApp->screenRemoved(app.window().screen());
    until(isOnScreen);
}

TEST_F(ApplicationTest, AllOfTheWindowStaysInSightWhenTheDesktopsTextGrows) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    LQMainWindow& window = app.window();
    window.setGeometry(300, 200, 1080, 740);
    LQWindow panel;
    panel.setParentWindow(&window);
    panel.setGeometry(400, 300, 100, 100);
    panel.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&panel));
    leaveAlone();
    const std::pair<int, QSize> cases[] = {
        {125, {1080, 740}}, {150, {1066, 666}}, {200, {799, 499}}, {100, {1080, 740}}};
    for (const auto& [percent, size] : cases) {
        desktop().set(uint32_t(percent));
        const QRect screen(QPoint(), QSize(1600, 1000) * 100 / percent);
        until([&] { return window.size() == size && screen.contains(window.geometry()); });
        EXPECT_EQ(window.devicePixelRatio() * 100, percent);
        EXPECT_EQ(panel.pos() - window.pos(), QPoint(100, 100));
        const int point = qRound(window.devicePixelRatio()); // as Qt tells the desktop
        const int least = qRound(window.minimumHeight() * window.devicePixelRatio());
        EXPECT_LT((least + point - 1) / point * point, 1000) << "else GNOME doesn't maximise it";
        QCursor::pos(); // an answer of the display, after those about the windows
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(window.pos(), QPoint(300, 200)) << "where it was put";
}

TEST_F(ApplicationTest, FullScreenShowsThePlayerAndBringsTheWindowBack) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    playASong();
    QWidget* const content = app.window().contentView();
    for (int i = 0; i < 5; ++i) {
        app.window().showFullScreen();
        until([&] { return qobject_cast<LQFullScreenModeVC*>(app.window().contentView()); });
        QTimer::singleShot(0, &app.window(),
                           &QWidget::showNormal); // what it deletes goes with the loop's turn
        until([&] { return app.window().contentView() == content; });
    }
    until([&] { return app.window().findChildren<LQFullScreenModeVC*>().isEmpty(); });
}

// Others would take it for the player.
TEST(QuitWindowTest, IsOnlyThereWhereQuitClosesWindows) {
    for (const auto& [manager, isThere] : {std::pair("i3", false), std::pair("GNOME Shell", true)}) {
        const WindowManager named(manager);
        QuitWindow window;
        window.appear();
        EXPECT_EQ(window.isVisible(), isThere) << manager;
    }
}

// The last one here: when the event loop returns, the services take it for the application's end.
TEST_F(ApplicationTest, StaysWithoutAWindowWhileTheMenuBarLeadsBackOrMusicPlays) {
    const WindowManager gnome("GNOME Shell");
    AppDelegate app;
    app.applicationDidFinishLaunching();
    until([&] { return LQTraySupport::sharedInstance().strip() != nullptr; });
    playASong();
    app.enterOrExitMiniMode();
    player.pause();
    until([&] { return engine->calls.contains(u"pause"_s); });
    engine->say(tonvale::player_message::paused);
    ASSERT_FALSE(player.isPlaying());
    LQMiniModeView* const mini = miniPlayer();
    ASSERT_TRUE(mini);
    const auto endsAfter = [&](const std::function<void()>& act, std::chrono::milliseconds patience = 30s) {
        QTimer end;
        QObject::connect(&end, &QTimer::timeout, [] { QCoreApplication::exit(7); });
        QTimer::singleShot(0, &app, [&] {
            act();
            end.start(patience);
        });
        return QCoreApplication::exec() == 0;
    };
    EXPECT_FALSE(endsAfter([&] { emit mini->closeRequested(); }, 50ms));
    EXPECT_FALSE(mini->isVisible());

    // "Quit" in GNOME's dash closes one window after the other. The strip is away while this one covers it.
    app.showMainWindow();
    app.window().setGeometry(app.window().screen()->geometry());
    until([&] { return !LQTraySupport::sharedInstance().strip()->isVisible(); });
    EXPECT_TRUE(endsAfter([] {
        QWindowList windows = QGuiApplication::topLevelWindows();
        windows.removeIf([](const QWindow* window) { return !window->isVisible(); });
        for (QWindow* const window : windows) {
            QCloseEvent fromOutside;
            QSpontaneKeyEvent::setSpontaneous(&fromOutside);
            qApp->notify(window, &fromOutside);
        }
    }));

    const Tray tray;
    LQTraySupport::sharedInstance().rebuildTrayViewIfNeed();
    EXPECT_FALSE(app.window().isVisible());
    tray.choose(u"打开Pelora"_s);
    EXPECT_TRUE(app.window().isVisible());
    EXPECT_TRUE(endsAfter([&] { tray.choose(u"退出"_s); }));

    app.showMainWindow();
    LQGlobalConfiguration::setEnableTrayLyric(false);
    LQGlobalConfiguration::setEnableTrayPlayback(false);
    LQTraySupport::sharedInstance().rebuildTrayViewIfNeed();
    player.play();
    until([&] { return engine->calls.contains(u"resume"_s); });
    engine->say(tonvale::player_message::playing);
    EXPECT_FALSE(endsAfter([&] { app.window().close(); }, 50ms)) << "the music goes on";

    engine->say(tonvale::player_message::paused);
    app.showMainWindow();
    EXPECT_TRUE(endsAfter([&] { app.window().close(); }));
    EXPECT_FALSE(app.window().isVisible());
    LQGlobalConfiguration::setEnableTrayLyric(true);
    LQGlobalConfiguration::setEnableTrayPlayback(true);
}
