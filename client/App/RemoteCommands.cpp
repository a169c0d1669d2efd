#include "RemoteCommands.h"

#include "Neighbours/Neighbours.h"
#include "PlayerActions.h"
#include "Song/LQLocalSong.h"

using namespace Qt::StringLiterals;

using namespace std::chrono_literals;
using platform::MediaRemote;

namespace {

const QString source = u"remote-control"_s;
constexpr auto dragTime = 2s;

PlayerNeighbour& player() {
    return *Neighbours::all().player;
}

void trackPlayOrPause() {
    player().trackPlayControl(u"playOrPause"_s, source);
}

MediaRemote::Time microseconds(double seconds) {
    return MediaRemote::Time(qint64(seconds * 1e6));
}

} // namespace

RemoteCommands::RemoteCommands(QObject* parent) : QObject(parent) {
    lazyTrackPause_.setSingleShot(true);
    lazyTrackPause_.setInterval(dragTime);
    connect(&lazyTrackPause_, &QTimer::timeout, this, trackPlayOrPause);
    connect(&remote_, &MediaRemote::togglePlayPause, this, [] { PlayerActions::playOrPause(source); });
    connect(&remote_, &MediaRemote::previous, this, [] { PlayerActions::playPrevious(source); });
    connect(&remote_, &MediaRemote::next, this, [] { PlayerActions::playNext(source); });
    connect(&remote_, &MediaRemote::play, this, &RemoteCommands::play);
    connect(&remote_, &MediaRemote::pause, this, &RemoteCommands::pause);
    connect(&remote_, &MediaRemote::changePosition, this, &RemoteCommands::changePosition);
    connect(&remote_, &MediaRemote::changeVolume, this, [](double volume) { player().setVolume(volume); });
}

void RemoteCommands::play() {
    player().play();
    if (!std::exchange(positionChanged_, false))
        trackPlayOrPause();
}

void RemoteCommands::pause() {
    player().pause();
    lazyTrackPause_.start();
}

void RemoteCommands::changePosition(MediaRemote::Time position) {
    const double duration = player().duration();
    if (duration <= 0)
        return;
    lazyTrackPause_.stop();
    positionChanged_ = true;
    player().seek(std::chrono::duration<double>(position).count() / duration);
}

void RemoteCommands::showPlayer() {
    if (const auto song = player().currentSong()) {
        const auto local = std::dynamic_pointer_cast<LQLocalSong>(song);
        remote_.setSong(MediaRemote::Song{QString::number(local ? local->audioId : song->songId),
                                          song->songName, song->singers, song->albumName,
                                          QUrl(song->albumLogo), microseconds(player().duration())});
    } else {
        remote_.setSong({});
    }
    const auto state = player().playState();
    remote_.setPlayback(state == PlayerNeighbour::Playing  ? MediaRemote::State::Playing
                        : state == PlayerNeighbour::Paused ? MediaRemote::State::Paused
                                                           : MediaRemote::State::Stopped,
                        microseconds(player().position()));
    remote_.setVolume(player().volume());
}
