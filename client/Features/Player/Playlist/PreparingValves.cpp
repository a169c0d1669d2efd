/*
 * Implements two steps of the pipeline, one that gets items their details and one that filters
 * them.
 */
#include "PreparingValves.h"

void LQPlayerSongDetailFetcherValve::processSongs(const PlayItems& items, const Complete& complete) {
    factory_.preparePlayItemsIfNeeded(items, [=] { complete(items); });
}

void LQPlayerSongPlayableFilterValve::processSongs(const PlayItems& items, const Complete& complete) {
    PlayItems playable = items;
    // Works on a copy; the caller's list keeps the failed items.
    playable.removeIf([](const PlayItemPtr& item) {
        return item->prepareState() == LQAudioPlayItem::PrepareFailed || !item->isValid();
    });
    complete(playable);
}
