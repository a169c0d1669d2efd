/*
 * Plays a list of songs in order on the media engine and opens the player to pages through
 * commands, a status query and events. Both ways in, ids looked up at the service and local paths,
 * fill m_songs with entries of the same form and end in playAt(), which hands the engine an
 * address. From there the engine's events drive everything: prepared starts the sound, completed
 * moves on to the next song. m_index and m_songs belong together, and changes are announced as
 * notifications that the event bridges are registered for.
 */
#include "InterimPlayer.h"

#include "Command/LQCommandManager.h"
#include "Command/LQHybridCommand.h"
#include "Event/LQHybridEventCenter.h"
#include "LQApplicationRuntime.h"
#include "LQHTTPManager.h"
#include "NotificationCenter.h"
#include "View/HUD/LQToast.h"

#include <QDir>

using namespace Qt::StringLiterals;
namespace message = tonvale::player_message;

namespace {

const QString unplayable = u"这首歌暂时无法播放"_s;
constexpr int playing = 2, paused = 3; // states of the engine

// The commands need the registered player to be an InterimPlayer, since they use members that
// PlayerNeighbour lacks, such as the start index.
InterimPlayer* player() {
    return dynamic_cast<InterimPlayer*>(Neighbours::all().player.get());
}

QString statusText() {
    // Pages know two states only, so a stopped player is reported as "pause" too.
    return player()->playState() == PlayerNeighbour::Playing ? u"play"_s : u"pause"_s;
}

// Maps command paths to the player. The paths match the aliases in registerLQShell(), so a new
// command has to be entered in both places.
class PlayerCommands : public LQFunctionRouteCommand {
public:
    PlayerCommands()
        : LQFunctionRouteCommand(
              {{u"player/play"_s, &PlayerCommands::play},
               {u"player/pause"_s, [](const QVariantMap&) { player()->pause(); }},
               {u"player/next"_s, [](const QVariantMap&) { player()->playNext(); }},
               {u"player/previous"_s, [](const QVariantMap&) { player()->playPrevious(); }},
               {u"player/seek"_s,
                [](const QVariantMap& param) { player()->seek(param.value(u"progress"_s).toDouble()); }}}) {}

private:
    static void play(const QVariantMap& param) {
        const QString ids = param.value(u"songIds"_s).toString();
        // Without song ids the command means "go on with the current song".
        if (ids.isEmpty())
            return player()->play();
        const QStringList songs = ids.split(u',');
        // The named song wins over the index: songIds "7,8,9" with songId "9" starts at 2. If the
        // song isn't in the list, the index counts, and a missing index is 0.
        const qsizetype named = songs.indexOf(param.value(u"songId"_s).toString());
        player()->playWithSongIds(songs, param.value(u"playlist"_s).toString(),
                                  named >= 0 ? named : param.value(u"index"_s).toInt());
    }
};

class StatusCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        // Progress is a fraction: 30 s of 120 s gives 0.25. Without a positive duration it is 0,
        // which avoids a division by zero.
        const double duration = player()->duration();
        numberedReply(view, param)
            .responseSuccess(QVariantMap{{u"currentSong"_s, player()->currentSong()},
                                         {u"progress"_s, duration > 0 ? player()->position() / duration : 0},
                                         {u"status"_s, statusText()}});
    }
};

// Reads the song and state from the player at the moment of posting, so callers must update their
// fields first.
void announce(const QString& notification) {
    platform::NotificationCenter::defaultCenter().post(notification, nullptr,
                                                       {{u"playlist"_s, player()->playlist()},
                                                        {u"currentSong"_s, player()->currentSong()},
                                                        {u"status"_s, statusText()}});
}

} // namespace

// Passes the engine's events on to the player. It holds a plain reference, so it must not be
// called after its owner is gone.
struct InterimPlayer::Events : tonvale::KWMediaPlayerEventChangedProtocol {
    explicit Events(InterimPlayer& owner) : owner(owner) {}
    void mediaPlayerEventChanged(const tonvale::KWMsgObject& event) override { owner.handle(event); }
    InterimPlayer& owner;
};

InterimPlayer::InterimPlayer() : m_events(std::make_shared<Events>(*this)) {
    m_player.setPlayerDelegate(m_events);
}

// Members go in reverse order of declaration: m_player ends before m_events, so the engine proxy
// never outlasts the player's hold on its delegate.
InterimPlayer::~InterimPlayer() = default;

void InterimPlayer::registerLQShell() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    for (const QString& alias :
         {u"lqcommand://player/play"_s, u"lqcommand://player/pause"_s, u"lqcommand://player/next"_s,
          u"lqcommand://player/previous"_s, u"lqcommand://player/seek"_s})
        manager.registerCommand<PlayerCommands>(alias);
    manager.registerCommand<StatusCommand>(u"lqhybrid://player/status"_s);
    LQHybridEventCenter& events = LQHybridEventCenter::sharedInstance();
    events.registerEventBridge(
        std::make_unique<LQBaseEventBridge>(u"PlayItemChangedEvent"_s, LQPlayItemChangedNotification));
    events.registerEventBridge(std::make_unique<LQBaseEventBridge>(u"PlayerStatusChangedEvent"_s,
                                                                   LQPlayerStatusChangedNotification));
}

void InterimPlayer::playWithSongIds(const QStringList& songIds, const QString& playlist) {
    playWithSongIds(songIds, playlist, 0);
}

void InterimPlayer::playWithSongIds(const QStringList& songIds, const QString& playlist, qsizetype first) {
    // Each choice takes a new number. If call 1 is answered after call 2 was made, it finds
    // m_request at 2 and is dropped, so a slow answer can't replace the newer choice.
    const int request = ++m_request;
    LQHTTPManager::manager().GET(
        u"wexo.nimbara.music.songservice.getsongs"_s, {{u"songIds"_s, songIds}},
        [=, this](const QVariant& data) {
            if (request != m_request)
                return;
            const QVariantList songs = data.toMap().value(u"songs"_s).toList();
            // The old list is untouched up to here, so an empty answer leaves the current song
            // playing.
            if (songs.isEmpty())
                return LQToast::show(unplayable);
            // playAt() has to follow at once, because until then m_index still counts in the old
            // list.
            m_songs = songs;
            m_playlist = playlist;
            // The answer may hold fewer songs than the start index expects: 9 with three songs
            // becomes 2, and a negative index becomes 0.
            playAt(std::clamp<qsizetype>(first, 0, songs.size() - 1));
        },
        [](const LQError& error) { LQToast::show(error.message); });
}

void InterimPlayer::playFiles(const QStringList& paths) {
    if (paths.isEmpty())
        return;
    // Makes an answer that is still on its way from the service count as outdated.
    ++m_request;
    m_songs.clear();
    // Built like the service's entries, so that addressOf() and currentSong() need no second case.
    // The path serves as song id and as address.
    for (const QString& path : paths)
        m_songs << QVariantMap{{u"songId"_s, path},
                               {u"songName"_s, QFileInfo(path).completeBaseName()},
                               {u"listenFiles"_s, QVariantList{QVariantMap{{u"listenFile"_s, path}}}}};
    m_playlist = u"mainlist"_s;
    playAt(0);
}

QString InterimPlayer::addressOf(qsizetype index) const {
    // The index must lie within m_songs. An entry without files gives an empty address.
    const QVariantList files = m_songs[index].toMap().value(u"listenFiles"_s).toList();
    return files.value(0).toMap().value(u"listenFile"_s).toString();
}

void InterimPlayer::playAt(qsizetype index) {
    // Past the end nothing changes. After the last song m_index therefore stays on it, and play()
    // can start it again; before any choice it is -1 and play() does nothing.
    if (index < 0 || index >= m_songs.size())
        return;
    // Set before the announcement, which reads the current song through it.
    m_index = index;
    m_player.playWithUrl(addressOf(index).toStdString(), 1);
    announce(LQPlayItemChangedNotification);
}

void InterimPlayer::play() {
    // A paused song goes on where it was, a playing one is left alone, and in any other state the
    // current song is loaded from its start.
    if (m_player.getPlayStatus() == paused)
        m_player.resume(0);
    else if (m_player.getPlayStatus() != playing)
        playAt(m_index);
}

void InterimPlayer::pause() {
    m_player.pause(0);
}

void InterimPlayer::seek(double ratio) {
    const tonvale::MediaTime whole = m_player.duration();
    // Keeps the engine's own timescale: 0.25 of 240000 at 1000 per second seeks to 60000 at 1000.
    // While the length is unknown the call is ignored.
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
    // Every other engine state counts as stopped, including the time while a song is being opened.
    return state == playing ? Playing : state == paused ? Paused : Stopped;
}

QVariantMap InterimPlayer::currentSong() const {
    if (m_index < 0)
        return {};
    const QVariantMap song = m_songs[m_index].toMap();
    // Renames the service's fields to those that listeners get: "singers" becomes artistName and
    // "length" becomes duration. The id is given under two names.
    return {{u"audioId"_s, song.value(u"songId"_s)},     {u"songId"_s, song.value(u"songId"_s)},
            {u"songName"_s, song.value(u"songName"_s)},  {u"albumLogo"_s, song.value(u"albumLogo"_s)},
            {u"artistName"_s, song.value(u"singers"_s)}, {u"duration"_s, song.value(u"length"_s)}};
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
        // playAt() only hands over the address; the sound is started here, once the engine is
        // ready.
        LQApplicationRuntime::sharedInstance().playerDidStartPlay();
        m_player.start();
        break;
    case message::completed:
        m_player.stop();
        playNext();
        break;
    case message::error:
        // Local songs are told apart by their address: playFiles() stores a path there, while a
        // web address is not an absolute path.
        LQToast::show(unplayable);
        // One damaged file doesn't hold up a folder. Of the service's songs all
        // would fail, one after the other, when it is away.
        if (QDir::isAbsolutePath(addressOf(m_index)))
            playNext();
        break;
    // The three changes share one notification; listeners take the new state from its "status"
    // value.
    case message::playing:
    case message::paused:
    case message::stopped:
        announce(LQPlayerStatusChangedNotification);
        break;
    default:
        break;
    }
}
