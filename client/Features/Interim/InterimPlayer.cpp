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

InterimPlayer::InterimPlayer() : m_events(std::make_shared<Events>(*this)) {
    m_player.setPlayerDelegate(m_events);
}

InterimPlayer::~InterimPlayer() = default;

void InterimPlayer::registerLQShell() {
    registerInterimCommands();
    PlayerNeighbour::registerLQShell();
}

void InterimPlayer::announce(const QString& notification, const QString& key, const QVariant& value) const {
    platform::NotificationCenter::defaultCenter().post(notification, nullptr,
                                                       {{u"playlist"_s, m_playlist}, {key, value}});
}

QString InterimPlayer::modeText() const {
    static const QStringList texts{u"RepeatAll"_s, u"RepeatOne"_s, u"Random"_s};
    return texts[m_queue.mode()];
}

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
    fetch(songIds, [=, this, request = ++m_request](const LQSongs& songs) {
        if (request != m_request)
            return;
        if (songs.isEmpty())
            return LQToast::show(unplayable);
        m_queue.add(songs, InterimQueue::Instead);
        m_playlist = playlist.isEmpty() ? u"mainlist"_s : playlist;
        announce(LQPlaylistModifiedNotification, u"count"_s, m_queue.songs().size());
        const qsizetype named = m_queue.indexOf(first);
        playAt(named >= 0 ? named : std::clamp<qsizetype>(index, 0, songs.size() - 1));
    });
}

void InterimPlayer::addSongIds(const QStringList& songIds, InterimQueue::Place place) {
    fetch(songIds, [=, this](const LQSongs& songs) {
        if (songs.isEmpty())
            return LQToast::show(u"没有可以添加的歌曲"_s);
        m_queue.add(songs, place);
        LQToast::show(u"已经添加%1首歌曲"_s.arg(songs.size()));
        announce(LQPlaylistModifiedNotification, u"count"_s, m_queue.songs().size());
        if (place == InterimQueue::Instead)
            playAt(0);
    });
}

void InterimPlayer::playFiles(const QStringList& paths) {
    if (paths.isEmpty())
        return;
    ++m_request;
    LQSongs songs;
    for (const QString& path : paths) {
        const auto song = std::make_shared<LQLocalSong>();
        song->songId = song->audioId = -1 - qint64(qHash(path) >> 1); // no song of the service
        song->songName = QFileInfo(path).completeBaseName();
        song->path = path;
        songs << song;
    }
    m_queue.add(songs, InterimQueue::Next);
    announce(LQPlaylistModifiedNotification, u"count"_s, m_queue.songs().size());
    playAt(m_queue.indexOf(songs[0]->songId));
}

void InterimPlayer::playAt(qsizetype index) {
    if (index < 0 || index >= m_queue.songs().size())
        return;
    m_unplayable = 0;
    m_queue.moveTo(index);
    open();
}

void InterimPlayer::open() {
    const QString address = addressOf(m_queue.current());
    if (address.isNull())
        return;
    m_player.playWithUrl(address.toStdString(), 1);
    announce(LQPlayItemChangedNotification, u"currentSong"_s, summary(currentSong()));
}

void InterimPlayer::clear() {
    ++m_request;
    m_player.stop();
    m_queue.clear();
    announce(LQPlaylistModifiedNotification, u"count"_s, m_queue.songs().size());
    announce(LQPlayItemChangedNotification, u"currentSong"_s, summary(currentSong()));
}

void InterimPlayer::playNext() {
    m_queue.move(1);
    open();
}

void InterimPlayer::playPrevious() {
    m_queue.move(-1);
    open();
}

void InterimPlayer::setMode(InterimQueue::Mode mode) {
    m_queue.setMode(mode);
    announce(LQPlayModeChangedEventNotification, u"mode"_s, modeText());
}

void InterimPlayer::play() {
    if (m_player.getPlayStatus() == paused)
        m_player.resume(0);
    else if (m_player.getPlayStatus() != playing)
        open();
}

void InterimPlayer::pause() {
    m_player.pause(0);
}

void InterimPlayer::seek(double ratio) {
    const tonvale::MediaTime whole = m_player.duration();
    if (whole.value > 0)
        m_player.setPosition({qint64(double(whole.value) * std::clamp(ratio, 0.0, 1.0)), whole.timescale});
}

void InterimPlayer::setVolume(double volume) {
    m_volume = std::clamp(volume, 0.0, 1.0);
    m_player.setVolume(float(m_volume));
    platform::NotificationCenter::defaultCenter().post(LQPlayerVolumeChangedNotification);
}

PlayerNeighbour::State InterimPlayer::playState() const {
    const int state = m_player.getPlayStatus();
    return state == playing ? Playing : state == paused ? Paused : Stopped;
}

QVariantMap InterimPlayer::summary(const std::shared_ptr<LQSong>& song) {
    if (!song)
        return {};
    return {{u"audioId"_s, song->songId},     {u"songId"_s, song->songId},
            {u"songName"_s, song->songName},  {u"albumLogo"_s, song->albumLogo},
            {u"artistName"_s, song->singers}, {u"duration"_s, song->length}};
}

double InterimPlayer::position() const {
    const tonvale::MediaTime time = m_player.getPosition();
    return double(time.value) / time.timescale;
}

double InterimPlayer::duration() const {
    const tonvale::MediaTime time = m_player.duration();
    return double(time.value) / time.timescale;
}

void InterimPlayer::handle(const tonvale::KWMsgObject& event) {
    switch (event.iMsg) {
    case message::prepared:
        LQApplicationRuntime::sharedInstance().playerDidStartPlay();
        m_unplayable = 0;
        m_player.start();
        break;
    case message::completed:
        m_player.stop();
        m_queue.move(m_queue.mode() == InterimQueue::RepeatOne ? 0 : 1);
        open();
        break;
    case message::error:
        LQToast::show(unplayable);
        // One damaged file doesn't hold up a folder. Of the service's songs all
        // would fail, one after the other, when it is away.
        if (QDir::isAbsolutePath(addressOf(m_queue.current())) && ++m_unplayable < m_queue.songs().size())
            playNext();
        break;
    case message::playing:
    case message::paused:
    case message::stopped:
        announce(LQPlayerStatusChangedNotification, u"status"_s, statusText());
        break;
    default:
        break;
    }
}
