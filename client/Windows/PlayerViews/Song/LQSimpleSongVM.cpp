#include "LQSimpleSongVM.h"

#include "Search/SearchQuery.h"
#include "Shell/HostedPages.h"
#include "Song/LQLocalSong.h"
#include "Song/LQRemoteSong.h"

using namespace Qt::StringLiterals;

namespace {

QString pageOf(const QString& page, const QVariant& id) {
    return HostedPages::page(page, {{u"id"_s, id}}).toString(QUrl::FullyEncoded);
}

} // namespace

void LQSimpleSongVM::updateWithSong(const std::shared_ptr<LQSong>& song) {
    *this = {};
    if (!song)
        return;
    isLocal = song->songId <= 0;
    songId = QString::number(song->songId);
    songName = song->songName;
    coverImage = song->albumLogo;
    artistName = song->artistName;
    artistId = song->artistId;
    albumName = song->albumName;
    albumId = song->albumId;
    duration = double(song->length);
    if (const auto* const remote = dynamic_cast<const LQRemoteSong*>(song.get());
        remote && !remote->singerVOs.isEmpty()) {
        artistName = remote->singerVOs[0].artistName;
        artistId = remote->singerVOs[0].artistId;
    }
    if (const auto* const local = dynamic_cast<const LQLocalSong*>(song.get())) {
        isRemoved = local->isRemoved;
        audioId = local->audioId;
    }
}

bool LQSimpleSongVM::isSameSong(const LQSimpleSongVM& other) const {
    return isLocal == other.isLocal && (isLocal ? audioId == other.audioId : songId == other.songId);
}

QString LQSimpleSongVM::songHref() const {
    return isLocal ? SearchQuery::link(songName) : pageOf(u"song"_s, songId);
}

QString LQSimpleSongVM::artistHref() const {
    return artistId == 0 ? SearchQuery::link(artistName) + u"&tab=artist"_s
                         : pageOf(u"artist-detail"_s, artistId);
}

QString LQSimpleSongVM::albumHref() const {
    return albumId == 0 ? QString() : u"pelora://album?id=%1"_s.arg(albumId);
}
