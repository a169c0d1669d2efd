/*
 * Answers what the download manager asks by passing it on to the song data centre, local music and
 * the download table, keeping nothing itself. Of a task only song and quality survive a restart:
 * save() writes them and unfinished() reads them back.
 */
#include "SongDownloadLibrary.h"

#include "Library/Database/LQSongDownloadDBInterface.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Transfer/LQDownloader.h"

using namespace Qt::StringLiterals;

void SongDownloadLibrary::songsByIds(const QList<qint64>& songIds,
                                     std::function<void(const Songs&)> completion) {
    LQRemoteSongDataCenter::sharedInstance().songByIdArray(songIds, completion);
}

bool SongDownloadLibrary::isLocal(qint64 songId) {
    return LQLocalMusic::checkLocalSongExistBySongId(songId);
}

bool SongDownloadLibrary::importSong(const std::shared_ptr<LQRemoteSong>& song, const QString& path) {
    return LQLocalMusic::importDownloadSong(song, path);
}

SongDownloadNeeds::Qualities SongDownloadLibrary::unfinished() {
    Qualities tasks;
    for (const LQSongDownloadDBModel& row : LQSongDownloadDBInterface::fetchDownloadInfos()) {
        // Rows without a positive song id are left out, as no song could be looked up for them.
        if (const qint64 songId = row.value(u"song_id"_s).toLongLong(); songId > 0)
            tasks << std::pair(songId, row.value(u"quality"_s).toLongLong());
    }
    return tasks;
}

void SongDownloadLibrary::save(const Qualities& tasks) {
    QList<LQSongDownloadDBModel> rows;
    // The status is written as Waiting whatever the task was doing, since unfinished() reads only
    // the first two columns and each task begins anew.
    for (const auto& [songId, quality] : tasks)
        rows << LQSongDownloadDBModel({{u"song_id"_s, songId},
                                       {u"quality"_s, quality},
                                       {u"file_url"_s, u""_s},
                                       {u"file_size"_s, 0},
                                       {u"task_status"_s, qint64(LQDownloadStatus::Waiting)}});
    LQSongDownloadDBInterface::saveModels(rows);
}

void SongDownloadLibrary::forget(qint64 songId) {
    LQSongDownloadDBInterface::deleteForSongIds({songId});
}

void SongDownloadLibrary::forgetAll() {
    LQSongDownloadDBInterface::clearAllDownloadRecords();
}
