#pragma once

#include "Song/LQLocalSong.h"

#include <future>

// The songs of the system's music library are there. Once, on the main thread.
inline const QString LQItunesAudioChangedNotification = QStringLiteral("LQItunesAudioChangedNotification");

// The songs of the system's own music library, where they lie. Read once, in the
// background; who asks before it is done waits. From any thread.
class LQITunesMusicManager {
public:
    using Songs = QList<std::shared_ptr<LQLocalSong>>;

    static LQITunesMusicManager& sharedInstance();

    const Songs& itunesSongs() const { return songs_.get(); }
    std::shared_ptr<LQLocalSong> iTunesSongByAudioId(qint64 audioId) const; // null: none

    // What names a song of that library here: from 1 to 2^31 - 1.
    static qint64 audioIdOf(quint64 persistentId);

private:
    LQITunesMusicManager();
    std::shared_future<Songs> songs_;
};
