/*
 * Lets pages control the interim player and ask for its state. Function commands such as play(),
 * add() and seek() change the player and answer nothing; the three hybrid commands change nothing
 * and answer with its status, queue or mode. They all reach the same player through player(), so a
 * page sees in the answers what earlier commands did. Changes also go out as page events, through
 * the bridges set up in registerInterimCommands().
 */
#include "InterimCommands.h"

#include "Bridge/Command/LQHybridCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "InterimPlayer.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Shell/Command/LQCommandManager.h"

using namespace Qt::StringLiterals;

namespace {

// Looked up anew for each use, so the player has to be in place before the first command runs, not
// before registration. The cast isn't checked: the neighbour must be an InterimPlayer.
InterimPlayer& player() {
    return static_cast<InterimPlayer&>(*Neighbours::all().player);
}

QString text(const QVariantMap& param, const QString& key) {
    return param.value(key).toString();
}

// A missing or unknown mode means RepeatAll. That is why play() calls this only if the page sent a
// mode; otherwise each play would reset it.
void setMode(const QVariantMap& param) {
    const QString mode = text(param, u"mode"_s);
    player().setMode(mode == "RepeatOne"_L1 ? InterimQueue::RepeatOne
                     : mode == "Random"_L1  ? InterimQueue::Random
                                            : InterimQueue::RepeatAll);
}

// Takes the first that applies: local songs from "audioIds", a list of "songIds", a "songId"
// already in the queue, a "songId" from elsewhere, an "index" in the queue, and last a plain play.
// Local ids that aren't found are skipped; only if none is found does the rest count.
void play(const QVariantMap& param) {
    if (param.contains(u"mode"_s))
        setMode(param);
    const QString ids = text(param, u"songIds"_s), song = text(param, u"songId"_s);
    LQSongs local;
    for (const QString& id : text(param, u"audioIds"_s).split(u','))
        if (const auto found = LQLocalMusic::localSongByAudioId(id.toLongLong()))
            local << found;
    // Compares pointers, so the library must give the same object for an id both times.
    const auto first =
        std::ranges::find(local, LQLocalMusic::localSongByAudioId(param.value(u"audioId"_s).toLongLong()));
    // Brings the chosen song to the front and keeps the order around it: 1, 2, 3 with 2 chosen
    // becomes 2, 3, 1. If it isn't in the list, the order stays.
    std::rotate(local.begin(), first == local.end() ? local.begin() : first, local.end());
    if (!local.isEmpty())
        player().playSongs(local);
    else if (!ids.isEmpty())
        player().playWithSongIds(ids.split(u','), text(param, u"playlist"_s), song.toLongLong(),
                                 param.value(u"index"_s).toInt());
    else if (const qsizetype index = player().queue().indexOf(song.toLongLong()); index >= 0)
        player().playAt(index);
    else if (!song.isEmpty())
        player().playWithSongIds({song}, player().playlist());
    else if (param.contains(u"index"_s))
        player().playAt(param[u"index"_s].toInt());
    else
        player().play();
}

// With an empty queue this is the same as play(), whatever the position. Otherwise both position
// and ids are needed, or nothing happens. " Next " counts as "next", and a position other than
// "next" or "tail" means Instead.
void add(const QVariantMap& param) {
    const QString position = text(param, u"position"_s).trimmed().toLower(), ids = text(param, u"songIds"_s);
    if (player().queue().songs().isEmpty())
        play(param);
    else if (!position.isEmpty() && !ids.isEmpty())
        player().addSongIds(ids.split(u','), position == "next"_L1   ? InterimQueue::Next
                                             : position == "tail"_L1 ? InterimQueue::Tail
                                                                     : InterimQueue::Instead);
}

void seek(const QVariantMap& param) {
    bool isNumber = false;
    const double progress = param.value(u"progress"_s).toDouble(&isNumber);
    // The progress is a share of the song, so 0.5 is its middle. Missing or unreadable values and
    // those outside 0 to 1 are ignored, and NaN fails the comparisons.
    if (isNumber && progress >= 0 && progress <= 1)
        player().seek(progress);
}

class PlayerCommands : public LQFunctionRouteCommand {
public:
    PlayerCommands()
        : LQFunctionRouteCommand(u"lqcommand"_s,
                                 {{u"player/play"_s, play},
                                  {u"player/pause"_s, [](const QVariantMap&) { player().pause(); }},
                                  {u"player/next"_s, [](const QVariantMap&) { player().playNext(); }},
                                  {u"player/previous"_s, [](const QVariantMap&) { player().playPrevious(); }},
                                  {u"player/seek"_s, seek},
                                  {u"playlist/add"_s, add},
                                  {u"playlist/setMode"_s, setMode}}) {}
};

class StatusCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        // Read once, so that the test and the division use the same value. At 30 of 120 the
        // progress is 0.25; while there is no duration it is 0, not a division by zero.
        const double duration = player().duration();
        numberedReply(view, param)
            .responseSuccess(QVariantMap{{u"currentSong"_s, InterimPlayer::summary(player().currentSong())},
                                         {u"progress"_s, duration > 0 ? player().position() / duration : 0},
                                         {u"status"_s, player().statusText()}});
    }
};

class PlaylistCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        const QString playlist = text(param, u"playlist"_s);
        QVariantList songs;
        // The player has a single queue. Asking for a playlist other than the one it plays
        // succeeds with an empty list.
        if (playlist == player().playlist())
            for (const auto& song : player().queue().songs())
                songs << InterimPlayer::summary(song);
        numberedReply(view, param)
            .responseSuccess(QVariantMap{{u"playlist"_s, playlist}, {u"list"_s, songs}});
    }
};

class ModeCommand : public LQBaseHybridCommand {
    void exec(PontelWebView& view, const QVariantMap& param) override {
        // The name is handed back as it came; the mode is the player's, whichever playlist was
        // asked for.
        numberedReply(view, param)
            .responseSuccess(
                QVariantMap{{u"playlist"_s, text(param, u"playlist"_s)}, {u"mode"_s, player().modeText()}});
    }
};

} // namespace

void registerInterimCommands() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommands<PlayerCommands>();
    manager.registerCommand<StatusCommand>(u"lqhybrid://player/status"_s);
    manager.registerCommand<PlaylistCommand>(u"lqhybrid://playlist/get"_s);
    manager.registerCommand<ModeCommand>(u"lqhybrid://playlist/getMode"_s);

    for (const auto& [event, notification] :
         {std::pair{u"PlayItemChangedEvent"_s, LQPlayItemChangedNotification},
          std::pair{u"PlayerStatusChangedEvent"_s, LQPlayerStatusChangedNotification},
          std::pair{u"PlayModeChangedEvent"_s, LQPlayModeChangedEventNotification}})
        LQHybridEventCenter::sharedInstance().registerEventBridge(
            std::make_unique<LQBaseEventBridge>(event, notification));
}
