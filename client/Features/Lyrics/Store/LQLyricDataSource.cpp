/*
 * Holds the lyric of one song and sends the playing time to its view while there is something to
 * follow. A song change starts a request through the loader; its answer goes through publish(),
 * which sets the lyric and its rows before the status is announced. The timer depends on four
 * things: being watched, a loaded lyric, a timed one, and a playing player. updateTimer() weighs
 * them together and has to be called when one of them changes.
 */
#include "LQLyricDataSource.h"

#include "LQLyricManager.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Player/Service/LQPlayerService.h"
#include "platform/NotificationCenter.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

// Often enough for a word to fill up evenly.
constexpr auto tickInterval = 50ms;

// 0 stands for no song; the fetch then ends in None without asking the loader.
qint64 currentSongId() {
    const auto song = LQPlayerService::sharedInstance().currentSong();
    return song ? song->songId : 0;
}

void loadLyric(qint64 songId, const LQLyricDataSource::Answer& answer) {
    LQRemoteSongDataCenter::sharedInstance().songById(songId, [=](const auto& song) {
        // The song's identifier is enough to find a stored lyric, so the request goes out even
        // when nothing more is known of the song. A download needs the address as well.
        LQLyricInfoModel request{.songId = songId};
        if (song && song->lyricInfo) {
            request.lyricId = qint64(song->lyricInfo->lyricId);
            request.lyricType = song->lyricInfo->lyricType;
            request.lyricUrl = song->lyricInfo->lyricFile;
        }
        LQLyricManager::instance().fetchLyric(
            request, LQLyricFetcherOptionSongId | LQLyricFetcherOptionDownload,
            [answer](const auto& lyric) { answer(lyric ? lyric->parsedLyricData : nullptr); });
    });
}

} // namespace

LQLyricDataSource::LQLyricDataSource(QObject* parent) : LQLyricDataSource(loadLyric, parent) {}

LQLyricDataSource::LQLyricDataSource(Loader loader, QObject* parent)
    : QObject(parent), loader_(std::move(loader)) {
    timer_.setTimerType(Qt::PreciseTimer);
    timer_.setInterval(tickInterval);
    connect(&timer_, &QTimer::timeout, this, [this] { emit tick(elapsedPlaybackTime()); });
}

void LQLyricDataSource::bindMainPlayer() {
    // Also sets songId_, which the observer below compares with to tell a new song from news of
    // the same one.
    fetchAndUpdateLyricForSongId(currentSongId());
    // Comes again when more is known of the same song, which may tell why it has no lyric.
    platform::NotificationCenter::defaultCenter().addObserver(
        this, LQPlayItemChangedNotification, [this](const auto&) {
            if (songId_ != currentSongId())
                fetchAndUpdateLyricForSongId(currentSongId());
            else if (loadStatus_ == None)
                setLoadStatus(None);
        });
    connect(&LQPlayerService::sharedInstance(), &LQPlayerService::playingChanged, this, [this](bool playing) {
        // The last run's song was there before the network, maybe.
        if (playing && loadStatus_ == None)
            fetchAndUpdateLyricForSongId(currentSongId());
        // Needed even after the fetch above was skipped, since the timer depends on whether the
        // player plays.
        updateTimer();
        if (!playing)
            tickOnce(); // it may be paused at another place than before
    });
    updateTimer();
}

void LQLyricDataSource::fetchAndUpdateLyricForSongId(qint64 songId) {
    songId_ = songId;
    // Raised before the check of the identifier, so that having no song also makes earlier answers
    // void. If song A is request 1 and B is request 2, A's late answer finds 2 and is dropped.
    const int request = ++request_;
    setLoadStatus(Loading);
    if (songId < 1) {
        publish(nullptr);
        return;
    }
    // The loader may answer after this object is gone; the QPointer is null then.
    loader_(songId, [self = QPointer(this), request](const LyricPtr& lyric) {
        if (self && self->request_ == request)
            self->publish(lyric);
    });
}

void LQLyricDataSource::publish(const LyricPtr& lyric) {
    lyricData_ = lyric;
    // Replaces the rows, so pointers from sentenceForCurrTimestamp() end here. Comes before the
    // status, whose listeners may read the rows at once.
    formattedLyric_ = lyric ? FormattedLyric::format(*lyric) : FormattedLyric();
    setLoadStatus(lyric ? Loaded : None);
}

void LQLyricDataSource::setLoadStatus(LoadStatus status) {
    loadStatus_ = status;
    updateTimer();
    emit loadStatusChanged(status);
}

void LQLyricDataSource::setWatched(bool watched) {
    isWatched_ = watched;
    updateTimer();
    tickOnce();
}

// Doesn't ask whether the player plays: a paused song has a place in its lyric too.
void LQLyricDataSource::tickOnce() {
    if (isWatched_ && loadStatus_ == Loaded && isTimed())
        emit tick(elapsedPlaybackTime());
}

void LQLyricDataSource::updateTimer() {
    const bool ticks =
        isWatched_ && loadStatus_ == Loaded && isTimed() && LQPlayerService::sharedInstance().isPlaying();
    // Starting a running timer would begin its interval anew and put off the next tick.
    if (ticks && !timer_.isActive())
        timer_.start();
    else if (!ticks)
        timer_.stop();
}

double LQLyricDataSource::elapsedPlaybackTime() const {
    // While seeking, the time comes from the share of the song: 0.5 of 240 s is 120000 ms.
    const LQPlayerService& player = LQPlayerService::sharedInstance();
    // The engine hears of a seek a moment later.
    return (player.isSeeking() ? player.progress() * player.duration() : player.playbackTime()) * 1000;
}

const Sentence* LQLyricDataSource::sentenceForCurrTimestamp() const {
    return formattedLyric_.sentence(formattedLyric_.highlightRow(qint64(elapsedPlaybackTime())));
}
