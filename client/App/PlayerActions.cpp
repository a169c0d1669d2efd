#include "PlayerActions.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQSong.h"
#include "SongLists/LQSongCollectService.h"

using namespace Qt::StringLiterals;

namespace PlayerActions {

namespace {

constexpr double volumeStep = 0.1;

LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

} // namespace

void playOrPause(const QString& source) {
    player().playOrPause(source);
}

void playPrevious(const QString& source) {
    player().playPrevious(source);
}

void playNext(const QString& source) {
    player().playNext(source);
}

void volumeUp() {
    player().setVolume(player().volume() + volumeStep);
}

void volumeDown() {
    player().setVolume(player().volume() - volumeStep);
}

void toggleFavorite(const QString& source, bool quiet) {
    const auto current = player().currentSong();
    const qint64 song = current ? current->songId : 0;
    if (song <= 0)
        return;
    auto& lists = LQSongCollectService::globalService();
    lists.getFavoriteForSong(song, [=, &lists](bool) {
        lists.toggleFavorite(song, quiet, [source](bool) { player().trackFavorite(source); });
    });
}

} // namespace PlayerActions
