#include "Account/LQAccount.h"
#include "App/AppDelegate.h"
#include "App/MiniMode.h"
#include "App/PlayerActions.h"
#include "App/RemoteCommands.h"
#include "Library/LocalMusic/LQLocalSongManager.h"
#include "Main/Sidebar/LQMenuItemCell.h"
#include "Neighbours/Neighbours.h"
#include "Pages/LQWebContainerFactory.h"
#include "Pages/Profile/WebProfile.h"
#include "Settings/LQGlobalConfiguration.h"
#include "Shell/LQShell.h"
#include "Song/LQSong.h"
#include "Storage/LQConfigService.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Widgets/Slider/LQSlider.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/NotificationCenter.h"

#include <QAbstractButton>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QDir>
#include <QEventLoop>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <gmock/gmock.h>

#include <thread>

using namespace Qt::StringLiterals;

using namespace testing;
using namespace std::chrono_literals;

void beforeApplication() {
    WebProfile::prepare();
}

namespace {

QStringList* journal = nullptr;

void note(const char* what) {
    *journal << QString::fromLatin1(what);
}

struct Player : PlayerNeighbour {
    State state = Playing;
    double ratio = 0;
    double level = 0.5;
    QStringList clicks;

    void setUp() override { note("player"); }
    void setUpTracking() override { note("clicks"); }
    void registerLQShell() override { note("commands"); }
    void play() override { state = Playing; }
    void pause() override { state = Paused; }
    void seek(double value) override { ratio = value; }
    State playState() const override { return state; }
    double duration() const override { return 200; }
    std::shared_ptr<LQSong> currentSong() const override {
        return std::make_shared<LQSong>(
            QVariantMap{{"songId", 7}, {"songName", "Seven"}, {"albumName", "Numbers"}});
    }
    double volume() const override { return level; }
    void setVolume(double value) override {
        level = value;
        platform::NotificationCenter::defaultCenter().post(LQPlayerVolumeChangedNotification);
    }
    void trackPlayControl(const QString& control, const QString& source) override {
        clicks << control + u'@' + source;
    }
};

struct Packages : PackageNeighbour {
    void setUp(const QString&) override { note("offline pages"); }
};
struct Settings : SettingsNeighbour {
    void setUp() override { note("settings"); }
    void rebuildTrayView() override { note("tray"); }
    void watchAudioDevices() override { note("sound devices"); }
};
struct Downloads : DownloadNeighbour {
    void setUp() override { note("downloads"); }
};

struct ApplicationTest : Test {
    QStringList journalOfTest;
    std::shared_ptr<Player> player = std::make_shared<Player>();

    ApplicationTest() {
        journal = &journalOfTest;
        auto& all = Neighbours::all();
        all = {};
        all.player = player;
        all.packages = std::make_shared<Packages>();
        all.settings = std::make_shared<Settings>();
        all.download = std::make_shared<Downloads>();
    }
    ~ApplicationTest() override { Neighbours::all() = {}; }
};

} // namespace

TEST_F(ApplicationTest, StartsItsModulesInTheirOrder) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    EXPECT_EQ(journalOfTest, QStringList({"offline pages", "commands", "settings", "clicks", "player", "tray",
                                          "sound devices"})); // downloads: with the event loop
    EXPECT_TRUE(app.window().isVisible());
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

TEST_F(ApplicationTest, OpensFilesOrOneFolder) {
    const QTemporaryDir folder;
    for (const char* name : {"a.mp3", "b.mp3"}) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(name) > 0);
    }
    LQShell::sharedInstance(); // knows no player here
    AppDelegate app;
    const auto songsAfterOpening = [&](const QStringList& paths) {
        app.openFiles(paths);
        QEventLoop loop;
        QTimer::singleShot(500ms, &loop, &QEventLoop::quit);
        loop.exec();
        return LQLocalSongManager::sharedInstance().localSongs().size();
    };
    EXPECT_EQ(songsAfterOpening({folder.path(), folder.path()}), 0);
    EXPECT_EQ(songsAfterOpening({folder.path(), folder.filePath("a.mp3")}), 1);
    EXPECT_EQ(songsAfterOpening({folder.path()}), 2);
}

TEST_F(ApplicationTest, VolumeStopsAtItsEnds) {
    player->level = 0.95;
    PlayerActions::volumeUp();
    EXPECT_EQ(player->level, 1);
    player->level = 0.05;
    PlayerActions::volumeDown();
    EXPECT_EQ(player->level, 0);
}

TEST_F(ApplicationTest, ThePlayBarShowsAVolumeSetElsewhere) {
    AppDelegate app;
    app.applicationDidFinishLaunching();
    PlayerActions::volumeDown();
    const auto sliders = app.window().findChildren<LQSlider*>();
    const auto slider = std::ranges::find(sliders, u"音量"_s, &LQSlider::accessibleName);
    ASSERT_NE(slider, sliders.end());
    EXPECT_DOUBLE_EQ((*slider)->value(), 0.4);
}

TEST_F(ApplicationTest, DraggingThePositionIsNoClick) {
    RemoteCommands commands;
    emit commands.remote().pause();
    EXPECT_EQ(player->state, Player::Paused);
    emit commands.remote().changePosition(50s);
    emit commands.remote().play();
    EXPECT_EQ(player->ratio, 0.25);
    EXPECT_EQ(player->state, Player::Playing);
    EXPECT_EQ(player->clicks, QStringList());

    emit commands.remote().pause();
    EXPECT_EQ(player->clicks, QStringList());
    QEventLoop loop;
    QTimer::singleShot(2200ms, &loop, &QEventLoop::quit);
    loop.exec();
    EXPECT_EQ(player->clicks, QStringList("playOrPause@remote-control"));
}

TEST_F(ApplicationTest, TheDesktopShowsTheAlbumOfWhatPlays) {
    RemoteCommands remote;
    remote.showPlayer();
    auto get =
        QDBusMessage::createMethodCall("org.mpris.MediaPlayer2." + QCoreApplication::applicationName(),
                                       "/org/mpris/MediaPlayer2", "org.freedesktop.DBus.Properties", "Get");
    get << "org.mpris.MediaPlayer2.Player"
        << "Metadata";
    const QVariant answer = QDBusConnection::sessionBus().call(get).arguments().value(0);
    EXPECT_EQ(qdbus_cast<QVariantMap>(answer.value<QDBusVariant>().variant())["xesam:album"], "Numbers");
}

TEST(MiniModeTest, AWindowIsWithinReachWhenHalfOfItIsOnOneScreen) {
    const QList<QRect> screens{{0, 0, 1000, 800}, {1000, 0, 1000, 800}};
    const std::pair<QRect, bool> cases[] = {
        {{10, 10, 320, 60}, true},    {{-160, 10, 320, 60}, true},
        {{-161, 10, 320, 60}, false}, {{840, 10, 320, 60}, true}, // half on each of two
        {{10, 771, 320, 60}, false},  {{5000, 10, 320, 60}, false},
    };
    for (const auto& [window, within] : cases)
        EXPECT_EQ(MiniMode::isWithinReach(window, screens), within) << window.x() << ' ' << window.y();
}
