#pragma once

#include "Song/LQRemoteSong.h"
#include "platform/SerialQueue.h"

// Where streams are written while they play, and what becomes of them after.
class StreamKeeper {
public:
    // The file for this song's stream; its folder exists.
    QString pathForSong(qint64 songId) const;
    // A whole one goes to the played-song cache, in the background. The player
    // may still be reading the file.
    void keep(const LQRemoteSong& song, qint64 quality);

private:
    platform::SerialQueue queue_{QStringLiteral("played songs")};
};
