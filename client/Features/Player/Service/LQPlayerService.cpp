/*
 * Runs playback on top of a single list player. Choosing something to play starts a new wish,
 * waits until the active list is prepared, gives that list to the player and starts it after a
 * short delay; steps that were waiting for an older wish drop out, so the latest choice wins. The
 * player's signals come back through playerStateChanged() and playItemChanged(), which keep the
 * current song, the statistics and the progress timer up to date and post notifications. Changes
 * of the list, the user, favorites and the network arrive as notifications themselves.
 */
#include "LQPlayerService.h"

#include "Account/LQUser.h"
#include "Base/Core/LQLogFactory.h"
#include "Gateway/LQReachabilityManager.h"
#include "ItemSources.h"
#include "Library/Files/LQSongCacheManager.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "PlayDecisions.h"
#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Player/Statistics/LQPlayerPerformanceStatistics.h"
#include "Player/Statistics/LQPlayerStatistics.h"
#include "PlayerVolume.h"
#include "Settings/LQGlobalConfiguration.h"
#include "SongAuthorization.h"
#include "SongLists/LQSongCollectService.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/Alert/LQAlert.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QApplication>
#include <QTimerEvent>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using platform::NotificationCenter;

namespace {

constexpr auto untilSilent = 50ms; // what the output still plays after its volume went down
constexpr int progressInterval = 1000;

QPointer<LQPlayerService> instance;

LQPlaylistManager& lists() {
    return LQPlaylistManager::sharedInstance();
}

bool isReachable() {
    return LQReachabilityManager::sharedIntance().isReachable();
}

// A text that is no number becomes 0 instead of being left out, so positions stay the same.
QList<qint64> numbers(const QStringList& texts) {
    QList<qint64> result;
    for (const QString& text : texts)
        result << text.toLongLong();
    return result;
}

// Sums up a song for decideBeforePlaying(). Whether there is an address is known to the item, not
// the song, and so is passed in. A song of the service counts as cached if it is in the local
// library or among the cached files.
SongToPlay describe(const LQSong& song, bool hasAddress) {
    SongToPlay result{.isOfService = song.songId > 0, .hasAddress = hasAddress};
    if (const auto* const local = dynamic_cast<const LQLocalSong*>(&song)) {
        result.isLocal = true;
        result.isRemoved = local->isRemoved;
    } else if (const auto* const remote = dynamic_cast<const LQRemoteSong*>(&song)) {
        result.hasRights = !remote->variants().isEmpty();
        result.isCached = LQLocalMusic::isLocalSongBySongId(song.songId) ||
                          !LQSongCacheManager::sharedInstance().cacheSongPathForSongId(song.songId).isNull();
    }
    return result;
}

} // namespace

LQPlayerService& LQPlayerService::sharedInstance() {
    // The constructor sets instance itself, so a service that was made elsewhere with another
    // player is found here too. The one made here belongs to the application object, which has to
    // exist by then.
    return instance ? *instance : *new LQPlayerService(std::make_unique<LQAudioListPlayer>(), qApp);
}

LQPlayerService::LQPlayerService(std::unique_ptr<LQAudioListPlayer> player, QObject* parent)
    : QObject(parent), player_(std::move(player)),
      volume_(std::make_unique<PlayerVolume>([this](double volume) { player_->setVolume(volume); })) {
    // Comes first, so that anything below that asks for the shared service gets this one and
    // doesn't make a second.
    instance = this;
    // Has to come before useActiveList(), whose first item reaches currentSong_ through these
    // connections.
    followPlayer();
    // Restored before the signal is connected, so that this isn't announced as a change.
    volume_->restore();
    connect(volume_.get(), &PlayerVolume::volumeChanged, this, &LQPlayerService::volumeChanged);
    connect(&platform::ApplicationLifecycle::instance(), &platform::ApplicationLifecycle::willTerminate, this,
            [this] { volume_->save(); });
    useActiveList(); // shows the last song of the queue, silently
    followLists();
}

// Defined here, where the classes behind the unique pointers are complete types.
LQPlayerService::~LQPlayerService() = default;

// Qt calls slots in the order in which they were connected, so the order here matters: the
// statistics hear of a change or an error before ItemSources acts on it.
void LQPlayerService::followPlayer() {
    LQAudioListPlayer* const player = player_.get();
    connect(player, &LQAudioListPlayer::stateChanged, this, &LQPlayerService::playerStateChanged);
    connect(player, &LQAudioListPlayer::playItemChanged, this, &LQPlayerService::playItemChanged);
    connect(player, &LQAudioListPlayer::itemWillChange, this, [this](const PlayItemPtr& from, const auto&) {
        if (from)
            statistics().leave(from);
        // The next use takes them from the list that is active by then, which may be another one.
        statistics_.reset();
    });
    connect(player, &LQAudioListPlayer::willBeginPlayItem, this,
            [this](const PlayItemPtr& item) { statistics().startPlay(item); });
    connect(player, &LQAudioListPlayer::playCompleteWithPlayItem, this,
            [this](const PlayItemPtr& item) { statistics().completePlay(item); });
    connect(player, &LQAudioListPlayer::enginePrepared, this,
            [this](const PlayItemPtr& item, double seconds) {
                LQPlayerPerformanceStatistics::reportLoadTime(seconds, playQuality(),
                                                              item->prepareType == LQAudioPlayItem::Local);
            });
    sources_ = std::make_unique<ItemSources>(*player); // hears the player after the statistics
    connect(sources_.get(), &ItemSources::playQualityChanged, this, &LQPlayerService::playQualityChanged);
    connect(sources_.get(), &ItemSources::itemSkipped, this,
            [this](const PlayItemPtr& item, const LQError& error) {
                statistics().exception(item, error);
                // Counts failures in a row, as playing sets it back to 0. In a list of 3 songs the
                // third one in a row is logged.
                if (++exceptionSkipCount_ >= quint64(lists().activeList()->numberOfItems()))
                    LQLog(u"Default"_s, u"播放列表中所有歌曲都异常了"_s);
            });
    // Goes to the inner list directly, because a radio turns away removals that are asked of
    // itself.
    connect(sources_.get(), &ItemSources::itemVanished, this,
            [](const PlayItemPtr& item) { lists().activeList()->audioPlaylist()->removePlayItems({item}); });
}

void LQPlayerService::followLists() {
    NotificationCenter& center = NotificationCenter::defaultCenter();
    center.addObserver(this, LQPlaylistModifiedNotification, [this](const platform::Notification& change) {
        playlistModified(change.userInfo[u"playlist"_s].toString(), change.userInfo[u"new"_s].toBool());
    });
    center.addObserver(this, LQUserDidChangeNotification, [](const auto&) {
        // Addresses and rights are the user's.
        LQRemoteSongDataCenter::sharedInstance().clearCache();
        lists().activeList()->rePrepare(true);
    });
    center.addObserver(this, LQFavoriteSongDidChangeNotification, [this](const auto&) { showFavorite(); });
    // Details that couldn't be fetched while offline get another chance.
    center.addObserver(this, LQNetworkStatusChangedNotification, [this](const auto&) { completeSong(); });
}

// Runs the step once the active list is prepared, unless the service has gone, a newer wish was
// made or another list became active by then. The list's address is only compared, never followed.
// The captured copy of the wish has a second use: playlistModified() counts such copies to see
// whether somebody is still waiting.
void LQPlayerService::whenPrepared(std::function<void()> step) {
    const auto list = lists().activeList();
    list->whenPrepared([self = QPointer(this), wish = wish_, asked = list.get(), step = std::move(step)] {
        // Else it was about songs that nobody waits for now.
        if (self && self->wish_ == wish && lists().activeList().get() == asked)
            step();
    });
}

// Fetched when first needed after an item change, then kept, so that an item's events go to the
// same statistics even if another list becomes active meanwhile.
LQPlayerStatistics& LQPlayerService::statistics() {
    if (!statistics_)
        statistics_ = lists().activeStatisicsUtil();
    return *statistics_;
}

// Makes everything that waited for the previous choice outdated and returns a test for the new
// one. The test keeps its wish alive, so a later wish can't get the same address and be mistaken
// for it. Steps held back by a pending choice run first, still under the old wish.
std::function<bool()> LQPlayerService::newWish() {
    choice_.clear();
    finishChoice();
    wish_ = std::make_shared<Wish>();
    return [self = QPointer(this), wish = wish_] { return self && self->wish_ == wish; };
}

// Runs the step at once, unless the service is still being asked about a chosen song; then it
// waits for the end of that.
void LQPlayerService::whenChosen(std::function<void()> step) {
    afterChoice_.push_back(std::move(step));
    finishChoice();
}

void LQPlayerService::finishChoice() {
    // Also reached when the object of an older choice goes; a newer one that is still pending
    // keeps the steps waiting.
    if (choice_)
        return;
    // The list is emptied before the first step runs, so a step may add others without disturbing
    // this loop.
    for (const auto& step : std::exchange(afterChoice_, {}))
        step();
}

// Makes the active list both the source of the items and the one that prepares them, but doesn't
// have the player load anything; useActiveList() does that as well.
void LQPlayerService::connectActiveList() {
    const auto& list = lists().activeList()->audioPlaylist();
    player_->setDataSource(list);
    player_->setDetailProvider(list);
}

void LQPlayerService::useActiveList() {
    connectActiveList();
    player_->reloadData();
}

// Without a usable index the queue is replaced at once and plays when songs have come in. With
// one, the chosen song must be in the local library or be allowed by the service before the queue
// is replaced, so a refused choice leaves the old queue as it was.
void LQPlayerService::playWithSongIds(const QStringList& songIds, const QString& playlistId,
                                      std::optional<qsizetype> index) {
    const auto isWanted = newWish();
    const QString nothing = u"没有歌曲可播放"_s, offline = u"网络错误,无法播放"_s;
    // Splitting an empty text gives one empty string, which counts as no song here.
    if (songIds.isEmpty() || songIds[0].isEmpty())
        return LQToast::show(nothing);
    const auto fill = [=](const LQSongPlaylist::Added& added) {
        lists().activePlaylistByIdentifier(playlistId);
        lists().activeList()->addSongIdArray(numbers(songIds), LQSongPlaylist::Replace, added);
    };
    if (!index || *index < 0 || *index >= songIds.size())
        return fill([=, this](qint64 count) {
            if (!isWanted())
                return;
            if (count)
                return play();
            // Nothing was added. If details of even one of the songs are known, it wasn't for lack
            // of an answer; otherwise the network is named as the reason.
            auto& details = LQRemoteSongDataCenter::sharedInstance();
            const bool isKnown = std::ranges::any_of(
                numbers(songIds), [&](qint64 id) { return details.cachedSong(id) != nullptr; });
            LQToast::show(isKnown ? nothing : offline);
        });

    const qint64 songId = songIds[*index].toLongLong();
    const auto start = [=, this] {
        // No callback is needed, as playWithSongId() waits for the list by itself.
        fill({});
        lists().activeList()->beginWithSongId(songId); // also for who pauses before it plays
        // Looked up by its id, since songs before it may have stayed out of the list: the index
        // among songIds needn't be the one there.
        playWithSongId(songId);
    };
    if (LQLocalMusic::localSongBySongId(songId))
        return start();
    const auto choice = std::make_shared<QObject>(); // gone with the callback, called or not
    choice_ = choice.get();
    // Queued, so that the waiting steps run from the event loop and not in the middle of the
    // callback's destruction.
    connect(choice_, &QObject::destroyed, this, &LQPlayerService::finishChoice, Qt::QueuedConnection);
    SongAuthorization::authorize(
        songId, LQGlobalConfiguration::songListeningQuality(), true,
        [=, choice = choice](const auto& song, bool isAllowed) {
            if (!isWanted())
                return;
            if (!song)
                LQToast::show(offline);
            else if (isAllowed)
                start();
        },
        isWanted);
}

void LQPlayerService::playWithAudioIds(const QStringList& audioIds, const QString& playlistId,
                                       std::optional<qsizetype> index) {
    // The test isn't needed here; the call is made to outdate earlier choices that still wait.
    newWish();
    lists().activePlaylistByIdentifier(playlistId);
    lists().activeList()->addAudioIdArray(numbers(audioIds), LQSongPlaylist::Replace);
    // Without an index the list's current item plays. An index out of range fills the queue but
    // starts nothing.
    if (!index)
        play();
    else if (*index >= 0 && *index < audioIds.size()) // a song before it may have stayed out
        playWithAudioId(audioIds[*index].toLongLong());
}

// Continues the present wish instead of making a new one, so that code which has just tested its
// own wish can end here. Taking back the silence also stops a pause() that is still waiting for
// its delay.
void LQPlayerService::play() {
    wish_->isSilence = false;
    whenPrepared([this] {
        didStartPlay_ = true;
        if (!lists().activeList()->numberOfItems())
            return LQToast::show(u"没有可以播放的歌曲"_s);
        useActiveList();
        // A stopped player opens the address again, so it must not be too old; in its other states
        // the item is left alone.
        if (player_->state() == LQAudioPlayer::Stopped)
            sources_->refresh(player_->currentPlayItem());
        // A pause() may come during the delay. It makes a new wish that is silent, and this reads
        // whichever wish is current by then.
        platform::runOnMainThreadAfter(untilSilent, this, [this] {
            if (!wish_->isSilence)
                player_->play();
        });
    });
}

void LQPlayerService::play(qsizetype index) {
    playFound([=](const LQSongPlaylist&) { return index; });
}

void LQPlayerService::playWithSongId(qint64 songId) {
    playFound([=](const LQSongPlaylist& list) { return list.indexOfItemWithSongId(songId); });
}

void LQPlayerService::playWithAudioId(qint64 audioId) {
    playFound([=](const LQSongPlaylist& list) { return list.indexOfItemWithAudioId(audioId); });
}

void LQPlayerService::playWithSong(const std::shared_ptr<LQSong>& song) {
    playFound([=](const LQSongPlaylist& list) { return list.indexOfItemWithSong(song); });
}

// Takes a function and not an index, because the list may change until it is prepared; the
// position is worked out only then.
void LQPlayerService::playFound(std::function<qint64(const LQSongPlaylist& list)> indexIn) {
    newWish();
    whenPrepared([=, this] {
        const auto list = lists().activeList();
        // value() gives null for an index outside the list, and then nothing happens.
        if (const PlayItemPtr item = list->audioPlaylist()->items().value(indexIn(*list)))
            playItem(item);
    });
}

// The item may move in its list, or leave it, while the service or the listener is asked.
void LQPlayerService::playItem(const PlayItemPtr& item, bool wasFetched, bool wasAuthorized) {
    const auto list = lists().activeList();
    // Looked up again in each round, since an earlier index may be out of date. If there is no
    // song, the decision is made on an empty question.
    const qint64 index = list->audioPlaylist()->indexOfPlayItem(item);
    const auto song = list->songWithIndex(index);
    auto question = song ? std::optional(describe(*song, item->isValid())) : std::nullopt;
    if (question) {
        // These tell the decision what earlier rounds have tried already; without them the same
        // item could go round for ever.
        question->wasFetched = wasFetched;
        question->wasAuthorized = wasAuthorized;
    }
    // Another round counts as fetched in either case, after an authorization too, as that brings
    // the song's details with it.
    const auto again = [=, this](bool authorized) {
        whenPrepared([=, this] { playItem(item, true, authorized); });
    };
    switch (decideBeforePlaying(question, isReachable())) {
    case BeforePlaying::Nothing:
        break;
    case BeforePlaying::Play:
        list->moveToIndex(index);
        play();
        break;
    case BeforePlaying::SayRemoved:
        pause();
        LQAlert::showTips(u"本地歌曲已被移除,自动为你清理"_s, u"本地歌曲无法播放"_s, u"知道了"_s, {});
        list->audioPlaylist()->removePlayItems({item});
        // Takes back the silence set by pause() and goes on with the item that is current in the
        // list after the removal.
        play();
        break;
    case BeforePlaying::SayOffline:
        LQToast::show(u"网络错误，请稍候再试"_s);
        break;
    case BeforePlaying::Authorize: {
        // The answer may take a while, and any choice made until then has to outdate this one.
        const auto isWanted = newWish();
        SongAuthorization::authorize(
            song->songId, LQGlobalConfiguration::songListeningQuality(), true,
            [=](const auto& allowed, bool isAllowed) {
                if (!isAllowed || !isWanted())
                    return;
                item->updateWithRemoteSong(allowed);
                if (item->isValid()) // else it isn't heard at any quality
                    item->setPrepareState(LQAudioPlayItem::Prepared);
                again(true);
            },
            isWanted);
        break;
    }
    case BeforePlaying::FetchDetails:
        // Comes before again(), so that the wait in there covers the details being fetched now.
        list->prepare();
        again(wasAuthorized);
        break;
    }
}

void LQPlayerService::playNext() {
    playNeighbour(&LQAudioListPlayer::playNext);
}

void LQPlayerService::playPrevious() {
    playNeighbour(&LQAudioListPlayer::playPrevious);
}

// The player is given the active list but isn't made to reload it, as the step to the neighbour
// picks the item.
void LQPlayerService::playNeighbour(void (LQAudioListPlayer::*move)()) {
    newWish();
    whenPrepared([=, this] {
        didStartPlay_ = true;
        connectActiveList(); // what played until now may be another's
        (player_.get()->*move)();
    });
}

void LQPlayerService::pause() {
    newWish(); // what hasn't begun yet isn't wanted any more
    wish_->isSilence = true;
    volume_->silence();
    platform::runOnMainThreadAfter(untilSilent, this, [this] {
        // If play() came within the delay, the player never stopped and reports no new state that
        // would raise the volume, so it is done here.
        if (wish_->isSilence)
            player_->pause();
        else
            volume_->rampUp();
    });
}

void LQPlayerService::togglePlaying() {
    isPlaying_ ? pause() : play();
}

void LQPlayerService::seek(double fraction) {
    // Written as a negated range so that NaN is turned away too, as any comparison with it is
    // false.
    if (!(fraction >= 0 && fraction <= 1))
        return;
    volume_->silence();
    // Lets progress() show the target during the delay, so that it doesn't jump back to the old
    // place. 0 means that no seek is under way.
    seekingProgress_ = fraction;
    platform::runOnMainThreadAfter(untilSilent, this, [=, this, item = player_->currentPlayItem()] {
        // If the item changed during the delay, the fraction was meant for another song.
        if (player_->currentPlayItem() == item)
            player_->seek(fraction);
        seekingProgress_ = 0;
    });
}

LQPlayerService::State LQPlayerService::playState() const {
    // A plain cast, so both enums must keep the same values.
    return State(player_->state());
}

double LQPlayerService::duration() const {
    return player_->duration();
}

double LQPlayerService::playbackTime() const {
    return player_->currentTime();
}

double LQPlayerService::progress() const {
    // The added 0.01 keeps this from dividing by zero without a duration: 0 / 0.01 is 0. It also
    // keeps a song at its very end just below 1.
    return seekingProgress_ > 0 ? seekingProgress_ : playbackTime() / (duration() + 0.01);
}

double LQPlayerService::volume() const {
    return volume_->volume();
}

void LQPlayerService::setVolume(double volume) {
    volume_->setVolume(volume);
}

bool LQPlayerService::isMute() const {
    return volume_->isMute();
}

void LQPlayerService::setMute(bool mute) {
    volume_->setMute(mute);
}

qint64 LQPlayerService::playQuality() const {
    return sources_->playQuality();
}

// With no song there is nothing to restrict the choice, which then holds for the next ones.
bool LQPlayerService::canChangePlayQualityForCurrentSong() const {
    return !currentSong_ || currentSong_->canChangeQuality();
}

QList<qint64> LQPlayerService::availableQualitiesForCurrentSong() const {
    return currentSong_ ? currentSong_->availableQualities()
                        : QList<qint64>{LQQualityStandard, LQQualityHigh, LQQualityLossless};
}

void LQPlayerService::changePlayQuality(qint64 quality) {
    sources_->changePlayQuality(quality);
}

// Playing starts the bookkeeping of the current item, any other state ends the timer. The signal
// and the notification go out in both cases, even if one state that isn't playing follows another.
void LQPlayerService::playerStateChanged(LQAudioPlayer::State state) {
    isPlaying_ = state == LQAudioPlayer::Playing;
    if (isPlaying_) {
        if (const PlayItemPtr item = player_->currentPlayItem())
            statistics().playing(item);
        exceptionSkipCount_ = 0;
        // The place where timerEvent() expects playback to be; it has to start from the real
        // position, or the first tick would see a false lag.
        playbackDuration_ = playbackTime();
        progressTimer_.start(progressInterval, this);
        // Brings back the volume that pause() or seek() took away.
        volume_->rampUp();
        sources_->refresh(lists().activeList()->audioPlaylist()->nextItem()); // so that it can follow at once
        completeSong(); // the service may have been away until now
    } else {
        progressTimer_.stop();
    }
    emit playingChanged(isPlaying_);
    post(LQPlayerStatusChangedNotification, {{u"status"_s, statusText()}});
}

void LQPlayerService::playItemChanged(const PlayItemPtr& item) {
    showItem(item);
    completeSong();
}

// currentSong_ has to be set first: the favorite flag is written into it, and the notification is
// made from it.
void LQPlayerService::showItem(const PlayItemPtr& item) {
    currentSong_ = item ? item->song() : nullptr;
    showFavorite();
    post(LQPlayItemChangedNotification, {{u"currentSong"_s, dictionaryWithSong(currentSong_)}});
}

// A queue is kept with little more than its songs' names, and one that plays from the cache
// is prepared without the rest: its qualities, say.
void LQPlayerService::completeSong() {
    const PlayItemPtr item = player_->currentPlayItem();
    const auto song = std::dynamic_pointer_cast<LQRemoteSong>(currentSong_);
    // A song whose variants are known needs nothing more. completing_ keeps the calls that follow
    // state, item and network changes from asking again while an answer is under way.
    if (!song || !song->variants().isEmpty() || song == completing_ ||
        item->prepareState() != LQAudioPlayItem::Prepared)
        return;
    completing_ = song;
    const auto complete = [=, self = QPointer(this)](const auto& details) {
        // Given up on failure too, so that the next call can ask again. A newer song's request is
        // left alone.
        if (self && self->completing_ == song)
            self->completing_.reset();
        // Late details of a song that is no longer current are dropped.
        if (!details || !self || self->currentSong_ != song)
            return;
        item->setDetails(details);
        self->showItem(item);
    };
    LQRemoteSongDataCenter::sharedInstance().songById(song->songId, complete);
}

void LQPlayerService::showFavorite() {
    if (currentSong_)
        currentSong_->favorite = LQSongCollectService::globalService().isFavorite(currentSong_->songId);
    emit currentSongFavoriteChanged(currentSong_ && currentSong_->favorite);
}

// Brings the player in line with the active list. An emptied list is loaded and paused; a newly
// filled one starts if the player had no item, or is only loaded while silent; and if the player's
// item was taken out, the list's current one takes its place. Changes of other lists are ignored.
void LQPlayerService::playlistModified(const QString& playlist, bool isNew) {
    const auto list = lists().activeList();
    if (playlist != list->identifier())
        return;
    const QVariantMap event{{u"list"_s, playlist}};
    const PlayItemPtr item = player_->currentPlayItem();
    if (!list->numberOfItems()) {
        useActiveList();
        player_->pause();
        LQStatistics::commitEvent(u"player-clear"_s, event);
    } else if (isNew && (!item || wish_->isSilence)) {
        if (!item)
            LQStatistics::commitEvent(u"player-insert-empty"_s, event);
        if (wish_->isSilence)
            return whenPrepared([this] { useActiveList(); }); // with the song to begin with
        // Who filled the list may have asked for a song of it: that one first. And
        // who waits for something else still gets that.
        whenPrepared([this] {
            // By the next turn of the event loop the callback running now has returned, and the
            // copy of the wish it holds no longer adds to the count below.
            platform::runOnMainThreadAfter(0ms, this, [this] {
                if (player_->currentPlayItem())
                    return;
                // wish_ itself is one owner. More than one means that a waiting step or test still
                // holds a copy, so something else is about to play and the list is only loaded.
                if (wish_->isSilence || wish_.use_count() > 1)
                    useActiveList();
                else
                    play(0);
            });
        });
    } else if (!isNew && item && list->audioPlaylist()->indexOfPlayItem(item) == LQSongPlaylist::notFound) {
        // Goes on by itself only if the listener was hearing the item, or waiting for it, and
        // hasn't paused.
        if (player_->isWanted() && !wish_->isSilence)
            play();
        else
            useActiveList();
        LQStatistics::commitEvent(u"player-delete-current"_s, {{u"list"_s, playlist}, {u"playing"_s, true}});
    }
}

void LQPlayerService::timerEvent(QTimerEvent*) {
    const double played = playbackTime(), whole = duration();
    const double progress = whole > 0 ? played / whole : 0;
    // Each tick expects one more second. Started at 10, the first tick expects 11: a position of
    // 10.9 is 0.1 behind and passes, while 9.5 is 1.5 behind, is reported as a lag, and counting
    // goes on from 9.5.
    const double delay = ++playbackDuration_ - played;
    // Without a known length there is nothing to compare, so the count starts over.
    if (whole <= 0) {
        playbackDuration_ = 0;
    } else if (delay > 1) {
        playbackDuration_ = played;
        LQStatistics::commitEvent(u"player-lag"_s,
                                  {{u"delay"_s, delay},
                                   {u"bg"_s, int(!platform::ApplicationLifecycle::isActive())},
                                   {u"play"_s, isPlaying_},
                                   {u"noSleep"_s, LQGlobalConfiguration::preventSleepWhenPlaying()},
                                   {u"outPause"_s, LQGlobalConfiguration::enablePauseWhenHeadphoneOut()}});
    }
    QVariantMap userInfo{{u"status"_s, statusText()}, {u"progress"_s, progress}};
    if (currentSong_)
        userInfo[u"currentSong"_s] = dictionaryWithSong(currentSong_);
    post(LQPlayProgressChangedNotification, userInfo);
}

// Adds the active list's identifier to what is posted, in place of any "playlist" entry that was
// passed in.
void LQPlayerService::post(const QString& notification, QVariantMap userInfo) const {
    userInfo[u"playlist"_s] = lists().activeList()->identifier();
    NotificationCenter::defaultCenter().post(notification, nullptr, userInfo);
}

QString LQPlayerService::statusText() const {
    // Every state but Playing is told as a pause, a stopped player included.
    return playState() == Playing ? u"play"_s : u"pause"_s;
}

// An empty map stands for no song. Null names are replaced by texts that can be shown, and a song
// that isn't a local one has the audioId 0.
QVariantMap LQPlayerService::dictionaryWithSong(const std::shared_ptr<LQSong>& song) {
    if (!song)
        return {};
    const auto* const local = dynamic_cast<const LQLocalSong*>(song.get());
    return {{u"audioId"_s, local ? local->audioId : 0},
            {u"songId"_s, song->songId},
            {u"songName"_s, song->songName.isNull() ? u"未知歌曲"_s : song->songName},
            {u"albumLogo"_s, song->albumLogo.isNull() ? u""_s : song->albumLogo},
            {u"artistName"_s, song->artistName.isNull() ? u"未知艺人"_s : song->artistName},
            {u"duration"_s, song->length}};
}
