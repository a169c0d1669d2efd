#include "RemoteCommands.h"

#include "Neighbours/Neighbours.h"
#include "PlayerActions.h"
#include "Song/LQLocalSong.h"

using namespace std::chrono_literals;
using platform::MediaRemote;

namespace {

const QString source = QStringLiteral("remote-control");
constexpr auto dragTime = 2s;

PlayerNeighbour& player() {
    return *Neighbours::all().player;
}

void trackPlayOrPause() {
    player().trackPlayControl(QStringLiteral("playOrPause"), source);
}

MediaRemote::Time microseconds(double seconds) {
    return MediaRemote::Time(qint64(seconds * 1e6));
}

} // namespace

RemoteCommands::RemoteCommands(QObject* parent) : QObject(parent) {
    m_lazyTrackPause.setSingleShot(true);
    m_lazyTrackPause.setInterval(dragTime);
    connect(&m_lazyTrackPause, &QTimer::timeout, this, trackPlayOrPause);
    connect(&m_remote, &MediaRemote::togglePlayPause, this, [] { PlayerActions::playOrPause(source); });
    connect(&m_remote, &MediaRemote::previous, this, [] { PlayerActions::playPrevious(source); });
    connect(&m_remote, &MediaRemote::next, this, [] { PlayerActions::playNext(source); });
    connect(&m_remote, &MediaRemote::play, this, &RemoteCommands::play);
    connect(&m_remote, &MediaRemote::pause, this, &RemoteCommands::pause);
    connect(&m_remote, &MediaRemote::changePosition, this, &RemoteCommands::changePosition);
    connect(&m_remote, &MediaRemote::changeVolume, this, [](double volume) { player().setVolume(volume); });
}

void RemoteCommands::play() {
    player().play();
    if (!std::exchange(m_positionChanged, false))
        trackPlayOrPause();
}

void RemoteCommands::pause() {
    player().pause();
    m_lazyTrackPause.start();
}

void RemoteCommands::changePosition(MediaRemote::Time position) {
    const double duration = player().duration();
    if (duration <= 0)
        return;
    m_lazyTrackPause.stop();
    m_positionChanged = true;
    player().seek(std::chrono::duration<double>(position).count() / duration);
}

void RemoteCommands::showPlayer() {
    if (const auto song = player().currentSong()) {
        const auto local = std::dynamic_pointer_cast<LQLocalSong>(song);
        m_remote.setSong(MediaRemote::Song{QString::number(local ? local->audioId : song->songId),
                                           song->songName, song->singers, song->albumName,
                                           QUrl(song->albumLogo), microseconds(player().duration())});
    } else {
        m_remote.setSong({});
    }
    const auto state = player().playState();
    m_remote.setPlayback(state == PlayerNeighbour::Playing  ? MediaRemote::State::Playing
                         : state == PlayerNeighbour::Paused ? MediaRemote::State::Paused
                                                            : MediaRemote::State::Stopped,
                         microseconds(player().position()));
    m_remote.setVolume(player().volume());
}
