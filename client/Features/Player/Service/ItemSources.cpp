/*
 * Decides where the sound of each item comes from. Before the player changes to an item, choose()
 * points it at a local file, a cached one or the service's address and notes the quality; just
 * before it plays, a stream is swapped for a cached copy or gets a path to be kept at. A failed
 * item is summed up by describe(), judged by decideRecovery() and dealt with in recover().
 * preparedAgain_ links these steps: it marks the item that is being tried anew, so that its second
 * failure can be told from a first.
 */
#include "ItemSources.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/LQReachabilityManager.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "PlayDecisions.h"
#include "Settings/LQGlobalConfiguration.h"
#include "SongAuthorization.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

namespace {

// A null path means that there is no cached copy, and the level is read only when there is one.
std::optional<CachedSong> cachedSong(qint64 songId) {
    const auto& cache = LQSongCacheManager::sharedInstance();
    const QString path = cache.cacheSongPathForSongId(songId);
    return path.isNull() ? std::nullopt : std::optional(CachedSong{path, cache.levelOfSongId(songId)});
}

bool isReachable() {
    return LQReachabilityManager::sharedIntance().isReachable();
}

// Null for no item, for an item without a song and for a song that isn't the service's, so that
// callers need a single test.
std::shared_ptr<LQRemoteSong> remoteSong(const PlayItemPtr& item) {
    return item ? std::dynamic_pointer_cast<LQRemoteSong>(item->song()) : nullptr;
}

// Collects the facts for decideRecovery() without changing anything, so it has to run before
// recover() touches the item, its files or the library.
FailedItem describe(const LQAudioPlayItem& item, const LQError& error) {
    const auto song = item.song();
    const auto* const local = dynamic_cast<const LQLocalSong*>(song.get());
    const qint64 songId = item.songId();
    FailedItem result{.isLocal = item.prepareType == LQAudioPlayItem::Local,
                      .isFileMissing = !song || (local && LQLocalSongFileManager::isGone(local->path)),
                      .isOfService = songId > 0,
                      .url = item.url,
                      .isCached = cachedSong(songId).has_value(),
                      .mayStillPlay = error.code == LQAudioPlayer::notPreparedInTime,
                      .isSilenced = error.code == tonvale::noSoundDevice};
    // Refused means that not a moment of it was heard. An item that merely wasn't ready in time
    // doesn't count as such.
    result.wasRefused = !result.mayStillPlay && item.metric.playingTime <= 0;
    // For a local song, or none, the two fields below keep their defaults.
    if (const auto remote = std::dynamic_pointer_cast<LQRemoteSong>(song)) {
        result.hasExpired = remote->playURLHasExpired();
        // Of a song that had files once, old details don't tell why there is no address.
        result.hasRights =
            !remote->variants().isEmpty() && (remote->listenFiles.isEmpty() || !result.hasExpired);
    }
    return result;
}

} // namespace

ItemSources::ItemSources(LQAudioListPlayer& player) : player_(player) {
    connect(&player, &LQAudioListPlayer::itemWillChange, this, [this](const auto&, const PlayItemPtr& to) {
        preparedAgain_.reset();
        // Without a value the quality stays as it was: the item is no song of the service, or
        // plays from a local file.
        if (const auto quality = choose(to))
            setPlayQuality(*quality);
    });
    connect(&player, &LQAudioListPlayer::playItemChanged, this, &ItemSources::itemChanged);
    connect(&player, &LQAudioListPlayer::willBeginPlayItem, this, [this](const PlayItemPtr& item) {
        const auto song = remoteSong(item);
        // What plays from a file needs neither a cached copy nor a path to be kept at.
        if (!song || !item->isStream())
            return;
        // It may have been kept since it was chosen: a song that is repeated plays from there,
        // unless that is what has just failed.
        if (const auto cached = cachedSong(song->songId);
            cached && cached->quality >= playQuality_ && preparedAgain_.lock() != item)
            item->url = cached->path;
        else
            item->cachePath = streams_.pathForSong(song->songId);
    });
    // The copy is filed under playQuality_, so that has to be the quality this item was streamed
    // in.
    connect(&player, &LQAudioListPlayer::cacheComplete, this, [this](const PlayItemPtr& item) {
        LQLog(u"Default"_s, u"cacheComplete"_s);
        if (const auto song = remoteSong(item))
            streams_.keep(*song, playQuality_);
    });
    connect(&player, &LQAudioListPlayer::playException, this, &ItemSources::recover);
    // Once it has played, a later failure of the same item counts as a first one again.
    connect(&player, &LQAudioListPlayer::stateChanged, this, [this](LQAudioPlayer::State state) {
        if (state == LQAudioPlayer::Playing)
            preparedAgain_.reset();
    });
}

void ItemSources::setPlayQuality(qint64 quality) {
    playQuality_ = quality;
    emit playQualityChanged(quality);
}

// Sets the item's address, and its prepare state where that is known, and returns the quality to
// expect. A file in the local library comes before the cache and the service, and gives no
// quality.
std::optional<qint64> ItemSources::choose(const PlayItemPtr& item) {
    const auto song = remoteSong(item);
    if (!song)
        return {};
    if (const auto local = LQLocalMusic::localSongBySongId(song->songId)) {
        item->updateWithLocalSong(*local);
        return {};
    }
    const PlaySource source = choosePlaySource(
        *song, SongAuthorization::allowedQuality(*song, LQGlobalConfiguration::songListeningQuality()),
        cachedSong(song->songId), isReachable());
    item->url = source.url;
    // If neither case applies, the address is used as it is and the prepare state isn't touched.
    if (source.isCached) {
        item->setPrepareState(LQAudioPlayItem::Prepared);
    } else if (source.needsDetails) {
        // The stored details go first, so that the coming preparation can't be fed from them.
        LQRemoteSongDataCenter::sharedInstance().clearCacheById(song->songId);
        item->url = QString();
        item->setPrepareState(LQAudioPlayItem::NotPrepared); // the player sees to it
    }
    return source.quality;
}

void ItemSources::refresh(const PlayItemPtr& item) {
    const auto song = remoteSong(item);
    // An expired address only matters to a stream: a song that plays from its cached file stays
    // usable however old its details are.
    const bool isUsable = item && item->isValid() && item->prepareState() != LQAudioPlayItem::PrepareFailed &&
                          (!song || !item->isStream() || !song->playURLHasExpired());
    if (!song || isUsable || item->prepareState() == LQAudioPlayItem::Preparing)
        return;
    // The next item is refreshed ahead of time too, and its quality mustn't be shown as that of
    // the song playing now.
    if (const auto quality = choose(item); quality && item == player_.currentPlayItem())
        setPlayQuality(*quality);
    prepare(item);
}

// Does nothing before the player has been given a list, or for an item that the list can't
// prepare.
void ItemSources::prepare(const PlayItemPtr& item) {
    if (const auto provider = player_.detailProvider(); provider && provider->canPreparePlayItem(*item))
        provider->preparePlayItemIfNeeded(item);
}

// Prepared anew, it may have got another quality than its old addresses promised.
void ItemSources::itemChanged(const PlayItemPtr& item) {
    const auto song = remoteSong(item);
    if (!song || item->prepareState() != LQAudioPlayItem::Prepared)
        return;
    // The address tells which file was chosen, and so its quality. The path of a cached copy
    // matches none of them and leaves the quality alone.
    const auto file = std::ranges::find(song->listenFiles, item->url, &LQSongListenFile::listenFile);
    // Anything below standard is shown as standard: 1 becomes 2.
    if (file != song->listenFiles.end())
        setPlayQuality(std::max<qint64>(file->quality, LQQualityStandard));
}

// Works in a fixed order: the facts are taken first, then the decision, and only then is the
// player stopped and the item changed. An error without an item is judged with no facts at all.
void ItemSources::recover(const PlayItemPtr& item, const LQError& error) {
    std::optional<FailedItem> failed;
    const qint64 songId = item ? item->songId() : 0; // before the library forgets the song
    if (item) {
        failed = describe(*item, error);
        failed->wasPrepared = preparedAgain_.lock() == item;
        // A local song whose file is gone leaves the library here, unless it is marked as removed
        // already.
        if (const auto local = std::dynamic_pointer_cast<LQLocalSong>(item->song());
            local && failed->isFileMissing && !local->isRemoved)
            LQLocalMusic::deleteAudioWithSong(local);
    }
    // Where it was, or was to begin.
    const double heard = player_.duration() > 0 ? player_.currentTime() / player_.duration() : 0;
    const Recovery recovery = decideRecovery(failed, isReachable());
    if (!recovery.message.isNull())
        LQToast::show(recovery.message);
    // What failed may still be opening; its end must not reach the next attempt.
    if (recovery.action != Recovery::Stop)
        player_.stop();
    switch (recovery.action) {
    case Recovery::Stop:
        // An item that was only late keeps its mark, since that attempt may still succeed.
        if (failed && !failed->mayStillPlay)
            preparedAgain_.reset(); // the next play may try it anew
        break;
    case Recovery::PlayOnline:
        // Must be set before play(): willBeginPlayItem reads it and then leaves a cached copy
        // aside.
        preparedAgain_ = item;
        // When a local file failed, that says nothing against the cached copy, which stays.
        if (!failed->isLocal)
            LQSongCacheManager::sharedInstance().removeCacheWithId(songId);
        if (const auto song = remoteSong(item)) // whatever this machine's clock says
            for (LQSongListenFile& file : song->listenFiles)
                file.expire = {};
        LQRemoteSongDataCenter::sharedInstance().clearCacheById(songId);
        // From here on the item is one of the service's, even if it began as a local file.
        item->prepareType = LQAudioPlayItem::Remote;
        item->prepareId = songId;
        item->url = QString(); // without an answer it mustn't fail as that file again
        item->setPrepareState(LQAudioPlayItem::NotPrepared);
        prepare(item);
        // Measured before stop(), as a fraction: at 60 of 240 seconds it is 0.25, and the new
        // attempt begins there.
        player_.seek(heard);
        player_.play();
        break;
    case Recovery::PlayCached:
        item->url = cachedSong(songId)->path;
        player_.seek(heard);
        player_.play();
        break;
    // Only announced, since the list belongs to the receiver of the signal.
    case Recovery::RemoveItem:
        emit itemVanished(item);
        break;
    }
    if (recovery.isCounted)
        emit itemSkipped(item, error);
}

void ItemSources::changePlayQuality(qint64 quality) {
    // Each call takes the next number, and an answer counts only while its number is the latest.
    // After two quick calls, 1 and 2, the answer to 1 is dropped.
    const auto isWanted = [self = QPointer(this), wish = ++qualityWish_] {
        return self && self->qualityWish_ == wish;
    };
    if (quality == playQuality_) // the next songs may come in another one
        return LQGlobalConfiguration::setSongListeningQuality(int(quality));
    // Reads playQuality_ when it is called, so it has to run before setPlayQuality() to name the
    // old quality.
    const auto change = [this, quality] {
        return QVariantMap{{u"from"_s, playQuality_}, {u"to"_s, quality}};
    };
    LQStatistics::commitEvent(u"player-changeQuality"_s, change());
    const auto current = remoteSong(player_.currentPlayItem());
    if (!current)
        return LQGlobalConfiguration::setSongListeningQuality(int(quality));

    const auto switchTo = [=, this](const auto& song, bool isAllowed) {
        if (!isWanted())
            return;
        if (!song)
            return LQToast::show(u"网络错误，音质切换失败"_s);
        // The answer may come late, so the item is looked up afresh. Nothing is switched if
        // another song plays by now or this one is in its last hundredth.
        const PlayItemPtr item = player_.currentPlayItem();
        const auto playing = remoteSong(item);
        const double duration = player_.duration();
        const double progress = duration > 0 ? player_.currentTime() / duration : 0;
        if (!isAllowed || !playing || playing->songId != song->songId || progress > 0.99)
            return;
        // Stored even if this song has no address in that quality; then it goes on as it is.
        LQGlobalConfiguration::setSongListeningQuality(int(quality));
        if (song->listenUrlForQuality(quality).isNull())
            return;
        item->updateWithRemoteSong(song);
        // Asked before stop(), so that a paused song stays paused after the switch.
        const bool isWantedAloud = player_.isWanted();
        player_.stop();
        player_.seek(progress);
        const QVariantMap changed = change();
        setPlayQuality(quality);
        if (isWantedAloud)
            player_.play();
        LQStatistics::commitEvent(u"player-changeQuality-success"_s, changed);
        LQToast::show(u"音质切换成功"_s);
    };
    SongAuthorization::authorize(current->songId, quality, false, switchTo, isWanted);
}
