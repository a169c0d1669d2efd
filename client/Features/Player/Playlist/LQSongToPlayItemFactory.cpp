/*
 * Fills play items in place, singly or as a batch, and leaves each as Prepared or PrepareFailed
 * through finish(). Local items, and remote ones that local music has, are finished at once; for
 * the others the song centre is asked, and they are finished when its answer comes.
 */
#include "LQSongToPlayItemFactory.h"

#include "Library/LocalMusic/LQLocalMusic.h"

namespace {

// Leaves out Preparing, so that a request under way isn't made again; a failed item may be tried
// anew.
bool needsPreparePlayItem(const LQAudioPlayItem& item) {
    return item.prepareState() != LQAudioPlayItem::Prepared &&
           item.prepareState() != LQAudioPlayItem::Preparing;
}

// The song's details have come, or it is known that there are none.
void finish(LQAudioPlayItem& item, const std::shared_ptr<LQRemoteSong>& song) {
    if (song)
        item.updateWithRemoteSong(song);
    // A song whose item still has no valid address counts as failed too.
    item.setPrepareState(song && item.isValid() ? LQAudioPlayItem::Prepared : LQAudioPlayItem::PrepareFailed);
}

void finish(LQAudioPlayItem& item, const std::shared_ptr<LQLocalSong>& song) {
    if (song)
        item.updateWithLocalSong(*song);
    item.setPrepareState(song && item.isValid() ? LQAudioPlayItem::Prepared : LQAudioPlayItem::PrepareFailed);
}

} // namespace

bool LQSongToPlayItemFactory::canPreparePlayItem(const LQAudioPlayItem& item) const {
    return item.prepareState() != LQAudioPlayItem::Prepared;
}

void LQSongToPlayItemFactory::preparePlayItemIfNeeded(const PlayItemPtr& item) {
    if (!needsPreparePlayItem(*item))
        return;
    // Set before asking, so that another call meanwhile returns early.
    item->setPrepareState(LQAudioPlayItem::Preparing);
    if (item->prepareType == LQAudioPlayItem::Local)
        finish(*item, LQLocalMusic::localSongByAudioId(item->prepareId));
    else
        songs_.songById(item->prepareId, [=](const auto& song) { finish(*item, song); });
}

void LQSongToPlayItemFactory::preparePlayItemsIfNeeded(const PlayItems& items,
                                                       const std::function<void()>& complete) {
    QHash<qint64, PlayItemPtr> asked; // of several items for one song the last
    QList<qint64> songIds;
    for (const PlayItemPtr& item : items) {
        if (!needsPreparePlayItem(*item))
            continue;
        // Identifiers of 0 or below stay out of the joint request.
        if (item->prepareType == LQAudioPlayItem::Local || item->prepareId <= 0) {
            preparePlayItemIfNeeded(item);
        } else if (const auto local = LQLocalMusic::localSongBySongId(item->prepareId)) {
            finish(*item, local);
        } else {
            if (!asked.contains(item->prepareId))
                songIds << item->prepareId;
            asked[item->prepareId] = item;
        }
    }
    if (songIds.isEmpty())
        return complete();
    // The copies captured here keep the items alive until the answer. A song missing from it comes
    // out null, and its item fails.
    songs_.songByIdArray(songIds, [=](const QHash<qint64, LQRemoteSongDataCenter::Song>& songs) {
        for (const qint64 songId : songIds) {
            // Somebody who couldn't wait may have prepared it since.
            if (asked[songId]->prepareState() != LQAudioPlayItem::Prepared)
                finish(*asked[songId], songs[songId]);
        }
        complete();
    });
}
