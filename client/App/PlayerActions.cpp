#include "PlayerActions.h"

#include "Neighbours/Neighbours.h"
#include "Song/LQSong.h"
#include "SongLists/LQSongCollectService.h"

using namespace Qt::StringLiterals;

namespace PlayerActions {

namespace {

constexpr double volumeStep = 0.1;

PlayerNeighbour& player() {
    return *Neighbours::all().player;
}

} // namespace

void playOrPause(const QString& source) {
    player().trackPlayControl(u"playOrPause"_s, source);
    if (player().playState() == PlayerNeighbour::Playing)
        player().pause();
    else
        player().play();
}

void playPrevious(const QString& source) {
    player().trackPlayControl(u"previous"_s, source);
    player().playPrevious();
}

void playNext(const QString& source) {
    player().trackPlayControl(u"next"_s, source);
    player().playNext();
}

void volumeUp() {
    player().setVolume(std::min(player().volume() + volumeStep, 1.0));
}

void volumeDown() {
    player().setVolume(std::max(player().volume() - volumeStep, 0.0));
}

void toggleFavorite(const QString& source, bool quiet) {
    const auto current = player().currentSong();
    const qint64 song = current ? current->songId : 0;
    if (song <= 0)
        return;
    auto& lists = LQSongCollectService::globalService();
    lists.getFavoriteForSong(song, [=, &lists](bool favorite) {
        player().trackPlayControl(u"favorite"_s, source);
        lists.setFavorite(!favorite, {song}, quiet);
    });
}

} // namespace PlayerActions
