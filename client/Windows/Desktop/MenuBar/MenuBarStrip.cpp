#include "MenuBarStrip.h"

#include "Lyrics/View/LQTrayLyricVC.h"
#include "Player/Service/LQPlayerService.h"
#include "SongLists/LQFavoriteButton.h"
#include "TrayLogoView.h"
#include "Widgets/Button/LQIconButton.h"
#include "Widgets/Image/LQImageUtils.h"
#include "Widgets/Style/LQStyle.h"
#include "Widgets/Style/ToolTipStyle.h"
#include "platform/NotificationCenter.h"
#include "platform/WindowEffects.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWindow>

using namespace Qt::StringLiterals;

namespace {

constexpr int partsLeft = 33;
constexpr int lyricWidth = 176, controlsWidth = 95;
constexpr int gap = 8, end = 5;
constexpr int windowButtons = 160; // of a maximised window, at the screen's right edge

} // namespace

int MenuBarStrip::length(Parts parts) {
    if (!parts.lyric && !parts.controls)
        return 0;
    return partsLeft + (parts.lyric ? lyricWidth : 0) + (parts.lyric && parts.controls ? gap : 0) +
           (parts.controls ? controlsWidth : 0) + end;
}

MenuBarStrip::MenuBarStrip(Parts parts) : logo_(new TrayLogoView(this)) {
    setWindowFlags(Qt::Tool | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus);
    platform::stayBelowFullScreen(this);
    setAttribute(Qt::WA_ShowWithoutActivating);
    setAttribute(Qt::WA_AlwaysShowToolTips); // it is never the active window
    setWindowTitle(u"Pelora"_s);
    setFixedSize(length(parts), stripHeight);
    logo_->move(5, 1);
    connect(logo_, &TrayLogoView::clicked, this, &MenuBarStrip::mainWindowWanted);
    if (parts.lyric) {
        auto* const lyric = new LQTrayLyricVC(this);
        connect(lyric, &LQTrayLyricVC::doubleClicked, this, &MenuBarStrip::mainWindowWanted);
        lyric->setGeometry(partsLeft, 1, lyricWidth, 20);
    }
    if (parts.controls)
        addControls(parts.lyric ? partsLeft + lyricWidth + gap : partsLeft);

    const LQPlayerService& player = LQPlayerService::sharedInstance();
    const auto showPlaying = [this, &player] {
        logo_->setPlaying(player.isPlaying());
        logo_->setProgress(player.progress()); // a seek while paused tells of itself only here
        emit logoChanged();
    };
    connect(&player, &LQPlayerService::playingChanged, this, showPlaying);
    showPlaying();
    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlayProgressChangedNotification, [this](const auto& notification) {
        logo_->setProgress(notification.userInfo[u"progress"_s].toDouble());
        emit logoChanged();
    });
    center.addObserver(this, LQPlayItemChangedNotification, [this](const auto&) { showSong(); });
    showSong();

    // When the first screen goes, the next one hears of its new place only afterwards.
    const auto follow = [this](const QScreen* screen) {
        connect(screen, &QScreen::availableGeometryChanged, this, &MenuBarStrip::placeOnScreen);
    };
    std::ranges::for_each(QGuiApplication::screens(), follow);
    connect(qGuiApp, &QGuiApplication::screenAdded, this, follow);
    connect(qGuiApp, &QGuiApplication::primaryScreenChanged, this, &MenuBarStrip::placeOnScreen);
    platform::whenFreePartsChange(this, [this] { placeOnScreen(); });
    placeOnScreen();
}

void MenuBarStrip::addControls(int left) {
    LQPlayerService& player = LQPlayerService::sharedInstance();
    const auto add = [&](auto* button, const QString& name) {
        button->setParent(this);
        button->setGeometry(left, 1, 20, 20);
        button->setAccessibleName(name);
        button->setToolTip(name);
        LQPlayControlTracking::setPlaycontrol_userInfo(button, {{u"source"_s, u"statusbar"_s}});
        left += 25;
        return button;
    };
    player.bindPreviousButton(add(new LQToolbarButton(u"tray_previous"_s), u"上一首"_s));

    auto* const play = add(new LQToolbarButton(u"tray_play"_s), u"播放"_s);
    play->setAlternateImage(LQImageUtils::imageNamed(u"tray_pause"_s));
    connect(play, &LQButton::toggled, play, [play](bool playing) {
        play->setAccessibleName(playing ? u"暂停"_s : u"播放"_s);
        play->setToolTip(play->accessibleName());
    });
    player.bindPlayButton(play);

    player.bindNextButton(add(new LQToolbarButton(u"tray_next"_s), u"下一首"_s));

    auto* const favorite = add(new LQFavoriteButton, u"收藏"_s);
    connect(favorite, &LQButton::toggled, favorite, &LQFavoriteButton::setFavorite);
    player.bindFavoriteButton(favorite);
}

void MenuBarStrip::showSong() {
    const auto song = LQPlayerService::sharedInstance().currentSong();
    logo_->setToolTip(song ? ToolTipStyle::plainText(u"♪ %1 (%2)"_s.arg(song->songName, song->singers))
                           : QString());
    emit logoChanged();
}

void MenuBarStrip::placeOnScreen() {
    const QRect screen = platform::freePart(QGuiApplication::primaryScreen());
    move(screen.right() + 1 - windowButtons - width(), screen.top());
}

void MenuBarStrip::appear() {
    connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, &MenuBarStrip::activeWindowChanged);
    activeWindowChanged(QGuiApplication::focusWindow());
    // Nobody tells when the desktop is no longer shown.
    platform::NotificationCenter::defaultCenter().addObserver(this, LQPlayProgressChangedNotification,
                                                              [this](const auto&) { giveWay(); });
}

void MenuBarStrip::activeWindowChanged(QWindow* active) {
    // Panels and dialogs come in front of the main window.
    if (mainWindow_ != active && (!active || active->type() == Qt::Window)) {
        if (mainWindow_)
            mainWindow_->disconnect(this);
        mainWindow_ = active;
        if (active) {
            connect(active, &QWindow::visibleChanged, this, &MenuBarStrip::giveWay);
            for (const auto change :
                 {&QWindow::xChanged, &QWindow::yChanged, &QWindow::widthChanged, &QWindow::heightChanged})
                connect(active, change, this, &MenuBarStrip::giveWay);
        }
    }
    giveWay();
}

void MenuBarStrip::giveWay() {
    if (!isVisible())
        placeOnScreen(); // some desktops move it on each time that it comes up
    const bool isFree =
        !mainWindow_ || !mainWindow_->isVisible() || !mainWindow_->geometry().intersects(geometry());
    if (isFree == isVisible() || (isFree && platform::isDesktopShown()))
        return;
    setVisible(isFree);
    if (isFree)
        platform::detachFromApplication(windowHandle());
}

void MenuBarStrip::viewDidChangeStyle() {
    setBackgroundColor(LQStyle::currentStyle()->CC2);
}
