/*
 * Turns song ids into songs over HTTP, puts them into the queue and hands the address of the
 * current one to the engine. The engine answers through Events, and handle() drives the rest: it
 * starts what is prepared, moves on when a song ends and posts status changes. The queue is
 * changed before open() and the notifications, as both read it. Replies may come late, so request_
 * tells which choice of songs is still wanted.
 */
#include "InterimPlayer.h"

#include "Gateway/LQHTTPManager.h"
#include "InterimCommands.h"
#include "Neighbours/LQApplicationRuntime.h"
#include "Song/LQLocalSong.h"
#include "Song/LQRemoteSong.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/NotificationCenter.h"

#include <QDir>

using namespace Qt::StringLiterals;
namespace message = tonvale::player_message;

namespace {

const QString unplayable = u"这首歌暂时无法播放"_s;
constexpr int playing = 2, paused = 3; // states of the engine

QString addressOf(const std::shared_ptr<LQSong>& song) {
    if (const auto remote = std::dynamic_pointer_cast<LQRemoteSong>(song))
        return remote->listenFiles.value(0).listenFile;
    return song ? song->listenUrlForQuality(LQQualityStandard) : QString();
}

} // namespace

struct InterimPlayer::Events : tonvale::KWMediaPlayerEventChangedProtocol {
    explicit Events(InterimPlayer& owner) : owner(owner) {}
    void mediaPlayerEventChanged(const tonvale::KWMsgObject& event) override { owner.handle(event); }
    InterimPlayer& owner;
};

InterimPlayer::InterimPlayer() : events_(std::make_shared<Events>(*this)) {
    player_.setPlayerDelegate(events_);
}

// Members go in reverse order of declaration, so player_ is destroyed before events_, the delegate
// that was given to it.
InterimPlayer::~InterimPlayer() = default;

void InterimPlayer::registerLQShell() {
    registerInterimCommands();
    PlayerNeighbour::registerLQShell();
}

void InterimPlayer::announce(const QString& notification, const QString& key, const QVariant& value) const {
    platform::NotificationCenter::defaultCenter().post(notification, nullptr,
                                                       {{u"playlist"_s, playlist_}, {key, value}});
}

QString InterimPlayer::modeText() const {
    // Indexed by the enum's values: RepeatAll 0, RepeatOne 1, Random 2. A change of order there
    // needs the same here.
    static const QStringList texts{u"RepeatAll"_s, u"RepeatOne"_s, u"Random"_s};
    return texts[queue_.mode()];
}

// The completion runs only after a successful reply, maybe with an empty list: a reply without
// songs reads as none. An error ends in a toast.
void InterimPlayer::fetch(const QStringList& songIds, Songs completion) {
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.music.songservice.getsongs"_s, {{u"songIds"_s, songIds}},
        [completion = std::move(completion)](const QVariant& data) {
            LQSongs songs;
            for (const QVariant& record : data.toMap().value(u"songs"_s).toList())
                songs << std::make_shared<LQRemoteSong>(record.toMap());
            completion(songs);
        },
        [](const LQError& error) { LQToast::show(error.message); });
}

void InterimPlayer::playWithSongIds(const QStringList& songIds, const QString& playlist) {
    playWithSongIds(songIds, playlist, 0, 0);
}

void InterimPlayer::playWithSongIds(const QStringList& songIds, const QString& playlist, qint64 first,
                                    qsizetype index) {
    // The number is taken when the request goes out. If one choice gets 1 and the next gets 2, a
    // reply for 1 that comes late no longer equals request_ and changes nothing.
    fetch(songIds, [=, this, request = ++request_](const LQSongs& songs) {
        if (request != request_)
            return;
        if (songs.isEmpty())
            return LQToast::show(unplayable);
        queue_.add(songs, InterimQueue::Instead);
        playlist_ = playlist.isEmpty() ? u"mainlist"_s : playlist;
        announce(LQPlaylistModifiedNotification, u"count"_s, queue_.songs().size());
        // A song whose id is found wins over the index, which is held within the list: 7 with five
        // songs gives 4.
        const qsizetype named = queue_.indexOf(first);
        playAt(named >= 0 ? named : std::clamp<qsizetype>(index, 0, songs.size() - 1));
    });
}

void InterimPlayer::addSongIds(const QStringList& songIds, InterimQueue::Place place) {
    fetch(songIds, [=, this](const LQSongs& songs) {
        if (songs.isEmpty())
            return LQToast::show(u"没有可以添加的歌曲"_s);
        queue_.add(songs, place);
        LQToast::show(u"已经添加%1首歌曲"_s.arg(songs.size()));
        announce(LQPlaylistModifiedNotification, u"count"_s, queue_.songs().size());
        if (place == InterimQueue::Instead)
            playAt(0);
    });
}

void InterimPlayer::playSongs(const LQSongs& songs) {
    if (songs.isEmpty())
        return;
    // Drops a choice whose reply is still to come, which would otherwise replace this queue.
    ++request_;
    queue_.add(songs, InterimQueue::Next);
    announce(LQPlaylistModifiedNotification, u"count"_s, queue_.songs().size());
    playAt(queue_.songs().indexOf(songs[0]));
}

void InterimPlayer::playAt(qsizetype index) {
    if (index < 0 || index >= queue_.songs().size())
        return;
    unplayable_ = 0;
    queue_.moveTo(index);
    open();
}

// Without an address, as with an empty queue, the engine is left alone and nothing is announced.
// Otherwise start() follows only with the prepared event.
void InterimPlayer::open() {
    const QString address = addressOf(queue_.current());
    if (address.isNull())
        return;
    player_.playWithUrl(address.toStdString(), 1);
    announce(LQPlayItemChangedNotification, u"currentSong"_s, summary(currentSong()));
}

void InterimPlayer::clear() {
    // Else a late reply to playWithSongIds() would fill the queue again.
    ++request_;
    player_.stop();
    queue_.clear();
    announce(LQPlaylistModifiedNotification, u"count"_s, queue_.songs().size());
    announce(LQPlayItemChangedNotification, u"currentSong"_s, summary(currentSong()));
}

// Goes on to another song in RepeatOne too; only the end of a song repeats it. unplayable_ stays
// as it is, because handle() counts failures across these calls.
void InterimPlayer::playNext() {
    queue_.move(1);
    open();
}

void InterimPlayer::playPrevious() {
    queue_.move(-1);
    open();
}

void InterimPlayer::setMode(InterimQueue::Mode mode) {
    queue_.setMode(mode);
    announce(LQPlayModeChangedEventNotification, u"mode"_s, modeText());
}

void InterimPlayer::play() {
    if (player_.getPlayStatus() == paused)
        player_.resume(0);
    else if (player_.getPlayStatus() != playing)
        open();
}

void InterimPlayer::pause() {
    player_.pause(0);
}

void InterimPlayer::seek(double ratio) {
    // A ratio of 0.25 in 240 seconds gives 60000 milliseconds. A duration that is zero or not a
    // number fails the test.
    if (const double whole = duration(); whole > 0)
        player_.setPosition({qint64(whole * 1000 * std::clamp(ratio, 0.0, 1.0))});
}

void InterimPlayer::setVolume(double volume) {
    volume_ = std::clamp(volume, 0.0, 1.0);
    player_.setVolume(float(volume_));
    platform::NotificationCenter::defaultCenter().post(LQPlayerVolumeChangedNotification);
}

PlayerNeighbour::State InterimPlayer::playState() const {
    const int state = player_.getPlayStatus();
    return state == playing ? Playing : state == paused ? Paused : Stopped;
}

QVariantMap InterimPlayer::summary(const std::shared_ptr<LQSong>& song) {
    if (!song)
        return {};
    const auto local = std::dynamic_pointer_cast<LQLocalSong>(song);
    return {{u"audioId"_s, local ? local->audioId : 0},
            {u"songId"_s, song->songId},
            {u"songName"_s, song->songName},
            {u"albumLogo"_s, song->albumLogo},
            {u"artistName"_s, song->singers},
            {u"duration"_s, song->length}};
}

double InterimPlayer::position() const {
    const tonvale::MediaTime time = player_.getPosition();
    return double(time.value) / time.timescale;
}

double InterimPlayer::duration() const {
    const auto song = queue_.current();
    if (player_.isDurationGuessed() && song && song->length > 0)
        return double(song->length);
    const tonvale::MediaTime time = player_.duration();
    return double(time.value) / time.timescale;
}

void InterimPlayer::handle(const tonvale::KWMsgObject& event) {
    switch (event.iMsg) {
    case message::prepared:
        LQApplicationRuntime::sharedInstance().playerDidStartPlay();
        unplayable_ = 0;
        player_.start();
        break;
    case message::completed:
        player_.stop();
        // Zero steps keep the same song, which open() then plays anew. With one song in the queue,
        // one step comes back to it as well.
        queue_.move(queue_.mode() == InterimQueue::RepeatOne ? 0 : 1);
        open();
        break;
    // The count ends a round in which all files fail: with three it goes 1, 2, 3, and the third
    // isn't below 3. playAt() and a prepared song set it back to 0.
    case message::error:
        LQToast::show(unplayable);
        // One damaged file doesn't hold up a folder. Of the service's songs all
        // would fail, one after the other, when it is away.
        if (QDir::isAbsolutePath(addressOf(queue_.current())) && ++unplayable_ < queue_.songs().size())
            playNext();
        break;
    // play() and pause() post no status themselves; listeners hear of it when the engine reports
    // the change.
    case message::playing:
    case message::paused:
    case message::stopped:
        announce(LQPlayerStatusChangedNotification, u"status"_s, statusText());
        break;
    default:
        break;
    }
}
