#pragma once

#include "Document/Lyric.h"
#include "Library/Database/LQDBRecords.h"

// A lyric on its way between the store and who asks for it.
struct LQLyricInfoModel {
    qint64 lyricId = 0; // the service's
    qint64 songId = 0;
    qint64 lyricType = LyricTypeNone;
    qint64 usingStatus = 0; // 1: downloaded by this client
    QString lyricUrl = {};
    QString diskFilePath = {};
    LyricPtr parsedLyricData = {};
};

// The lyrics' table in the music database. From any thread.
namespace LQLyricDBInterface {

// Those with these identifiers; none without any.
QList<LQLyricInfoModel> lookupLyrics(std::optional<qint64> songId, std::optional<qint64> lyricId);
[[nodiscard]] bool saveLyric(const LQLyricInfoModel& model);

// The best to read along first: translated before timed, by the word before by the line.
void sortByLyricTypeWeight(QList<LQLyricInfoModel>& models);

} // namespace LQLyricDBInterface
