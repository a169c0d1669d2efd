/*
 * Keeps the queue in list order, an index into it and, for random mode, a second list of the same
 * objects in playing order. Moves look for a neighbour in the playing order and turn it back into
 * an index of the list. Most edits build a new list and hand it to setItems() with the item that
 * is to be current, which finds that item again, repairs the random order and then sends the
 * signals. Callers must ask for the current item before they change the list.
 */
#include "LQAudioPlaylist.h"

#include <set>

namespace {

using Identities = std::set<LQAudioPlayItem::Identity>;

Identities identitiesOf(const PlayItems& items) {
    Identities identities;
    for (const PlayItemPtr& item : items)
        identities.insert(item->identity());
    return identities;
}

// Goes by identity, not by object, so another object for the same song is dropped too.
PlayItems without(PlayItems items, const Identities& identities) {
    items.removeIf([&](const PlayItemPtr& item) { return identities.contains(item->identity()); });
    return items;
}

// If `place` isn't in the list, indexOf() gives -1 and the added items go to the front.
PlayItems insertAfter(const PlayItems& items, const PlayItemPtr& place, const PlayItems& added) {
    const qsizetype position = items.indexOf(place) + 1;
    return items.first(position) + added + items.sliced(position);
}

// The items keep their order from `first` on, with the added ones at random places between them.
PlayItems mixIn(const PlayItems& items, qsizetype first, PlayItems added,
                const std::function<quint32()>& random) {
    // Each draw weighs what is left on both sides: with 3 old items and 1 added, 0 to 2 takes the
    // next old one and 3 the added one. A side that has run out can't be drawn, so takeLast()
    // always finds an item.
    PlayItems mixed = items.first(first);
    for (qsizetype left = items.size() - first; left + added.size() > 0;)
        mixed << (random() % (left + added.size()) < left ? items[items.size() - left--] : added.takeLast());
    return mixed;
}

} // namespace

// With 4 items and i = 1, the offset is 0 to 2 and the partner at 1 to 3; an item may stay in its
// place.
PlayItems shuffleItems(PlayItems items, const std::function<quint32()>& random) {
    for (qsizetype i = 0; i < items.size(); ++i)
        items.swapItemsAt(i, i + random() % (items.size() - i));
    return items;
}

PlayItemPtr LQAudioPlaylist::currenItem() {
    return playItems_.isEmpty() ? nullptr : playItems_.value(currentPosition());
}

// Not a mere query: with no index yet it chooses one and emits indexChanged(). In random mode that
// is the first of the shuffled order.
qint64 LQAudioPlaylist::currentPosition() {
    if (index_ != notFound)
        return index_;
    if (playMode_ != Random)
        setIndex(0);
    else if (!shuffledItem_.isEmpty())
        setIndex(playItems_.indexOf(shuffledItem_.front()));
    return index_;
}

qint64 LQAudioPlaylist::indexOfPlayItem(const PlayItemPtr& item) const {
    const auto found = std::ranges::find_if(
        playItems_, [&](const PlayItemPtr& other) { return item && other->isEqual(*item); });
    return found == playItems_.end() ? notFound : found - playItems_.begin();
}

void LQAudioPlaylist::setIndex(qint64 index) {
    index_ = index;
    emit indexChanged();
}

// The round begins with the current item, so that what keepOrder() adds later still belongs to it.
void LQAudioPlaylist::shuffle() {
    shuffledItem_ = shuffleItems(playItems_, random_);
    // Turning the order keeps its sequence: c a d b with d current becomes d b c a. Without a
    // current item the place is -1 and nothing turns.
    if (const qsizetype place = shuffledItem_.indexOf(playItems_.value(index_)); place > 0)
        std::ranges::rotate(shuffledItem_, shuffledItem_.begin() + place);
}

// What has been heard doesn't come again before the rest, and what follows next still does.
void LQAudioPlaylist::keepOrder(const PlayItemPtr& current) {
    // Compares objects, so an item replaced by an equal one counts as new unless setItems() has
    // put it in the old one's place first.
    const std::set<PlayItemPtr> items(playItems_.begin(), playItems_.end());
    shuffledItem_.removeIf([&](const PlayItemPtr& item) { return !items.contains(item); });
    const std::set<PlayItemPtr> known(shuffledItem_.begin(), shuffledItem_.end());
    PlayItems added = playItems_;
    added.removeIf([&](const PlayItemPtr& item) { return known.contains(item); });
    // With the current item at 3, places 0 to 4 stay and mixing starts at 5. If it isn't there, -1
    // + 2 = 1 still keeps the first item; the minimum covers a current item at the end.
    const qsizetype afterNext = std::min(shuffledItem_.indexOf(current) + 2, shuffledItem_.size());
    shuffledItem_ = mixIn(shuffledItem_, afterNext, shuffleItems(added, random_), random_);
}

// The random order is repaired before setIndex(), as whoever hears indexChanged() may ask for the
// next item at once.
void LQAudioPlaylist::setItems(const PlayItems& items, const PlayItemPtr& current) {
    playItems_ = items;
    const qint64 index = indexOfPlayItem(current);
    if (playMode_ == Random) {
        const PlayItemPtr equal = playItems_.value(index); // may have taken the current one's place
        std::ranges::replace(shuffledItem_, current, equal);
        keepOrder(equal);
    }
    setIndex(index);
    tellModified();
}

void LQAudioPlaylist::tellModified() {
    if (modifying_ == 0)
        emit modified();
}

// A counter rather than a flag, so that transactions can be nested: only the end of the outermost
// one brings it to 0 and sends the signal.
void LQAudioPlaylist::modifyInTransaction(const std::function<void()>& changes) {
    ++modifying_;
    changes();
    --modifying_;
    tellModified();
}

void LQAudioPlaylist::appendPlayItems(const PlayItems& items, qint64 position) {
    if (items.isEmpty() || position < 0 || position > playItems_.size())
        return;
    // `position` counts in the list as it was: b put at 3 into a b c d gives a c b d.
    const Identities added = identitiesOf(items);
    setItems(without(playItems_.first(position), added) + items + without(playItems_.sliced(position), added),
             currenItem());
}

void LQAudioPlaylist::appendPlayItemsNextToPlay(const PlayItems& items) {
    const PlayItemPtr current = currenItem();
    if (!current)
        return appendPlayItems(items);
    // The current item is taken out of the added ones, because it has to remain as the place to
    // insert after.
    const PlayItems added = without(items, {current->identity()});
    const Identities moved = identitiesOf(added);
    // Doesn't use setItems(), whose keepOrder() would scatter the added items over the rest of the
    // random order.
    playItems_ = insertAfter(without(playItems_, moved), current, added);
    if (playMode_ == Random)
        shuffledItem_ = insertAfter(without(shuffledItem_, moved), current, added);
    // The index may have changed though the item hasn't: if a moves behind c in a b c, c goes from
    // 2 to 1.
    setIndex(playItems_.indexOf(current));
    tellModified();
}

void LQAudioPlaylist::removePlayItems(const PlayItems& items) {
    const Identities removed = identitiesOf(items);
    const PlayItems left = without(playItems_, removed);
    if (left.size() == playItems_.size())
        return;
    // The search below needs an item that stays; with none left it would go round for ever.
    if (left.isEmpty())
        return resetPlaylist();
    PlayItemPtr current = currenItem();
    const PlayItems order = playOrder();
    // Walks in playing order and wraps at the end: in a b c with c current, removing c and a tries
    // a at 3 % 3 = 0, then settles on b.
    for (qsizetype next = order.indexOf(current); removed.contains(current->identity());)
        current = order[++next % order.size()];
    setItems(left, current);
}

void LQAudioPlaylist::removePlayItemsInRange(qint64 location, qint64 length) {
    // Subtracts instead of adding location and length, whose sum could overflow.
    if (location >= 0 && length > 0 && location <= playItems_.size() - length)
        removePlayItems(playItems_.sliced(location, length));
}

void LQAudioPlaylist::resetPlaylist() {
    setItems({}, nullptr);
}

void LQAudioPlaylist::movePlayItemFromPositon(qint64 from, qint64 to) {
    if (from < 0 || from >= playItems_.size() || to < 0 || to > playItems_.size())
        return;
    const PlayItemPtr current = currenItem();
    PlayItems items = playItems_;
    // Taking the item out shifts the later gaps down by one: moving a in a b c d to gap 2 means
    // index 1 and gives b a c d.
    items.move(from, from < to ? to - 1 : to);
    setItems(items, current);
}

void LQAudioPlaylist::moveToPosition(qint64 position) {
    if (position < 0 || position >= playItems_.size())
        return;
    if (playMode_ == Random) { // its turn is now: what was heard stays behind it, the rest still follows
        const qsizetype current = shuffledItem_.indexOf(currenItem());
        const qsizetype chosen = shuffledItem_.indexOf(playItems_[position]);
        // An item from before the current one leaves a hole that shifts the current one down, so
        // `current` is then the place right after it: with c current in a b c d, choosing a gives
        // b c a d.
        shuffledItem_.move(chosen, chosen > current ? current + 1 : current);
    }
    setIndex(position);
}

PlayItemPtr LQAudioPlaylist::neighbour(int direction) {
    const PlayItemPtr current = currenItem();
    const PlayItems& order = playOrder();
    const qsizetype start = order.indexOf(current);
    // Ends before a full round, so the current item is never its own neighbour. Adding the size
    // keeps the index from going negative: one step back from 0 of 4 is 3.
    for (qsizetype step = 1; step < order.size(); ++step) {
        const PlayItemPtr& item = order[(start + direction * step + order.size()) % order.size()];
        if (!shouldSkipItem_ || !shouldSkipItem_(*item))
            return item;
    }
    return nullptr;
}

void LQAudioPlaylist::move(int direction) {
    if (const PlayItemPtr item = neighbour(direction))
        setIndex(playItems_.indexOf(item));
    else if (!playItems_.isEmpty())
        emit hasSkipRound();
}

// Called for a song's natural end, so to speak, in contrast to moveNext(), which leaves the
// current item in RepeatOne too.
void LQAudioPlaylist::automaticallyMoveNext() {
    if (playMode_ != RepeatOne)
        moveNext();
}

void LQAudioPlaylist::setPlayMode(PlayMode mode) {
    playMode_ = mode;
    // Setting Random again shuffles anew. The other modes leave the shuffled order as it was,
    // since playOrder() doesn't read it then.
    if (mode == Random)
        shuffle();
    emit playModeChanged();
}

bool LQAudioPlaylist::canPreparePlayItem(const LQAudioPlayItem& item) const {
    const auto provider = detailProvider_.lock();
    return provider && provider->canPreparePlayItem(item);
}

void LQAudioPlaylist::preparePlayItemIfNeeded(const PlayItemPtr& item) {
    // Without a provider nobody would ever prepare the item, so it is marked as failed at once.
    if (const auto provider = detailProvider_.lock())
        provider->preparePlayItemIfNeeded(item);
    else
        item->setPrepareState(LQAudioPlayItem::PrepareFailed);
}
