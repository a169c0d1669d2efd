#include "PlayBarBinding.h"

#include "Neighbours/Neighbours.h"
#include "PlayerActions.h"
#include "PlayerViews/PlayBar.h"
#include "RemoteCommands.h"
#include "Shell/LQShell.h"
#include "Song/LQSong.h"
#include "platform/NotificationCenter.h"

namespace {

const QString source = QStringLiteral("playbar");
constexpr int clockStep = 250; // the knob moves by about a pixel, the seconds never skip

} // namespace

PlayBarBinding::PlayBarBinding(PlayBar& bar, RemoteCommands& remote, QObject* parent)
    : QObject(parent), bar(bar), remote(remote) {
    connect(&bar, &PlayBar::playOrPause, this, [] { PlayerActions::playOrPause(source); });
    connect(&bar, &PlayBar::playPrevious, this, [] { PlayerActions::playPrevious(source); });
    connect(&bar, &PlayBar::playNext, this, [] { PlayerActions::playNext(source); });
    connect(&bar, &PlayBar::seek, this, [this](double ratio) {
        Neighbours::all().player->seek(ratio);
        update();
    });
    connect(&bar, &PlayBar::volumeChanged, this,
            [](double volume) { Neighbours::all().player->setVolume(volume); });
    const auto run = [](const char* command) {
        return [command] { LQShell::sharedInstance().exec(QString::fromLatin1(command)); };
    };
    connect(&bar, &PlayBar::coverTapped, this, run("lqcommand://player/show"));
    connect(&bar, &PlayBar::playListTapped, this, run("lqcommand://player/playlist"));
    for (const QString& change : {LQPlayItemChangedNotification, LQPlayerStatusChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(this, change,
                                                                  [this](const auto&) { update(); });
    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQPlayerVolumeChangedNotification, [this](const auto&) {
            this->bar.showVolume(Neighbours::all().player->volume());
            this->remote.showPlayer();
        });
    update();
}

void PlayBarBinding::update() {
    const PlayerNeighbour& player = *Neighbours::all().player;
    if (const auto song = player.currentSong())
        bar.showSong(PlayBar::Song{song->songName, song->singers, song->albumLogo});
    else
        bar.showSong({});
    const bool playing = player.playState() == PlayerNeighbour::Playing;
    bar.showPlaying(playing);
    bar.showVolume(player.volume());
    showProgress();
    if (playing)
        clock.start(clockStep, this);
    else
        clock.stop();
    remote.showPlayer();
}

void PlayBarBinding::showProgress() {
    const PlayerNeighbour& player = *Neighbours::all().player;
    bar.showProgress(player.position(), player.duration());
}

void PlayBarBinding::timerEvent(QTimerEvent*) {
    if (bar.isVisible() && !bar.window()->isMinimized())
        showProgress();
}
