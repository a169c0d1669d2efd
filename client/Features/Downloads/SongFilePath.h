#pragma once

#include <QString>

class LQRemoteSong;

// Where a song is kept while it is fetched. Names and formats come from the
// service: none of them can lead out of the song's own folder.
namespace SongFilePath {

QString folder();                            // of all songs under way
QString temporary(const LQRemoteSong& song); // makes the song's folder
QString fileName(const QString& singers, const QString& songName, const QString& format);

} // namespace SongFilePath
