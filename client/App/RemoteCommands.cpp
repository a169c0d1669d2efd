#include "RemoteCommands.h"

#include "Player/Service/LQPlayerService.h"

using namespace Qt::StringLiterals;

using namespace std::chrono_literals;
using platform::MediaRemote;

namespace {

const QString source = u"remote-control"_s;
constexpr auto dragTime = 2s;

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

void trackPlayOrPause() {
    player().trackPlayOrPause(source);
}

} // namespace

RemoteCommands::RemoteCommands(QObject* parent) : QObject(parent) {
    lazyTrackPause_.setSingleShot(true);
    lazyTrackPause_.setInterval(dragTime);
    connect(&lazyTrackPause_, &QTimer::timeout, this, trackPlayOrPause);
    connect(&remote_, &MediaRemote::togglePlayPause, this, [] { player().playOrPause(source); });
    connect(&remote_, &MediaRemote::previous, this, [] { player().playPrevious(source); });
    connect(&remote_, &MediaRemote::next, this, [] { player().playNext(source); });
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
