/*
 * Turns rows of the lyrics' table into models and back, and ranks the models by how much their
 * type offers. A lookup builds its conditions from the identifiers it is given and binds their
 * values apart from the statement. Its rows come in the database's order, so a caller that wants
 * the best one first has to sort them afterwards.
 */
#include "LQLyricDBInterface.h"

#include "Library/Database/LQDBManager.h"

using namespace Qt::StringLiterals;

namespace {

// Just the order of these numbers matters. Whatever isn't one of the enumerators ends up at 0,
// below LyricTypeNone.
int weight(LyricType type) {
    switch (type) {
    case LyricTypeXTrc:
        return 600;
    case LyricTypeXTransLrc:
        return 500;
    case LyricTypeTrc:
        return 400;
    case LyricTypeLrc:
        return 300;
    case LyricTypeTxt:
        return 200;
    case LyricTypeNone:
        return 100;
    }
    return 0;
}

} // namespace

QList<LQLyricInfoModel> LQLyricDBInterface::lookupLyrics(std::optional<qint64> songId,
                                                         std::optional<qint64> lyricId) {
    QStringList conditions;
    QVariantList arguments;
    // Condition and value are added together, since each ? takes the value at its own position. An
    // identifier of 0 is still a condition; an absent one isn't.
    const auto add = [&](const QString& condition, const std::optional<qint64>& id) {
        if (!id)
            return;
        conditions << condition;
        arguments << *id;
    };
    add(u"song_id = ?"_s, songId);
    add(u"lyric_id = ?"_s, lyricId);
    // Without this the statement would end in an empty where clause.
    if (conditions.isEmpty())
        return {};

    QList<LQLyricInfoModel> models;
    auto rows = musicDatabase()
                    .execQuery(u"select * from %1 where %2"_s.arg(LQLyricDBModel::tableName(),
                                                                  conditions.join(u" and "_s)),
                               arguments)
                    .resultSet;
    while (rows.next()) {
        const LQLyricDBModel record(rows.resultDictionary());
        models << LQLyricInfoModel{.lyricId = record.value(u"lyric_id"_s).toLongLong(),
                                   .songId = record.value(u"song_id"_s).toLongLong(),
                                   .lyricType = record.value(u"lyric_type"_s).toLongLong(),
                                   .usingStatus = record.value(u"using_status"_s).toLongLong(),
                                   .lyricUrl = record.value(u"lyric_url"_s).toString(),
                                   .diskFilePath = record.value(u"disk_filepath"_s).toString()};
    }
    return models;
}

// parsedLyricData isn't stored; a model from lookupLyrics() comes without it and has to be parsed
// from its file.
bool LQLyricDBInterface::saveLyric(const LQLyricInfoModel& model) {
    return LQLyricDBModel({{u"lyric_id"_s, model.lyricId},
                           {u"song_id"_s, model.songId},
                           {u"lyric_type"_s, model.lyricType},
                           {u"using_status"_s, model.usingStatus},
                           {u"lyric_url"_s, model.lyricUrl},
                           {u"disk_filepath"_s, model.diskFilePath}})
        .saveToDB();
}

void LQLyricDBInterface::sortByLyricTypeWeight(QList<LQLyricInfoModel>& models) {
    // Descending, and stable: lyrics of equal weight stay in the order they came. Types Lrc, XTrc,
    // Lrc become XTrc and then both Lrc as they were. A number that lyricTypeFrom() doesn't know
    // weighs 0 and goes last.
    std::ranges::stable_sort(models, std::greater(), [](const LQLyricInfoModel& model) {
        const auto type = lyricTypeFrom(model.lyricType);
        return type ? weight(*type) : 0;
    });
}
