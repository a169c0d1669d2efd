#pragma once

#include "Song/LQRemoteSong.h"
#include "Storage/Module/UVFSMemoryCache.h"

#include <functional>
#include <memory>

// The details of the service's songs: up to 2,000 are remembered, the rest is
// asked for in requests of 100. What can't be had is absent from the answer;
// no error is told. Main thread only.
//
// An answer that needs no request comes before the call returns.
class LQRemoteSongDataCenter {
public:
    using Song = std::shared_ptr<LQRemoteSong>;
    using SongCallback = std::function<void(const Song& song)>; // null: not to be had
    using SongsCallback = std::function<void(const QHash<qint64, Song>& songs)>;

    static LQRemoteSongDataCenter& sharedInstance();

    // With `ignoreCache` the service is asked in any case, and its answer remembered.
    void songById(qint64 songId, bool ignoreCache, SongCallback callback);
    void songById(qint64 songId, SongCallback callback) { songById(songId, false, std::move(callback)); }
    // An empty list gets no answer.
    void songByIdArray(const QList<qint64>& songIds, bool ignoreCache, SongsCallback callback);
    void songByIdArray(const QList<qint64>& songIds, SongsCallback callback) {
        songByIdArray(songIds, false, std::move(callback));
    }

    void storeSongs(const QList<Song>& songs);
    void clearCacheById(qint64 songId);
    // Also for answers under way: they are delivered, but no longer remembered.
    void clearCache();

private:
    UVFSMemoryCache songCache_;
};
