#include "PlayBarBinding.h"

#include "Player/Service/LQPlayerService.h"
#include "PlayerViews/PlayBar.h"
#include "Shell/LQShell.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;

namespace {

const QString source = u"playbar"_s;
constexpr int clockStep = 250; // the knob moves by about a pixel, the seconds never skip

} // namespace

PlayBarBinding::PlayBarBinding(PlayBar& bar, QObject* parent) : QObject(parent), bar_(bar) {
    LQPlayerService& player = LQPlayerService::sharedInstance();
    connect(&bar, &PlayBar::playOrPause, this, [&player] { player.playOrPause(source); });
    connect(&bar, &PlayBar::playPrevious, this, [&player] { player.playPrevious(source); });
    connect(&bar, &PlayBar::playNext, this, [&player] { player.playNext(source); });
    connect(&bar, &PlayBar::seek, this, [this, &player](double ratio) {
        player.seek(ratio);
        update();
    });
    connect(&bar, &PlayBar::volumeChanged, &player, &LQPlayerService::setVolume);
    const auto run = [](const char* command) {
        return [command] { LQShell::sharedInstance().exec(QString::fromLatin1(command)); };
    };
    connect(&bar, &PlayBar::coverTapped, this, run("lqcommand://player/show"));
    connect(&bar, &PlayBar::playListTapped, this, run("lqcommand://player/playlist"));
    for (const QString& change : {LQPlayItemChangedNotification, LQPlayerStatusChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(this, change,
                                                                  [this](const auto&) { update(); });
    connect(&player, &LQPlayerService::volumeChanged, &bar, &PlayBar::showVolume);
    update();
}

void PlayBarBinding::update() {
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    if (const auto song = player.currentSong())
        bar_.showSong(PlayBar::Song{song->songName, song->singers, song->albumLogo});
    else
        bar_.showSong({});
    const bool playing = player.isPlaying();
    bar_.showPlaying(playing);
    bar_.showVolume(player.volume());
    showProgress();
    if (playing)
        clock_.start(clockStep, this);
    else
        clock_.stop();
}

void PlayBarBinding::showProgress() {
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    bar_.showProgress(player.playbackTime(), player.duration());
}

void PlayBarBinding::timerEvent(QTimerEvent*) {
    if (bar_.isVisible() && !bar_.window()->isMinimized())
        showProgress();
}
