#pragma once

#include "Song/LQRemoteSong.h"

#include <QHash>

#include <functional>

// What downloads ask of the music library.
class SongDownloadNeeds {
public:
    using Songs = QHash<qint64, std::shared_ptr<LQRemoteSong>>;
    using Qualities = QList<std::pair<qint64, qint64>>; // song, quality asked for

    virtual ~SongDownloadNeeds() = default;

    // Main thread. Songs that the service doesn't tell of are missing from the answer.
    virtual void songsByIds(const QList<qint64>& songIds,
                            std::function<void(const Songs& songs)> completion) = 0;
    virtual bool isLocal(qint64 songId) = 0;

    // From a worker, one at a time.
    virtual bool importSong(const std::shared_ptr<LQRemoteSong>& song, const QString& path) = 0;
    virtual Qualities unfinished() = 0;
    virtual void save(const Qualities& tasks) = 0;
    virtual void forget(qint64 songId) = 0;
    virtual void forgetAll() = 0;
};
