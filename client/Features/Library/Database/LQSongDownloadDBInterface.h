#pragma once

#include "LQDBRecords.h"

// The downloads under way, one row a song. From any thread.
namespace LQSongDownloadDBInterface {

QList<LQSongDownloadDBModel> fetchDownloadInfos(); // in the order they were added
// All of them or none. A song's new row takes the place of its old one.
void saveModels(QList<LQSongDownloadDBModel> models);
void deleteForSongIds(const QList<qint64>& songIds);
void clearAllDownloadRecords();

} // namespace LQSongDownloadDBInterface
