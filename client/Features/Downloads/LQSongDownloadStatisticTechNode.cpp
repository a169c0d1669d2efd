/*
 * Collects what is known of one download in a map and its stages in a growing text, and sends both
 * to the statistics log on commit(). The three other methods only change these two fields, so they
 * can be mixed in any order before a commit.
 */
#include "LQSongDownloadStatisticTechNode.h"

#include "Song/LQRemoteSong.h"
#include "Statistics/LQStatistics.h"

using namespace Qt::StringLiterals;

void LQSongDownloadStatisticTechNode::describe(const LQRemoteSong& song) {
    args_.insert({{u"isHitCache"_s, u"false"_s},
                  {u"songId"_s, song.songId},
                  {u"songLength"_s, qint64(song.length)},
                  {u"albumId"_s, qint64(song.albumId)},
                  {u"artistId"_s, qint64(song.artistId)}});
    for (const auto& [key, text] : {std::pair{u"originUrl"_s, song.downloadPath},
                                    {u"songName"_s, song.songName},
                                    {u"albumName"_s, song.albumName},
                                    {u"artistName"_s, song.artistName}}) {
        // An empty text leaves the earlier value in place, so describing a song again with less
        // detail loses none of these four.
        if (!text.isEmpty())
            args_[key] = text;
    }
}

void LQSongDownloadStatisticTechNode::setEnd(bool isFetchedFile, qint64 fileSize) {
    args_[u"isFetchedFile"_s] = isFetchedFile ? u"true"_s : u"false"_s;
    args_[u"fileSize"_s] = fileSize;
}

void LQSongDownloadStatisticTechNode::addEventTrackStage(const QString& stage, const QString& arg) {
    // Stage "a", then stage "b" with "404", gives "||a||b-404".
    eventStages_ += u"||"_s + stage;
    if (!arg.isEmpty())
        eventStages_ += u'-' + arg;
}

void LQSongDownloadStatisticTechNode::commit() const {
    LQTrackLog(u"song-download"_s, {{u"eventstages"_s, eventStages_}, {u"args"_s, args_}});
}
