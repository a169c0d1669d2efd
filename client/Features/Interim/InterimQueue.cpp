/*
 * Keeps two sequences: songs_ as listed, and order_, the indexes into it in the order of playing.
 * Adding songs or setting the mode builds order_ anew from the current song; moving only walks
 * along it, so a random order stays put and going back retraces it.
 */
#include "InterimQueue.h"

#include "Song/LQLocalSong.h"

#include <QRandomGenerator>

#include <numeric>

namespace {

// Songs that the service doesn't know have their number in local music, below zero.
qint64 songId(const std::shared_ptr<LQSong>& song) {
    const auto local = std::dynamic_pointer_cast<LQLocalSong>(song);
    return local && local->songId <= 0 ? -local->audioId : song->songId;
}

} // namespace

qsizetype InterimQueue::indexOf(qint64 id) const {
    const auto found = std::ranges::find(songs_, id, songId);
    return found == songs_.end() ? -1 : found - songs_.begin();
}

void InterimQueue::add(const LQSongs& songs, Place place) {
    if (place == Instead || songs_.isEmpty()) {
        songs_ = songs;
        index_ = songs.isEmpty() ? -1 : 0;
        return arrange();
    }
    // By id, since the removals shift the index. With A B C D and C playing, A and E put next give
    // B C A E D.
    const qint64 current = songId(songs_[index_]);
    LQSongs added = songs;
    added.removeIf([&](const auto& song) { return songId(song) == current; });
    songs_.removeIf(
        [&](const auto& song) { return std::ranges::find(added, songId(song), songId) != added.end(); });
    index_ = indexOf(current);
    const qsizetype at = place == Next ? index_ + 1 : songs_.size();
    songs_ = songs_.first(at) + added + songs_.sliced(at);
    arrange(place == Next ? added.size() : 0);
}

void InterimQueue::moveTo(qsizetype index) {
    if (index >= 0 && index < songs_.size())
        index_ = index;
}

void InterimQueue::move(qsizetype steps) {
    const qsizetype count = order_.size();
    // Adding count keeps the remainder from going negative: from place 0 of 5, a step of -1 gives
    // 4.
    if (count > 0)
        index_ = order_[(order_.indexOf(index_) + steps % count + count) % count];
}

void InterimQueue::setMode(Mode mode) {
    mode_ = mode;
    arrange();
}

// Songs that were put next stay next, however the rest is mixed.
void InterimQueue::arrange(qsizetype upNext) {
    order_.resize(songs_.size());
    if (order_.isEmpty())
        return;
    std::iota(order_.begin(), order_.end(), 0);
    // With five songs and index 2 this gives 2 3 4 0 1: the current song leads, and the shuffle
    // can leave it there.
    std::rotate(order_.begin(), order_.begin() + index_, order_.end());
    if (mode_ == Random)
        std::shuffle(order_.begin() + 1 + upNext, order_.end(), *QRandomGenerator::global());
}
