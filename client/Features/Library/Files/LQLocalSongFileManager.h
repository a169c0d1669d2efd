#pragma once

#include "Song/LQLocalSong.h"

// The music folder: which files may stand in it, under which names, and with which
// pictures. Keeps no state; from any thread.
namespace LQLocalSongFileManager {

QString musicDirectory(); // made by the first song
const QStringList& allowedFileTypes();
bool isAllowed(const QString& path); // by the letter: "Song.MP3" isn't

// Regular files of an allowed type, in the folder's order.
QStringList audioFilesIn(const QString& folder, bool recursive = false);

struct AudioFile {
    std::shared_ptr<LQLocalSong> song; // with names for what the file doesn't tell
    QByteArray picture;                // the cover within the file
};
AudioFile readAudioFile(const QString& path);

// A file's place in the music folder. A name that another recording has gets a number:
// "01 (1).mp3".
struct Place {
    QString path;          // null: the file couldn't be read or copied
    bool wasThere = false; // the same recording stood there already
};
// Where the same recording stands; null if it doesn't. Looks only at files of the same name.
QString find(const QString& source);
Place copyIn(const QString& source);
// The same for a downloaded song. `isOwn` says whether the song may overwrite a file
// that is there; another one stays, and the song's number goes into its name.
Place copyIn(const QString& source, qint64 songId, const std::function<bool(const QString& path)>& isOwn);

// Gives the song its cover as an address: the file's own, else the icon that the source
// has, else the one that stands for all.
void storePicture(LQLocalSong& song, const QByteArray& picture, const QString& source);

// With the picture that storePicture() made. False: the file is still there.
bool deleteSongFile(const LQLocalSong& song);

} // namespace LQLocalSongFileManager
