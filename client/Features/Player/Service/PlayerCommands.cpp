/*
 * Maps command routes with text parameters to calls on the player service and the playlists. Each
 * handler reads what it needs from the parameter map; the keys that are present decide what is
 * done. Playing goes through the service, while adding songs and setting a mode work on a playlist
 * directly. An addition first passes through whenChosen(), so that it meets the queue that the
 * latest choice leaves behind.
 */
#include "PlayerCommands.h"

#include "LQPlayerService.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Shell/Command/LQCommandManager.h"
#include "SongAuthorization.h"
#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

namespace {

// Asked for anew by each command rather than kept, because a newly constructed service takes over
// as the shared one.
LQPlayerService& player() {
    return LQPlayerService::sharedInstance();
}

LQPlaylistManager& lists() {
    return LQPlaylistManager::sharedInstance();
}

// "12,,34" gives "12" and "34"; a missing key gives an empty list.
QStringList identifiers(const QVariantMap& param, const QString& key) {
    return param.value(key).toString().split(u',', Qt::SkipEmptyParts);
}

void setMode(const QVariantMap& param) {
    // A named list is changed even if it isn't the active one; a name that finds no list changes
    // nothing.
    const auto list = param.contains(u"playlist"_s) ? lists().listById(param[u"playlist"_s].toString())
                                                    : lists().activeList();
    if (list)
        list->setPlayMode(param.value(u"mode"_s).toString());
}

// Of the song to begin with. Pages that name it by a number rather than a text
// want the list from where its mode begins.
std::optional<qsizetype> firstIndex(const QVariantMap& param, const QStringList& ids, const QString& idKey) {
    // The identifier outranks "index": with "5,7,9" and the text "7" the result is 1. One that
    // isn't among the ids gives no index, even if "index" is there too.
    if (const QVariant id = param.value(idKey); id.isValid()) {
        const qsizetype index = id.typeId() == QMetaType::QString ? ids.indexOf(id.toString()) : -1;
        return index < 0 ? std::nullopt : std::optional(index);
    }
    const QVariant index = param.value(u"index"_s);
    return index.isValid() ? std::optional<qsizetype>(index.toLongLong()) : std::nullopt;
}

void play(const QVariantMap& param) {
    // Has to come before the songs are handed over: without an index, playing begins where the
    // list's mode begins.
    if (param.contains(u"mode"_s))
        setMode(param);
    const QString playlist = param.value(u"playlist"_s).toString();
    // A whole list needs both its name and its songs. A name alone falls through to the single
    // song, the index or plain playing, all of which concern the active list.
    if (param.contains(u"playlist"_s) && param.contains(u"audioIds"_s)) {
        const QStringList ids = identifiers(param, u"audioIds"_s);
        player().playWithAudioIds(ids, playlist, firstIndex(param, ids, u"audioId"_s));
    } else if (param.contains(u"playlist"_s) && param.contains(u"songIds"_s)) {
        const QStringList ids = identifiers(param, u"songIds"_s);
        player().playWithSongIds(ids, playlist, firstIndex(param, ids, u"songId"_s));
    } else if (param.contains(u"songId"_s)) {
        player().playWithSongId(param[u"songId"_s].toLongLong());
    } else if (param.contains(u"audioId"_s)) {
        player().playWithAudioId(param[u"audioId"_s].toLongLong());
    } else if (param.contains(u"index"_s)) {
        player().play(param[u"index"_s].toLongLong());
    } else {
        player().play();
    }
}

void seek(const QVariantMap& param) {
    if (param.contains(u"progress"_s))
        player().seek(param[u"progress"_s].toDouble()); // text without a number is the beginning
}

void sayAdded(qint64 count) {
    LQToast::show(count > 0 ? u"已经添加%1首歌曲"_s.arg(count) : u"没有可以添加的歌曲"_s);
}

void add(const QVariantMap& param) {
    const auto active = lists().activeList();
    if (active->type() == LQSongPlaylist::Radio)
        return LQToast::show(u"电台模式不支持列表编辑"_s);
    const QString playlist = param.value(u"playlist"_s, u"mainlist"_s).toString();
    // Adding to an empty active list starts it at once, whatever "position" says. The list must be
    // prepared, since a count of zero before that doesn't prove it empty.
    if (active->identifier() == playlist && !active->numberOfItems() && active->isPrepared()) {
        // The name may have come from the default above, and play() takes the songs as a list only
        // if the key is present.
        QVariantMap whole = param;
        whole[u"playlist"_s] = playlist;
        return play(whole);
    }
    const QString position = param.value(u"position"_s).toString().trimmed().toLower();
    const auto list = lists().listById(playlist);
    if (position.isEmpty() || !list)
        return;
    // Any other text that isn't empty means Replace, so a misspelt position replaces rather than
    // appends.
    const auto option = position == "next"_L1   ? LQSongPlaylist::Next
                        : position == "tail"_L1 ? LQSongPlaylist::Tail
                                                : LQSongPlaylist::Replace;
    const auto numbers = [&](const QString& key) {
        QList<qint64> result;
        for (const QString& id : identifiers(param, key))
            result << id.toLongLong();
        return result;
    };
    const QList<qint64> songIds = numbers(u"songIds"_s);
    // Audio ids count only when there are no song ids; with neither, nothing is added and no
    // message appears.
    if (songIds.isEmpty()) {
        if (const QList<qint64> audioIds = numbers(u"audioIds"_s); !audioIds.isEmpty())
            list->addAudioIdArray(audioIds, option, sayAdded);
    } else if (songIds.size() > 1) {
        list->addSongIdArray(songIds, option, sayAdded);
    } else {
        // Of a single song the listener is told why it can't be had.
        SongAuthorization::authorize(songIds[0], LQQualityLossless, true, [=](const auto&, bool isAllowed) {
            // A refusal adds nothing. The list, option and ids are captured by value, so the
            // answer doesn't depend on the locals of add().
            if (isAllowed)
                list->addSongIdArray(songIds, option, sayAdded);
        });
    }
}

class Commands : public LQFunctionRouteCommand {
public:
    // The lambda for "playlist/add" copies its parameters, because whenChosen() may run the step
    // after the command has returned.
    Commands()
        : LQFunctionRouteCommand(
              u"lqcommand"_s,
              {{u"player/play"_s, play},
               {u"player/pause"_s, [](const auto&) { player().pause(); }},
               {u"player/next"_s, [](const auto&) { player().playNext(); }},
               {u"player/previous"_s, [](const auto&) { player().playPrevious(); }},
               {u"player/seek"_s, seek},
               {u"playlist/add"_s, [](const auto& param) { player().whenChosen([=] { add(param); }); }},
               {u"playlist/setMode"_s, setMode},
               {u"radio/guess"_s, [](const auto&) { player().radioGuess(); }},
               {u"radio/private"_s, [](const auto&) { player().radioPrivate(); }},
               {u"radio/different"_s, [](const auto&) { player().radioDifferent(); }},
               {u"radio/artist"_s,
                [](const auto& param) { player().radioArtist(param.value(u"id"_s).toLongLong()); }},
               {u"radio/similarSong"_s,
                [](const auto& param) { player().radioSimilarSongs(param.value(u"id"_s).toLongLong()); }}}) {}
};

} // namespace

// The command manager gets the type, not an object, so Commands has to stay default constructible.
void registerPlayerCommands() {
    LQCommandManager::sharedInstance().registerCommands<Commands>();
}
