#include "PlayBarBinding.h"

#include "Neighbours/Neighbours.h"
#include "PlayerActions.h"
#include "PlayerViews/PlayBar.h"
#include "RemoteCommands.h"
#include "Shell/LQShell.h"
#include "Song/LQSong.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

const QString source = u"playbar"_s;
constexpr int clockStep = 250; // the knob moves by about a pixel, the seconds never skip

} // namespace

PlayBarBinding::PlayBarBinding(PlayBar& bar, RemoteCommands& remote, QObject* parent)
    : QObject(parent), bar_(bar), remote_(remote) {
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
            this->bar_.showVolume(Neighbours::all().player->volume());
            this->remote_.showPlayer();
        });
    update();
}

void PlayBarBinding::update() {
    const PlayerNeighbour& player = *Neighbours::all().player;
    if (const auto song = player.currentSong())
        bar_.showSong(PlayBar::Song{song->songName, song->singers, song->albumLogo});
    else
        bar_.showSong({});
    const bool playing = player.playState() == PlayerNeighbour::Playing;
    bar_.showPlaying(playing);
    bar_.showVolume(player.volume());
    showProgress();
    if (playing)
        clock_.start(clockStep, this);
    else
        clock_.stop();
    remote_.showPlayer();
}

void PlayBarBinding::showProgress() {
    const PlayerNeighbour& player = *Neighbours::all().player;
    bar_.showProgress(player.position(), player.duration());
}

void PlayBarBinding::timerEvent(QTimerEvent*) {
    showProgress();
}
