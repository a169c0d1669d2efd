#pragma once

#include <QList>
#include <QString>

namespace platform {

// What the desktop's own music player knows of. Read only.
struct MediaItem {
    QString title, artist, album; // artist: null when there is none
    quint64 seconds = 0;
    QString path;
    quint64 persistentId = 0;
};

// Its songs that are files of this machine, in its order; podcasts, radio stations and the like
// left out. Empty when there is no such library. Takes as long as reading a large file.
QList<MediaItem> systemMediaLibrarySongs();

} // namespace platform
