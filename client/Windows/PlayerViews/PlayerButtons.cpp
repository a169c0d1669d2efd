/*
 * Connects buttons to the shared player. Each bind function sets the button's first state at once
 * and wires its click to the player or the active list; where the look depends on a state, it is
 * also refreshed from signals or notifications, so that it follows changes made elsewhere. The
 * signal connections have the button as their context and end with it.
 */
#include "PlayerButtons.h"

#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Service/LQPlayerService.h"
#include "Song/LQSong.h"
#include "SongLists/LQFavoriteButton.h"
#include "SongLists/LQSongCollectService.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

std::shared_ptr<LQSongPlaylist> activeList() {
    return LQPlaylistManager::sharedInstance().activeList();
}

void show(LQIconButton* button, const QString& icon, const QString& name) {
    button->setIcon(icon);
    button->setToolTip(name);
    button->setAccessibleName(name);
}

// Now, and at each of the notifications.
void follow(QObject* observer, const QStringList& notifications, const std::function<void()>& update) {
    // The observers outlive this call, so each holds its own copy of `update` and not the
    // reference.
    for (const QString& name : notifications)
        platform::NotificationCenter::defaultCenter().addObserver(observer, name,
                                                                  [update](const auto&) { update(); });
    update();
}

void playOrPause(const QString& source) {
    // The player is asked first: what still plays can be paused even when the active list holds
    // nothing.
    if (!player().isPlaying() && activeList()->numberOfItems() == 0)
        player().radioGuess();
    else
        player().playOrPause(source);
}

void playNextMode() {
    const auto list = activeList();
    const QStringList modes = list->supportedPlayModes();
    // Steps round the list's own modes: of three, the one at 2 leads to (2 + 1) % 3 = 0, and one
    // that isn't found leads to (-1 + 1) % 3 = 0, the first too. Without the test an empty list
    // would mean a division by zero.
    if (!modes.isEmpty()) // a mode that the list doesn't have is at -1
        list->setPlayMode(modes[(modes.indexOf(list->playModeString()) + 1) % modes.size()]);
}

// A mode that is neither of the two compared here gets the random look, so a further mode needs a
// branch of its own.
void showPlayMode(LQIconButton* button) {
    const QString mode = activeList()->playModeString();
    if (mode == "RepeatAll"_L1)
        show(button, u"player_mode_cycle_normal"_s, u"列表循环"_s);
    else if (mode == "RepeatOne"_L1)
        show(button, u"player_mode_single_normal"_s, u"单曲循环"_s);
    else
        show(button, u"player_mode_random_normal"_s, u"随机播放"_s);
}

} // namespace

namespace PlayerButtons {

void bindPlay(LQIconButton* button, const QString& source) {
    const auto update = [button](bool plays) {
        show(button, plays ? u"play-pause"_s : u"play-play"_s, plays ? u"暂停"_s : u"播放"_s);
    };
    QObject::connect(&player(), &LQPlayerService::playingChanged, button, update);
    QObject::connect(button, &LQButton::clicked, button, [source] { playOrPause(source); });
    update(player().isPlaying());
}

void bindPrevious(LQIconButton* button, const QString& source) {
    show(button, u"play-previous"_s, u"上一首"_s);
    QObject::connect(button, &LQButton::clicked, button, [source] { player().playPrevious(source); });
}

void bindNext(LQIconButton* button, const QString& source) {
    show(button, u"play-next"_s, u"下一首"_s);
    QObject::connect(button, &LQButton::clicked, button, [source] { player().playNext(source); });
}

void bindFavorite(LQFavoriteButton* button, const QString& source, bool quiet) {
    QObject::connect(&player(), &LQPlayerService::currentSongFavoriteChanged, button,
                     &LQFavoriteButton::setFavorite);
    QObject::connect(button, &LQButton::clicked, button, [=] { player().toggleFavorite(source, quiet); });
    // The signal tells only of later changes, so the present state is read here; without a current
    // song the button shows no favourite.
    const auto song = player().currentSong();
    button->setFavorite(song && song->favorite);
}

void bindPlayMode(LQIconButton* button) {
    QObject::connect(button, &LQButton::clicked, button, playNextMode);
    // The mode is read from the active list, so another list becoming active can change it as
    // well.
    follow(button, {LQPlayModeChangedEventNotification, LQPlaylistActiveChangedNotification},
           [button] { showPlayMode(button); });
}

void bindMute(LQIconButton* button) {
    const auto update = [button] {
        const bool mute = player().isMute();
        show(button, mute ? u"play-volume-off"_s : u"play-volume"_s, mute ? u"取消静音"_s : u"静音"_s);
    };
    // The click refreshes the button itself, so its look doesn't depend on volumeChanged coming
    // after setMute().
    QObject::connect(button, &LQButton::clicked, button, [update] {
        player().setMute(!player().isMute());
        update();
    });
    QObject::connect(&player(), &LQPlayerService::volumeChanged, button, update);
    update();
}

} // namespace PlayerButtons
