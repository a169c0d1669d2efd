#include "StreamKeeper.h"

#include "Library/Files/LQSongCacheManager.h"
#include "PlayDecisions.h"
#include "platform/Paths.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

QDir folder() {
    return platform::paths::clientApplicationSupport() + "/Tmp/playerCache"_L1;
}

} // namespace

QString StreamKeeper::pathForSong(qint64 songId) const {
    folder().mkpath(u"."_s);
    return folder().filePath(QString::number(songId) + ".mp3"_L1);
}

void StreamKeeper::keep(const LQRemoteSong& song, qint64 quality) {
    const QString stream = pathForSong(song.songId);
    const LQCopyVariant* const variant = song.variantForQuality(quality);
    const bool isWhole = variant && isWholeStream(variant->filesize, QFileInfo(stream).size());
    // Scrambling takes as long as copying, and the next song may stream into
    // this folder by then: out of it, and at once.
    const QString finished = folder().absolutePath() + ".done"_L1;
    const QString moved = finished + u'/' + QFileInfo(stream).fileName();
    if (isWhole && QDir().mkpath(finished) && (QFile::remove(moved), QFile::rename(stream, moved)))
        queue_.async([=, id = song.songId] {
            LQSongCacheManager::sharedInstance().addCacheSongWithId(id, quality, moved);
            QFile::remove(moved); // the cache had a better one
        });
    // Nothing streams at this moment but this song: the rest are songs that weren't heard to their end.
    for (const QFileInfo& left : folder().entryInfoList(QDir::Files))
        QFile::remove(left.filePath());
}
