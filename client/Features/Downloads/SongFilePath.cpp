/*
 * Builds the paths for songs under way, creating the folders as they are asked for: first by song
 * id, then under a readable name for the import.
 */
#include "SongFilePath.h"

#include "Base/Utils/LQStringUtils.h"
#include "Song/LQRemoteSong.h"
#include "platform/Paths.h"

#include <QDir>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// File systems take 255 bytes; the rest is for extensions.
constexpr int longestName = 200;

} // namespace

namespace SongFilePath {

// "../A", "B/C" and "flac" give "+A-B+C.flac": slashes become plus signs first, then leading dots
// go. A format that isn't one to eight plain letters or digits becomes "mp3".
QString fileName(const QString& singers, const QString& songName, const QString& format) {
    static const QRegularExpression plain(u"\\A[A-Za-z0-9]{1,8}\\z"_s);
    QString name = singers + u'-' + songName;
    name.replace(u'/', u'+').remove(QChar::Null);
    while (name.startsWith(u'.'))
        name.remove(0, 1);
    return LQStringUtils::cutToBytes(name, longestName) + u'.' +
           (plain.match(format).hasMatch() ? format : u"mp3"_s);
}

QString folder() {
    return platform::paths::clientApplicationSupport() + u"/Tmp/songs"_s;
}

QString fetching(qint64 songId) {
    QDir().mkpath(folder());
    return folder() + u'/' + QString::number(songId);
}

QString importing(const LQRemoteSong& song) {
    const QString own = folder() + u"/import"_s;
    // Deletes what the previous call's path led to, so that import must have ended.
    QDir(own).removeRecursively();
    QDir().mkpath(own);
    return own + u'/' + fileName(song.singers, song.songName, song.fileFormat);
}

} // namespace SongFilePath
