#include "LQNowPlayingInfoUpdater.h"

#include "Player/Service/LQPlayerService.h"
#include "Song/LQLocalSong.h"
#include "platform/MediaRemote.h"
#include "platform/NotificationCenter.h"

using namespace Qt::StringLiterals;
using platform::MediaRemote;

namespace {

// Most local songs are none of the service's.
QString identifierOf(const LQSong& song) {
    const auto* const local = dynamic_cast<const LQLocalSong*>(&song);
    return local ? u"file"_s + QString::number(local->audioId) : QString::number(song.songId);
}

// Others take all that follows "file://" for the file's name.
QUrl pictureOf(const LQSong& song) {
    const QUrl picture(song.albumLogo);
    return picture.isLocalFile() ? picture.adjusted(QUrl::RemoveQuery) : picture;
}

MediaRemote::Time microseconds(double seconds) {
    return MediaRemote::Time(qint64(seconds * 1e6));
}

// Also a song that only waits in the queue: without one, the desktop gives the
// media keys to other players, and none of them could start it.
void show(MediaRemote& remote) {
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    std::optional<MediaRemote::Song> shown;
    if (const auto song = player.currentSong())
        shown = {identifierOf(*song), song->songName,   song->artistName,
                 song->albumName,     pictureOf(*song), microseconds(player.duration())};
    remote.setSong(shown);
    remote.setPlayback(player.isPlaying() ? MediaRemote::State::Playing : MediaRemote::State::Paused,
                       microseconds(player.playbackTime()));
}

} // namespace

void LQNowPlayingInfoUpdater::setUp(MediaRemote& remote) {
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    // Progress too: while a slow stream is waited for, the song stands still.
    for (const QString& change : {LQPlayerStatusChangedNotification, LQPlayItemChangedNotification,
                                  LQPlayProgressChangedNotification})
        platform::NotificationCenter::defaultCenter().addObserver(&remote, change,
                                                                  [&remote](const auto&) { show(remote); });
    QObject::connect(&player, &LQPlayerService::volumeChanged, &remote, &MediaRemote::setVolume);
    remote.setVolume(player.volume());
    show(remote);
}
