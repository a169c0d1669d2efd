/*
 * Turns songs and identifiers into play items, has the pipeline get their details, and puts those
 * that can play into the LQAudioPlaylist it wraps. Each addition becomes a Job in jobs_; process()
 * queues it, the pipeline's answer sets its playable items, and applyFinishedJobs() applies jobs
 * from the front as far as they are ready. When the queue runs empty, becomePrepared() sets
 * isPrepared_ and runs the blocks that waited for it. Changes of the inner list go out as
 * notifications.
 */
#include "LQSongPlaylist.h"

#include "LQPlayerItemPreparingPipeline.h"
#include "LQSongToPlayItemFactory.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "platform/NotificationCenter.h"

#include <QPointer>

using namespace Qt::StringLiterals;

namespace {

// In the order of LQAudioPlaylist::PlayMode.
const QStringList playModes{u"RepeatAll"_s, u"RepeatOne"_s, u"Random"_s};

// The items carry only their kind and identifier; the song and its address come while they pass
// through the pipeline.
PlayItems itemsOf(LQAudioPlayItem::PrepareType type, const QList<qint64>& identifiers) {
    PlayItems items;
    for (const qint64 identifier : identifiers)
        items << std::make_shared<LQAudioPlayItem>(type, identifier);
    return items;
}

} // namespace

LQSongPlaylist::LQSongPlaylist(const QString& identifier, const QVariantMap& params)
    : LQSongPlaylist(identifier, params, LQPlayerItemPreparingPipeline::defaultPipeline()) {}

LQSongPlaylist::LQSongPlaylist(const QString& identifier, const QVariantMap& params,
                               std::shared_ptr<LQPlayerItemPreparingValve> pipeline)
    : params_(params), pipeline_(std::move(pipeline)), provider_(std::make_shared<LQSongToPlayItemFactory>()),
      audioPlaylist_(std::make_shared<LQAudioPlaylist>()) {
    // Set before the signals are connected, since each notification names the list by it.
    audioPlaylist_->identifier = identifier;
    audioPlaylist_->setDetailProvider(provider_);
    audioPlaylist_->setShouldSkipItem([this](const LQAudioPlayItem& item) { return shouldSkipItem(item); });
    const auto post = [this](const QString& name, QVariantMap userInfo) {
        userInfo.insert(u"playlist"_s, audioPlaylist_->identifier);
        platform::NotificationCenter::defaultCenter().post(name, nullptr, userInfo);
    };
    // exchange() reports a replacement once: the first change after isNew_ was set says true, the
    // next ones false.
    connect(audioPlaylist_.get(), &LQAudioPlaylist::modified, this, [=, this] {
        post(LQPlaylistModifiedNotification, {{u"new"_s, std::exchange(isNew_, false)}});
    });
    connect(audioPlaylist_.get(), &LQAudioPlaylist::playModeChanged, this, [=, this] {
        post(LQPlayModeChangedEventNotification, {{u"mode"_s, playModeString()}});
    });
}

// At once, not when the details have come: that may take a while, and who stores
// the list meanwhile must find the songs in it.
LQSongPlaylist::LQSongPlaylist(LQAudioPlaylist& stored, const QVariantMap& params)
    : LQSongPlaylist(stored.identifier, params) {
    audioPlaylist_->setPlayMode(stored.playMode());
    // Items and position change in one transaction. The position can only be looked up once the
    // items are in.
    audioPlaylist_->modifyInTransaction([&] {
        audioPlaylist_->appendPlayItems(stored.items());
        audioPlaylist_->moveToPosition(audioPlaylist_->indexOfPlayItem(stored.currenItem()));
    });
    // Set by hand, because prepareInBackground() queues no job and so never leads to
    // becomePrepared().
    isPrepared_ = true;
    prepareInBackground();
}

// Who plays from the list may hold it a little longer.
LQSongPlaylist::~LQSongPlaylist() {
    // The callback set in the constructor captures this, and the shared audio playlist may outlive
    // it.
    audioPlaylist_->setShouldSkipItem({});
}

// With canPlayMeanwhile a prepared list stays prepared while the items are on their way; one that
// isn't prepared stays so either way.
void LQSongPlaylist::process(const PlayItems& items, Job newJob, bool canPlayMeanwhile) {
    isPrepared_ = isPrepared_ && canPlayMeanwhile;
    // Shared with the pipeline's callback, as the job may be dropped from jobs_ before the answer
    // comes. Such an answer then fills a job that nobody applies.
    const auto job = std::make_shared<Job>(std::move(newJob));
    // Queued before the pipeline starts: details that need no request can come before
    // processSongs() returns, and applyFinishedJobs() must find the job then.
    jobs_.push_back(job);
    pipeline_->processSongs(items, [self = QPointer(this), job](const PlayItems& playable) {
        job->playable = playable;
        if (self)
            self->applyFinishedJobs();
    });
}

// Details come in any order, but a later addition never goes before an earlier one.
// Songs that replace all don't wait for what they would replace.
void LQSongPlaylist::applyFinishedJobs() {
    // A replacement with nothing playable doesn't count, so the jobs before it are still applied.
    const auto replaces = [](const auto& job) {
        return job->replaces && job->playable && !job->playable->isEmpty();
    };
    // Searched from the back, for the latest replacement that is ready. base() points one past it,
    // hence prev(): with A, B, C waiting and B the replacement, A is erased and B stays in front.
    // The callback of A is never called.
    const auto last = std::ranges::find_if(jobs_.rbegin(), jobs_.rend(), replaces);
    if (last != jobs_.rend())
        jobs_.erase(jobs_.begin(), std::prev(last.base()));
    const QPointer self(this);
    // Stops at the first job still without its items, even if later ones are ready; that keeps the
    // order of the calls.
    while (self && !jobs_.empty() && jobs_.front()->playable) {
        // Taken out before it is applied: the change notifies others, who may add or remove songs
        // and so get back here, and it must not run twice.
        const auto job = jobs_.front();
        jobs_.pop_front();
        job->change(*job->playable);
        if (job->beginsWith)
            moveToIndex(indexOfItemWithSongId(*job->beginsWith));
        // Comes before the job's own callback, which therefore finds the list already marked as
        // prepared if this was the last job.
        if (self && jobs_.empty())
            becomePrepared();
        // The count is 0 if none of the songs can play.
        if (job->callback)
            job->callback(job->playable->size());
    }
}

// Answers still under way reach only jobs that are no longer queued. Waiting blocks are dropped
// without being called, and the empty list counts as prepared, so that later blocks run at once.
void LQSongPlaylist::removeAllPlayItems() {
    jobs_.clear();
    waitingPrepareBlocks_.clear();
    isPrepared_ = true;
    audioPlaylist_->resetPlaylist();
}

void LQSongPlaylist::becomePrepared() {
    isPrepared_ = true;
    // Taken out first, so that blocks which have to wait again go into a fresh vector and not into
    // the one the loop reads.
    const auto blocks = std::exchange(waitingPrepareBlocks_, {});
    const QPointer self(this);
    platform::NotificationCenter::defaultCenter().post(LQPlaylistPreparedNotification, nullptr,
                                                       {{u"playlist"_s, identifier()}});
    for (const auto& block : blocks) {
        if (self)
            whenPrepared(block); // one of them may have added songs
    }
}

void LQSongPlaylist::whenPrepared(std::function<void()> block) {
    if (isPrepared_)
        block();
    else
        waitingPrepareBlocks_.push_back(std::move(block));
}

// The items are filled in place, so the job has nothing to change. It is queued all the same, to
// keep the list unprepared until the details are there. Items that fail stay in the list.
void LQSongPlaylist::prepare() {
    process(audioPlaylist_->items(), {[](const PlayItems&) {}});
}

void LQSongPlaylist::rePrepare(bool keepCurrent) {
    if (!isPrepared_)
        return;
    // Null if nothing is to be kept; then every item is reset.
    const PlayItemPtr kept = keepCurrent ? audioPlaylist_->currenItem() : nullptr;
    // Without the reset the factory would pass over the items that are already Prepared.
    for (const PlayItemPtr& item : audioPlaylist_->items()) {
        if (item != kept)
            item->setPrepareState(LQAudioPlayItem::NotPrepared);
    }
    prepareInBackground();
}

// Who wants to play doesn't wait for all items: each is prepared when its turn comes.
void LQSongPlaylist::prepareInBackground() {
    // No job is queued, so isPrepared_ and the order of waiting additions stay as they are.
    pipeline_->processSongs(audioPlaylist_->items(), [](const PlayItems&) {});
}

// The insertion runs later, from applyFinishedJobs(), with the items that turned out playable.
void LQSongPlaylist::addItems(const PlayItems& items, InsertOption option, Added callback) {
    const auto insert = [=, this](const PlayItems& playable) {
        audioPlaylist_->modifyInTransaction([&] {
            // With nothing playable the list stays as it is, even for Replace.
            if (playable.isEmpty())
                return;
            // The count is taken when the job is applied, not when it was requested: of two Tail
            // additions to an empty list the first replaces and the second appends.
            if (option == Replace || numberOfItems() == 0) {
                // Set before the reset, so that the modified signal of this change can already
                // report it.
                isNew_ = true;
                audioPlaylist_->resetPlaylist();
            }
            if (option == Next)
                audioPlaylist_->appendPlayItemsNextToPlay(playable);
            else
                audioPlaylist_->appendPlayItems(playable);
        });
    };
    // Only an addition to a list that has items leaves it playable meanwhile. One to an empty list
    // isn't marked as replacing, so it doesn't drop earlier jobs.
    process(items, {insert, std::move(callback), option == Replace},
            option != Replace && numberOfItems() > 0);
}

void LQSongPlaylist::addSongIdArray(const QList<qint64>& songIds, InsertOption option, Added callback) {
    addItems(itemsOf(LQAudioPlayItem::Remote, songIds), option, std::move(callback));
}

void LQSongPlaylist::addAudioIdArray(const QList<qint64>& audioIds, InsertOption option, Added callback) {
    addItems(itemsOf(LQAudioPlayItem::Local, audioIds), option, std::move(callback));
}

// Items get what the song already knows and still pass through the pipeline. A song that is null
// or of neither kind gives an item without details.
void LQSongPlaylist::addSongs(const LQSongs& songs, InsertOption option, Added callback) {
    PlayItems items;
    for (const auto& song : songs) {
        items << std::make_shared<LQAudioPlayItem>();
        if (const auto local = std::dynamic_pointer_cast<LQLocalSong>(song))
            items.last()->updateWithLocalSong(*local);
        else if (const auto remote = std::dynamic_pointer_cast<LQRemoteSong>(song))
            items.last()->updateWithRemoteSong(remote);
    }
    addItems(items, option, std::move(callback));
}

// Items without a song are left out, so a position in the result may differ from the index in the
// list.
LQSongs LQSongPlaylist::songs() const {
    LQSongs songs;
    for (const PlayItemPtr& item : audioPlaylist_->items()) {
        if (const auto song = item->song())
            songs << song;
    }
    return songs;
}

std::shared_ptr<LQSong> LQSongPlaylist::currentSong() const {
    const PlayItemPtr item = audioPlaylist_->currenItem();
    return item ? item->song() : nullptr;
}

// itemAt() gives null for an index outside the list, so the lookups below can pass on a failed
// search.
std::shared_ptr<LQSong> LQSongPlaylist::songWithIndex(qint64 index) const {
    const PlayItemPtr item = itemAt(index);
    return item ? item->song() : nullptr;
}

std::shared_ptr<LQSong> LQSongPlaylist::songWithSongId(qint64 songId) const {
    return songWithIndex(indexOfItemWithSongId(songId));
}

std::shared_ptr<LQSong> LQSongPlaylist::songWithAudioId(qint64 audioId) const {
    return songWithIndex(indexOfItemWithAudioId(audioId));
}

// The first match counts if the song is in the list several times.
qint64 LQSongPlaylist::indexOfItemWithSongId(qint64 songId) const {
    const PlayItems& items = audioPlaylist_->items();
    const auto found = std::ranges::find(items, songId, &LQAudioPlayItem::songId);
    return found == items.end() ? notFound : found - items.begin();
}

// Searches with a temporary item of the Local kind and leaves the comparison to the audio
// playlist.
qint64 LQSongPlaylist::indexOfItemWithAudioId(qint64 audioId) const {
    return audioPlaylist_->indexOfPlayItem(
        std::make_shared<LQAudioPlayItem>(LQAudioPlayItem::Local, audioId));
}

qint64 LQSongPlaylist::indexOfItemWithSong(const std::shared_ptr<LQSong>& song) const {
    if (const auto local = std::dynamic_pointer_cast<LQLocalSong>(song))
        return indexOfItemWithAudioId(local->audioId);
    return song ? indexOfItemWithSongId(song->songId) : notFound;
}

bool LQSongPlaylist::isItemValidAtIndex(qint64 index) const {
    const PlayItemPtr item = itemAt(index);
    return item && item->isValid();
}

// Must follow the call that adds the songs. While jobs wait, the newest one keeps the wish: a
// second call overwrites it, and it is lost if that job is dropped.
void LQSongPlaylist::beginWithSongId(qint64 songId) {
    if (jobs_.empty())
        moveToIndex(indexOfItemWithSongId(songId));
    else
        jobs_.back()->beginsWith = songId;
}

void LQSongPlaylist::movePlayItemFromIndex(qint64 from, qint64 to) {
    audioPlaylist_->movePlayItemFromPositon(from, to);
}

void LQSongPlaylist::removePlayItemWithIndex(qint64 index) {
    removeItemsAt({index});
}

void LQSongPlaylist::removePlayItemsWithIndexes(const QList<qint64>& indexes) {
    removeItemsAt(indexes);
}

void LQSongPlaylist::removePlayItemWithSongId(qint64 songId) {
    removeItemsAt({indexOfItemWithSongId(songId)});
}

void LQSongPlaylist::removePlayItemWithAudioId(qint64 audioId) {
    removeItemsAt({indexOfItemWithAudioId(audioId)});
}

void LQSongPlaylist::removePlayItemsWithSongs(const LQSongs& songs) {
    QList<qint64> indexes;
    for (const auto& song : songs)
        indexes << indexOfItemWithSong(song);
    removeItemsAt(indexes);
}

// All indexes become items before anything is removed, because each removal shifts what follows:
// with 1 and 3 to remove, taking out 1 first would leave the other one at 2. Indexes outside the
// list are passed over, and so are songs that weren't found.
void LQSongPlaylist::removeItemsAt(const QList<qint64>& indexes) {
    PlayItems items;
    for (const qint64 index : indexes) {
        if (const PlayItemPtr item = itemAt(index))
            items << item;
    }
    audioPlaylist_->removePlayItems(items);
}

QString LQSongPlaylist::playModeString() const {
    return playModes[audioPlaylist_->playMode()];
}

// A null text leaves the mode alone. For an unknown one indexOf() gives -1, which max() turns into
// 0, RepeatAll; "Random" gives 2.
void LQSongPlaylist::setPlayMode(const QString& mode) {
    if (!mode.isNull())
        audioPlaylist_->setPlayMode(
            LQAudioPlaylist::PlayMode(std::max<qsizetype>(playModes.indexOf(mode), 0)));
}

QStringList LQSongPlaylist::supportedPlayModes() const {
    return playModes;
}

// Offline, a remote item is skipped only if local music doesn't have the song and the cache has no
// file for it.
bool LQSongPlaylist::shouldSkipItem(const LQAudioPlayItem& item) const {
    if (!offlineMode_ || item.prepareType == LQAudioPlayItem::Local)
        return false;
    return !LQLocalMusic::isLocalSongBySongId(item.prepareId) &&
           LQSongCacheManager::sharedInstance().cacheSongPathForSongId(item.prepareId).isNull();
}
