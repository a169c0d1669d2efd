#pragma once

#include "Base/Utils/CopyFile.h"
#include "Song/LQLocalSong.h"

#include <QHash>

// The music folder: which files may stand in it, under which names, and with which
// pictures. Keeps no state; from any thread.
namespace LQLocalSongFileManager {

QString musicDirectory(); // made by the first song
const QStringList& allowedFileTypes();
bool isAllowed(const QString& path);

// A local song's file is gone for good, not only away with its whole folder: its disk may come back.
bool isGone(const QString& path);

// Where in `folder` lies what a path names in the folder that this one is a copy of: both have one
// of `marks`, each "/...". The files there are somebody else's. Any other path stays as it is.
QString placeInCopy(const QString& path, const QString& folder, const QStringList& marks);

// Regular files of an allowed type, in the folder's order.
QStringList audioFilesIn(const QString& folder, bool recursive = false);

// Fills in the song, with names for what the file doesn't tell. Answers the cover within the file.
QByteArray readAudioFile(const QString& path, LQLocalSong& song);

// In seconds, for bare AAC and AMR, which have nothing that tells it: the engine counts their frames.
quint64 countedLength(const QString& path);

// A file's place in the music folder. A name that another recording has gets a number:
// "01 (1).mp3".
struct Place {
    QString path;          // null: there is no such file
    bool wasThere = false; // the same recording stands there already
};
// The places that others are about to fill, with their sources, by their names whatever the case:
// on some disks "A" and "a" are one.
using TakenPlaces = QHash<QString, std::pair<QString, QString>>;
Place placeFor(const QString& source, TakenPlaces& taken); // which the file's own joins
// As a whole or not at all, into the folder that is there. Several may copy at a time, each with
// a `slot` of its own.
[[nodiscard]] bool copyIn(const QString& source, const QString& place, int slot = 0,
                          CopyEnd end = CopyEnd::Written);
bool isSameContent(const QString& one, const QString& other);
// Where a downloaded song goes. `isOwn` says whether it may overwrite a file that is
// there; another one stays, and the song's number goes into its name.
QString placeFor(const QString& source, qint64 songId, const std::function<bool(const QString& path)>& isOwn);

// Gives the song its cover as an address: the file's own, else the icon that the source
// has, else the one that stands for all.
void storePicture(LQLocalSong& song, const QByteArray& picture, const QString& source);

// With the picture that storePicture() made. False: the file is still there.
bool deleteSongFile(const LQLocalSong& song);

} // namespace LQLocalSongFileManager
