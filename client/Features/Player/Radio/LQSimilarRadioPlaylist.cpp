/*
 * Puts the given song in first, then asks for similar ones, and reports success only if the list
 * then holds more than one item.
 */
#include "LQSimilarRadioPlaylist.h"

void LQSimilarRadioPlaylist::prepareSimilarSongsForSongWithId(qint64 songId,
                                                              std::function<void(bool)> completion) {
    // The base class's method is named because the radio's own override turns edits away.
    LQSongPlaylist::addSongIdArray({songId}, Tail, [=, this](qint64 count) {
        if (count)
            appendSongsWithCompletion(
                [=, this](bool succeeded) { completion(succeeded && numberOfItems() > 1); });
        else
            completion(false);
    });
}
