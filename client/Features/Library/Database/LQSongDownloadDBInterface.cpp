/*
 * Keeps the rows of downloads in the shared music database, with one statement or one transaction
 * for each call. The writers return nothing, so they hand the result of their database call to the
 * log.
 */
#include "LQSongDownloadDBInterface.h"

#include "Base/Core/LQLogFactory.h"
#include "LQDBManager.h"

using namespace Qt::StringLiterals;

namespace {

void logFailure(const UlvoDBExecResult& result) {
    if (result.error)
        LQLog(u"LQDownload"_s, u"Downloads can't be stored: "_s + result.error->message, LQLogWarn);
}

} // namespace

QList<LQSongDownloadDBModel> LQSongDownloadDBInterface::fetchDownloadInfos() {
    QList<LQSongDownloadDBModel> models;
    auto rows = musicDatabase()
                    .execQuery(u"select * from %1 order by rowid"_s.arg(LQSongDownloadDBModel::tableName()))
                    .resultSet;
    while (rows.next())
        models << LQSongDownloadDBModel(rows.resultDictionary());
    return models;
}

// Taken by value because saveToDB needs records that it may change.
void LQSongDownloadDBInterface::saveModels(QList<LQSongDownloadDBModel> models) {
    if (models.isEmpty())
        return;
    logFailure(musicDatabase().inTransaction([&](UlvoDB&, bool& rollback) {
        // The first record that fails ends the loop, and the rollback takes back those saved
        // before it.
        rollback =
            !std::ranges::all_of(models, [](LQSongDownloadDBModel& model) { return model.saveToDB(); });
    }));
}

void LQSongDownloadDBInterface::deleteForSongIds(const QList<qint64>& songIds) {
    QStringList numbers;
    for (const qint64 songId : songIds)
        numbers << QString::number(songId);
    // Ids 3 and 5 give "in (3,5)"; being integers, they need no quoting. An empty list touches no
    // row.
    if (!numbers.isEmpty())
        logFailure(musicDatabase().execUpdate(u"delete from %1 where song_id in (%2)"_s.arg(
            LQSongDownloadDBModel::tableName(), numbers.join(u','))));
}

void LQSongDownloadDBInterface::clearAllDownloadRecords() {
    logFailure(musicDatabase().execUpdate(u"delete from "_s + LQSongDownloadDBModel::tableName()));
}
