#pragma once

#include <QString>

class LQRemoteSong;

// Where a song is kept until it is in the music folder. Names and formats come from
// the service: none of them can lead out of the folder.
namespace SongFilePath {

QString folder(); // of all songs under way
// By number: two songs may have one name.
QString fetching(qint64 songId);
// Under the name that it keeps; in an empty folder, for one song at a time.
QString importing(const LQRemoteSong& song);
QString fileName(const QString& singers, const QString& songName, const QString& format);

} // namespace SongFilePath
