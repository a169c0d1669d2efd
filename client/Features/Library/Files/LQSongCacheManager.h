#pragma once

#include <QString>

#include <mutex>

// The files of songs that were heard to their end, so that they play again without the
// network: one a song, the last 14. From any thread.
class LQSongCacheManager {
public:
    static LQSongCacheManager& sharedInstance();

    QString cacheSongPathForSongId(qint64 songId) const; // null: none
    int levelOfSongId(qint64 songId) const;              // the quality that it was heard in; -1: none

    // Takes the finished stream over, unless the song is here in that quality or a better one.
    // Takes as long as reading and writing the file.
    void addCacheSongWithId(qint64 songId, int level, const QString& sourcePath);
    void removeCacheWithId(qint64 songId);

private:
    std::mutex mutex_; // of those who add
};
