/*
 * Implements the interface that LQSongDownloadManager owns and calls, with no fields of its own,
 * so that nothing is kept from one call to the next.
 */
#pragma once

#include "SongDownloadNeeds.h"

// The client's own library.
class SongDownloadLibrary : public SongDownloadNeeds {
public:
    void songsByIds(const QList<qint64>& songIds, std::function<void(const Songs&)> completion) override;
    bool isLocal(qint64 songId) override;
    bool importSong(const std::shared_ptr<LQRemoteSong>& song, const QString& path) override;
    Qualities unfinished() override;
    void save(const Qualities& tasks) override;
    void forget(qint64 songId) override;
    void forgetAll() override;
};
