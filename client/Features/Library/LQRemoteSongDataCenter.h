#pragma once

#include "Gateway/LQHTTPManager.h"
#include "Song/LQRemoteSong.h"
#include "Storage/Module/UVFSMemoryCache.h"

#include <functional>
#include <memory>

// The details of the service's songs: up to 2,000 are remembered, the rest is
// asked for, a hundred in a request. What can't be had is absent from the
// answer; no error is told. Main thread only.
//
// An answer that needs no request comes before the call returns.
class LQRemoteSongDataCenter {
public:
    using Song = std::shared_ptr<LQRemoteSong>;
    using SongCallback = std::function<void(const Song& song)>; // null: not to be had
    using SongsCallback = std::function<void(const QHash<qint64, Song>& songs)>;
    // Asks the gateway for songs. One of the callbacks runs once.
    using Gateway = std::function<void(const QVariantMap& parameters, LQHTTPManager::Success success,
                                       LQHTTPManager::Failure failure)>;

    static LQRemoteSongDataCenter& sharedInstance();
    explicit LQRemoteSongDataCenter(Gateway gateway);

    // With `ignoreCache` the service is asked in any case, and its answer remembered.
    void songById(qint64 songId, bool ignoreCache, const SongCallback& callback);
    void songById(qint64 songId, const SongCallback& callback) { songById(songId, false, callback); }
    // An empty list gets no answer.
    void songByIdArray(const QList<qint64>& songIds, bool ignoreCache, const SongsCallback& callback);
    void songByIdArray(const QList<qint64>& songIds, const SongsCallback& callback) {
        songByIdArray(songIds, false, callback);
    }

    Song cachedSong(qint64 songId); // null: the service wasn't asked, or hasn't told
    // Of songs that somebody else was told of. Records without addresses or rights, which
    // are enough to show a song, aren't its details: the service is still asked for those.
    void storeSongs(QList<Song> songs);
    void clearCacheById(qint64 songId);
    // Answers that are still under way reach who asked, but are not remembered:
    // their addresses and rights may be another user's.
    void clearCache();

private:
    struct Batch;

    void fetch(const QList<qint64>& songIds, const QVariant& tracked,
               const std::function<void(const QList<Song>&)>& answer);
    void remember(const QList<Song>& songs);

    Gateway gateway_;
    UVFSMemoryCache songCache_;
    int generation_ = 0; // of the cache: another one after each clearCache()
};
