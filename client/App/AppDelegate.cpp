#include "AppDelegate.h"

#include "Account/LQAccount.h"
#include "Account/LQUser.h"
#include "Base/Core/LQLogFactory.h"
#include "Desktop/MenuBar/LQTraySupport.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Library/LocalMusic/LQLocalSongManager.h"
#include "Lyrics/Desktop/LQLyric.h"
#include "Main/NavigationBar/LQNavigationVC.h"
#include "Main/Sidebar/LQMenuVC.h"
#include "Main/Sidebar/LQMenuViewModel.h"
#include "Main/Window/LQMainContainerVC.h"
#include "Pages/LQWebContainerFactory.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "PlayerActions.h"
#include "PlayerViews/FullScreen/LQFullScreenModeVC.h"
#include "PlayerViews/Immersive/LQImmersivePlayerVC.h"
#include "PlayerViews/Mini/LQMiniModeView.h"
#include "PlayerViews/PlayBar/LQPlayerView.h"
#include "PlayerViews/Queue/LQPlayListVC.h"
#include "PlayerViews/Song/SongMenu.h"
#include "Search/LQSearch.h"
#include "Settings/LQGlobalConfiguration.h"
#include "SettingsPage/About/LQAboutVC.h"
#include "SettingsPage/About/LQFeedbackVC.h"
#include "SettingsPage/LQSettingsVC.h"
#include "Shell/HostedPages.h"
#include "Shell/LQShell.h"
#include "Song/LQSong.h"
#include "SongLists/LQSongCollectService.h"
#include "Statistics/LQStatistics.h"
#include "Storage/Module/UVFSCacheManager.h"
#include "Widgets/Search/LQSearchField.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"
#include "platform/WindowEffects.h"

#include <QApplication>
#include <QDir>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

AppDelegate* running = nullptr;

const QString homePage = u"homerecommend"_s; // of controls that are on every page

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

void exec(const char* command, const QVariantMap& parameters = {}) {
    LQShell::sharedInstance().exec(QString::fromLatin1(command), parameters);
}

} // namespace

AppDelegate::AppDelegate() : miniMode_(window_, [this] { return makeMiniPlayer(); }) {
    running = this;
    connect(&remoteCommands_.remote(), &platform::MediaRemote::raiseRequested, this,
            &AppDelegate::showCurrentWindow);
    connect(&remoteCommands_.remote(), &platform::MediaRemote::quitRequested, qApp, &QApplication::quit);
    connect(&window_, &LQMainWindow::fileDropped, this, [this](const QString& file) { open({file}); });
    connect(&window_, &LQMainWindow::closed, this, &AppDelegate::quitUnlessNeeded,
            Qt::QueuedConnection); // it is still visible
    connect(&platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::didResignActive,
            this, [] { UVFSCacheManager::sharedManager().trimInBackground(); });
    silence_.setSingleShot(true);
    connect(&silence_, &QTimer::timeout, this, &AppDelegate::quitUnlessNeeded);
    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQPlayerStatusChangedNotification, [this](const auto&) {
            // Between two songs the player stops as well.
            if (player().playState() == LQPlayerService::Stopped)
                silence_.start(10s);
            else
                silence_.stop();
        });
    connect(&window_, &LQMainWindow::willEnterFullScreen, this, [this] {
        container_->closePanels();
        LQLyric::dismissDesktopLyricWindow(); // the full screen has the whole lyric
        window_.setContentView(new LQFullScreenModeVC(&window_));
    });
    connect(&window_, &LQMainWindow::willExitFullScreen, this, [this] {
        QWidget* const player = window_.contentView();
        window_.setContentView(container_);
        if (player != container_)
            player->deleteLater();
    });
    connect(&window_, &LQMainWindow::firstPainted, this, [this] {
        painted_ = true;
        for (const auto& task : std::exchange(afterFirstPaint_, {}))
            task();
    });
}

AppDelegate::~AppDelegate() {
    LQLog(u"Default"_s, u"Bye, Pelora Music."_s);
    SongMenu::setOwnLists({});
    auto& pages = LQWebContainerFactory::sharedInstance(); // outlives this object and its windows
    pages.setSettingsPage({});
    pages.setSidebar({});
    running = nullptr;
}

AppDelegate& AppDelegate::current() {
    return *running;
}

void AppDelegate::applicationDidFinishLaunching() {
    for (const LaunchStep& step : launchSequence())
        step.run(*this);
}

void AppDelegate::afterFirstPaint(std::function<void()> task) {
    if (painted_)
        task();
    else
        afterFirstPaint_.push_back(std::move(task));
}

void AppDelegate::setupMainViewController() {
    sidebar_ = new LQMenuViewModel(LQSongCollectService::globalService(), this);

    auto* const menu = new LQMenuVC(*sidebar_);
    auto* const navigation = new LQNavigationVC(LQSearch::sharedModule().mainSearchField());
    auto* const playBar = new LQPlayerView;
    auto& pages = LQWebContainerFactory::sharedInstance();
    container_ = new LQMainContainerVC({menu, navigation, &pages.contentView(), playBar,
                                        []() -> QWidget* {
                                            if (!player().currentSong())
                                                return nullptr;
                                            LQStatistics::markNextPageShowFromControl(u"playbar.songcover"_s,
                                                                                      u"player"_s);
                                            return new LQImmersivePlayerVC;
                                        },
                                        [] { return new LQPlayListVC; }});
    connectSidebar(*menu);
    connectNavigationBar(*navigation);
    connect(playBar, &LQPlayerView::mainWindowRequested, this, &AppDelegate::showMainWindow);
    SongMenu::setOwnLists([this] {
        QList<SongMenu::List> lists;
        for (const LQMenuItemPtr& list : sidebar_->myListGroupMenu()->subMenus())
            lists << SongMenu::List{list->title, list->normalImage, list->value};
        return lists;
    });
    mainMenu_ = new MainMenu(menuRows(), &window_);
    pages.setSettingsPage([this]() -> QWidget& { return settingsPage(); });
    pages.setSidebar({[this](const QUrl& page) { return sidebar_->canSelectMenu(page); },
                      [this](int row, bool log) { sidebar_->selectMenu(row, log); }});

    LQLyric::setMainWindow(&window_);
    window_.setContentView(container_);
    window_.show();
    afterFirstPaint([] { exec("lqcommand://tab", {{u"index"_s, 1}, {u"logHistory"_s, true}}); });
}

void AppDelegate::connectSidebar(LQMenuVC& menu) {
    connect(&menu, &LQMenuVC::tabRequested, this, [](int index, bool needsLogin) {
        exec("lqcommand://tab", {{u"index"_s, index}, {u"logHistory"_s, true}, {u"_login"_s, needsLogin}});
    });
    connect(&menu, &LQMenuVC::openRequested, this,
            [](const QUrl& page) { LQShell::sharedInstance().exec(page.toString(QUrl::FullyEncoded)); });
    connect(&menu, &LQMenuVC::playCollectRequested, this, [](const QString& identifier, const QString& mode) {
        LQSongCollectService::globalService().querySongIds(
            identifier, [mode, isWanted = player().newWish()](bool succeeded, const QStringList& songs) {
                if (!succeeded || !isWanted())
                    return;
                QVariantMap parameters{{u"playlist"_s, u"mainlist"_s}, {u"songIds"_s, songs.join(u',')}};
                if (!mode.isEmpty())
                    parameters[u"mode"_s] = mode;
                exec("lqcommand://player/play", parameters);
            });
    });
    connect(&menu, &LQMenuVC::mainMenuRequested, this, [this](const QPoint& at) { mainMenu_->popUp(at); });
    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQUserDidChangeNotification, [](const auto&) {
            // A form for a list of whoever has just signed out; the sidebar has no row for it.
            const auto* const page = LQWebContainerFactory::sharedInstance().currentWebContainer();
            if (!LQUser::currentUser().isLogin() && page && !page->isHidden() &&
                HostedPages::identifierOf(page->url()) == "playlist-edit"_L1)
                exec("lqcommand://tab", {{u"index"_s, 1}, {u"logHistory"_s, true}});
        });
    connect(sidebar_, &LQMenuViewModel::pageRequested, this, [](const QUrl& page, bool log) {
        LQWebContainerFactory::sharedInstance().selectMenuAction(page, log);
    });
}

void AppDelegate::connectNavigationBar(LQNavigationVC& bar) {
    auto& pages = LQWebContainerFactory::sharedInstance();
    auto& history = pages.visitHistory();
    connect(&bar, &LQNavigationVC::goBack, this, [&pages] { pages.goBack(); });
    connect(&bar, &LQNavigationVC::goForward, this, [&pages] { pages.goForward(); });
    connect(&bar, &LQNavigationVC::refresh, this, [&pages] {
        LQTrackClick3(homePage, u"nav.refresh"_s, {{u"page"_s, LQStatistics::currentPageName()}});
        pages.refresh();
    });
    connect(&history, &LQVisitHistoryLogger::cursorChanged, &bar,
            [&] { bar.updateNavigationStatus(history.cursorCanGoBack(), history.cursorCanGoForward()); });
    connect(&bar, &LQNavigationVC::miniModeTapped, this, &AppDelegate::enterOrExitMiniMode);
    connect(&bar, &LQNavigationVC::settingsTapped, this, [this] { showSettings(u"nav.settings"_s); });
    connect(&bar, &LQNavigationVC::loginTapped, this, [] { exec("lqcommand://account/login"); });
    connect(&bar, &LQNavigationVC::userTapped, this, [](QWidget* view) { LQAccount::showUserInfo(view); });

    const auto showUser = [&bar] {
        const LQUser& user = LQUser::currentUser();
        bar.updateViewWithUser(user.isLogin() ? std::optional(user.nickname()) : std::nullopt, user.avatar());
    };
    platform::NotificationCenter::defaultCenter().addObserver(&bar, LQUserDidChangeNotification,
                                                              [showUser](const auto&) { showUser(); });
    showUser();
    LQAccount::autoLogin();
}

void AppDelegate::enterOrExitMiniMode() {
    miniMode_.enterOrExit(player().currentSong() != nullptr);
    mainMenu_->setWindow(&miniMode_.currentWindow());
}

QWidget* AppDelegate::makeMiniPlayer() {
    auto* const view = new LQMiniModeView;
    connect(view, &LQMiniModeView::mainWindowRequested, this, &AppDelegate::enterOrExitMiniMode);
    connect(view, &LQMiniModeView::closeRequested, this, [this, view] {
        if (LQGlobalConfiguration::closeFeature() != 1)
            return QApplication::quit();
        view->window()->close();
        quitUnlessNeeded();
    });
    return view;
}

void AppDelegate::showMainWindow() {
    if (miniMode_.isOn())
        enterOrExitMiniMode();
    showCurrentWindow();
}

// Without a window music and downloads go on, and the menu bar leads back. With
// none of these, there's nothing to stay for.
void AppDelegate::quitUnlessNeeded() {
    if (window_.isVisible() || miniMode_.isVisible() || player().isPlaying() ||
        LQTraySupport::sharedInstance().leadsBack())
        return;
    if (std::ranges::any_of(LQSongDownloadManager::instance().allTaskNodes(),
                            [](const auto& task) { return task->isUnderWay(); }))
        silence_.start(10s);
    else
        QApplication::quit();
}

void AppDelegate::open(const QStringList& addresses) {
    QStringList files, links;
    for (const QString& address : addresses) {
        const QUrl url(address);
        if (QDir::isAbsolutePath(address))
            files << address;
        else if (url.isLocalFile())
            files << url.toLocalFile();
        else if (url.scheme() == "pelora"_L1)
            links << address;
    }
    if (files.isEmpty() && links.isEmpty())
        return;
    showCurrentWindow();
    // The first page opens after the first paint, and would take a linked page's place.
    if (!links.isEmpty())
        afterFirstPaint([this, links] {
            for (const QString& link : links) {
                if (QUrl(link).host() != "song"_L1) // which only plays
                    showPages();
                LQShell::sharedInstance().exec(link);
            }
        });
    if (files.size() != 1)
        files.removeIf([](const QString& path) { return QFileInfo(path).isDir(); });
    if (files.isEmpty())
        return;
    const auto play = [](const LQLocalSongManager::Songs& songs) {
        auto& lists = LQPlaylistManager::sharedInstance();
        if (lists.activeList()->type() == LQSongPlaylist::Radio) // takes nobody's songs
            lists.activePlaylistByIdentifier(u"mainlist"_s);
        // The queue stays, and goes on after them.
        lists.activeList()->addSongs(LQSongs(songs.begin(), songs.end()), LQSongPlaylist::Next,
                                     [id = songs[0]->audioId, isWanted = player().newWish()](qint64) {
                                         if (isWanted())
                                             player().playWithAudioId(id);
                                     });
    };
    if (QFileInfo(files[0]).isDir())
        LQLocalSongManager::sharedInstance().importAudioWithDirectory(files[0], play);
    else
        LQLocalSongManager::sharedInstance().importAudioFiles(files, play);
}

void AppDelegate::performDockAction(const QString& name) {
    const QString source = u"dockmenu"_s;
    if (name == "playOrPause"_L1)
        PlayerActions::playOrPause(source);
    else if (name == "playPrevious"_L1)
        PlayerActions::playPrevious(source);
    else if (name == "playNext"_L1)
        PlayerActions::playNext(source);
}

void AppDelegate::showPages() {
    if (miniMode_.isOn())
        enterOrExitMiniMode();
    if (window_.isFullScreen())
        platform::changeState(&window_, Qt::WindowFullScreen, false);
    container_->hideImmersivePlayerVC();
}

void AppDelegate::showSettings(const QString& control) {
    showPages();
    if (!settingsPage_ || settingsPage_->isHidden())
        LQStatistics::markNextPageShowFromControl(control, homePage);
    exec("lqcommand://showSetting", {{u"logHistory"_s, true}});
}

QWidget& AppDelegate::settingsPage() {
    if (!settingsPage_) {
        auto* const page = new LQSettingsVC(mainMenu_->hotKeys());
        connect(page, &LQSettingsVC::updateCheckRequested, this, [this] { checkForUpdate(false); });
        settingsPage_ = page;
    }
    return *settingsPage_;
}

std::vector<MenuRow> AppDelegate::menuRows() {
    const auto named = [](const char16_t* title) { return [title] { return QString::fromUtf16(title); }; };
    const auto plain = [](auto action) { return [action](const QString&) { action(); }; };
    const auto marked = [](const char* control, auto action) {
        return [control, action](const QString&) {
            LQStatistics::markNextPageShowFromControl(QString::fromLatin1(control), homePage);
            action();
        };
    };
    const auto playOrPause = [] { return player().isPlaying() ? u"暂停"_s : u"播放"_s; };
    const auto miniMode = [this] { return miniMode_.isOn() ? u"切换到主窗口"_s : u"切换到迷你模式"_s; };
    const auto fullScreen = [this] { return window_.isFullScreen() ? u"退出全屏"_s : u"进入全屏"_s; };
    const auto favoriteTitle = [] {
        const auto song = player().currentSong();
        const bool favorite = song && LQSongCollectService::globalService().isFavorite(song->songId);
        return favorite ? u"取消喜欢"_s : u"喜欢歌曲"_s;
    };
    const auto favorite = [this](const QString& source) {
        PlayerActions::toggleFavorite(source, !window_.isActiveWindow());
    };
    const MenuRow separator{};
    return {
        {playOrPause, PlayerActions::playOrPause, {}, u"player.play"_s, 1, u"播放/暂停"_s},
        {named(u"上一首"), PlayerActions::playPrevious, {}, u"player.prev"_s, 2},
        {named(u"下一首"), PlayerActions::playNext, {}, u"player.next"_s, 3},
        {named(u"增大音量"), plain(PlayerActions::volumeUp), {}, u"player.volume-up"_s, 4, {}, true},
        {named(u"减小音量"), plain(PlayerActions::volumeDown), {}, u"player.volume-down"_s, 5, {}, true},
        {favoriteTitle, favorite, {}, u"player.like"_s, 6, u"喜欢歌曲"_s},
        separator,
        {named(u"搜索"), plain([this] {
             showPages();
             LQSearch::sharedModule().active();
         }),
         QKeySequence::Find},
        {fullScreen, plain([this] {
             const bool fills = miniMode_.isOn() || !window_.isFullScreen();
             if (miniMode_.isOn())
                 enterOrExitMiniMode();
             platform::changeState(&window_, Qt::WindowFullScreen, fills);
         }),
         QKeySequence(Qt::Key_F11)},
        {miniMode, plain([this] { enterOrExitMiniMode(); }), {}, u"window.minimode"_s, 8, u"迷你模式"_s},
        {named(u"桌面歌词"), plain(LQLyric::toggleDesktopLyricWindow), {}, u"player.lyrics"_s, 7},
        separator,
        {named(u"设置"), plain([this] { showSettings(u"mainmenu.settings"_s); }), QKeySequence(u"Ctrl+,"_s)},
        {named(u"检查更新"), plain([this] { checkForUpdate(false); })},
        {named(u"意见反馈"), marked("mainmenu.feedback", &LQFeedbackVC::showModalWindow)},
        {named(u"关于Pelora"), marked("mainmenu.about", &LQAboutVC::showModalWindow)},
        separator,
        {named(u"退出"), plain(&QApplication::quit), QKeySequence::Quit},
    };
}
