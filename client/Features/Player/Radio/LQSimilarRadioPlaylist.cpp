#include "LQSimilarRadioPlaylist.h"

void LQSimilarRadioPlaylist::prepareSimilarSongsForSongWithId(qint64 songId,
                                                              std::function<void(bool)> completion) {
    LQSongPlaylist::addSongIdArray({songId}, Tail, [=, this](qint64 count) {
        if (count)
            appendSongsWithCompletion(completion);
        else
            completion(false);
    });
}
