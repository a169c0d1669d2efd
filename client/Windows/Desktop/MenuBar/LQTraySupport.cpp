#include "LQTraySupport.h"

#include "MenuBarStrip.h"
#include "Player/Service/LQPlayerService.h"
#include "Settings/LQGlobalConfiguration.h"
#include "TrayLogoView.h"
#include "Widgets/Window/LQWindow.h"
#include "platform/SystemTray.h"
#include "platform/WindowEffects.h"

#include <QCoreApplication>
#include <QMenu>
#include <QPointer>
#include <QSystemTrayIcon>

using namespace Qt::StringLiterals;

LQTraySupport::LQTraySupport(QObject* parent) : QObject(parent) {}

LQTraySupport::~LQTraySupport() = default;

LQTraySupport& LQTraySupport::sharedInstance() {
    static QPointer<LQTraySupport> shared;
    if (!shared)
        shared = new LQTraySupport(LQWindow::ownerUntilTheEnd());
    return *shared;
}

void LQTraySupport::rebuildTrayViewIfNeed() {
    icon_.reset();
    strip_.reset();
    const MenuBarStrip::Parts parts{LQGlobalConfiguration::enableTrayLyric(),
                                    LQGlobalConfiguration::enableTrayPlayback()};
    if (MenuBarStrip::length(parts) == 0)
        return;
    strip_ = std::make_unique<MenuBarStrip>(parts);
    connect(strip_.get(), &MenuBarStrip::mainWindowWanted, this, &LQTraySupport::mainWindowWanted);
    if (platform::honorsToolWindows()) // else it would come up anywhere, and take the keyboard
        strip_->appear();
    platform::whenTrayIsThere(strip_.get(), [this] { makeIcon(); });
}

bool LQTraySupport::leadsBack() const {
    const bool hasIcon = icon_ && QSystemTrayIcon::isSystemTrayAvailable();
    return strip_ && (platform::honorsToolWindows() || hasIcon);
}

void LQTraySupport::makeIcon() {
    const QString source = u"statusbar"_s;
    LQPlayerService& player = LQPlayerService::sharedInstance();
    menu_ = std::make_unique<QMenu>();
    menu_->addAction(u"上一首"_s, &player, [&player, source] { player.playPrevious(source); });
    QAction* const play = menu_->addAction({}, &player, [&player, source] { player.playOrPause(source); });
    menu_->addAction(u"下一首"_s, &player, [&player, source] { player.playNext(source); });
    QAction* const favorite =
        menu_->addAction({}, &player, [&player, source] { player.toggleFavorite(source); });
    menu_->addSeparator();
    menu_->addAction(u"打开Pelora"_s, this, &LQTraySupport::mainWindowWanted); // some trays take no click
    menu_->addAction(u"退出"_s, qApp, &QCoreApplication::quit);
    const auto showPlaying = [play](bool playing) { play->setText(playing ? u"暂停"_s : u"播放"_s); };
    const auto showFavorite = [favorite](bool on) { favorite->setText(on ? u"取消喜欢"_s : u"喜欢歌曲"_s); };
    connect(&player, &LQPlayerService::playingChanged, play, showPlaying);
    connect(&player, &LQPlayerService::currentSongFavoriteChanged, favorite, showFavorite);
    showPlaying(player.isPlaying());
    showFavorite(player.currentSong() && player.currentSong()->favorite);

    icon_ = std::make_unique<QSystemTrayIcon>();
    icon_->setContextMenu(menu_.get());
    const auto mirror = [this] {
        icon_->setIcon(QPixmap::fromImage(strip_->logo().icon()));
        icon_->setToolTip(strip_->logo().toolTip());
    };
    connect(strip_.get(), &MenuBarStrip::logoChanged, icon_.get(), mirror);
    connect(icon_.get(), &QSystemTrayIcon::activated, this, [this](auto reason) {
        if (reason == QSystemTrayIcon::Trigger)
            emit mainWindowWanted();
    });
    mirror();
    icon_->show();
}
