/*
 * Lets hosted pages and callers in the client use the song lists, and spreads word of what has
 * changed. Command objects read their ids as text, call the one service and answer from its
 * completion, so an answer may come after invoke() has returned. In the other direction,
 * postChange() is handed the answers to API calls, looks the call up in a table and posts a
 * notification, which an event bridge carries on as an event. registerLQShell() ties these pieces
 * together and has to run before any of them takes effect.
 */
#include "Bridge/Command/LQApiCommand.h"
#include "Bridge/Event/LQHybridEventCenter.h"
#include "LQSongCollectService.h"
#include "Shell/Command/LQCommandManager.h"
#include "Shell/LQCommandURL.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

LQSongCollectService& lists() {
    return LQSongCollectService::globalService();
}

QVariantMap succeeded(bool yes) {
    return {{u"succeed"_s, yes}};
}

QVariantMap errorMessage(const QString& text) {
    return {{u"errorMessage"_s, text}};
}

// Text that is no number becomes 0 and keeps its place: "12,x,7" gives 12, 0, 7, and an empty text
// gives a single 0. A caller that has no use for the 0 must drop it.
QList<qint64> numbers(const QString& ids) {
    QList<qint64> result;
    for (const QString& id : ids.split(u','))
        result << id.toLongLong();
    return result;
}

const QString idsMissing = u"Required parameter 'ids'!"_s;

class LQSongFavoriteCommand : public LQTicketHybridCommand { // ids (one), quiet
    void invoke(const QVariantMap& param, Answer success, Answer failure) override {
        const QString ids = param.value(u"ids"_s).toString();
        if (ids.isEmpty())
            return failure(errorMessage(idsMissing));
        // toLongLong() would read "12,7" as 0, so a list has to be refused before the conversion.
        if (ids.contains(u','))
            return failure(errorMessage(u"Supports favorite a single song only."_s));
        // A refusal by the service or a cancelled sign-in is still an answer to `success`, with
        // "succeed" false. `failure` is kept for unusable parameters.
        lists().setFavorite(true, {ids.toLongLong()}, LQFlag(param.value(u"quiet"_s)),
                            [success](bool yes) { success(succeeded(yes)); });
    }
};

class LQSongUnfavoriteCommand : public LQTicketHybridCommand { // ids
    void invoke(const QVariantMap& param, Answer success, Answer failure) override {
        const QString ids = param.value(u"ids"_s).toString();
        if (ids.isEmpty())
            return failure(errorMessage(idsMissing));
        lists().setFavorite(false, numbers(ids), false, [success](bool yes) { success(succeeded(yes)); });
    }
};

// Which of the songs are favourites; without ids, all that are.
class LQSongFavoriteIdsCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap& param, Answer success, Answer) override {
        // Without a value this asks for all favourites; an empty list asks about no song at all.
        std::optional<QList<qint64>> ids;
        if (param.contains(u"ids"_s)) {
            ids = numbers(param[u"ids"_s].toString());
            // An empty "ids" arrives here as a single 0. Removing it leaves a list that is present
            // but empty, so the request doesn't turn into one for all favourites.
            ids->removeIf([](qint64 id) { return id <= 0; });
        }
        lists().fetchFavoriteSongIds(ids, [success](const QList<qint64>& favorites) {
            success(QVariantMap{{u"ids"_s, QVariantList(favorites.begin(), favorites.end())}});
        });
    }
};

// "songIds" (separated by ","), "collectId", and for callers in the client
// "callback", an LQSongCollectService::Completion.
class LQSongCollectCommand : public LQFunctionRouteCommand {
public:
    // Empty parts are skipped, so "5,,7" adds two songs and an empty text none. Ids stay text
    // here, as addSongs() takes them. Without "callback" the conversion gives an empty function,
    // which the service accepts as no completion.
    LQSongCollectCommand()
        : LQFunctionRouteCommand(u"lqcommand"_s,
                                 {{u"song/addToCollect"_s, [](const QVariantMap& param) {
                                       lists().addSongs(
                                           param[u"songIds"_s].toString().split(u',', Qt::SkipEmptyParts),
                                           param[u"collectId"_s].toString(),
                                           param[u"callback"_s].value<LQSongCollectService::Completion>());
                                   }}}) {}
    bool accessNeedAuthority() const override { return true; }
};

// All favourite songs, as one text.
class LQFavoritesGetSongsCommand : public LQTicketHybridCommand {
    void invoke(const QVariantMap&, Answer success, Answer) override {
        // The {} is an optional without a value, hence all favourites. Songs 8 and 3 are answered
        // as the text "8,3", where song/getFavoriteIds gives a list of numbers.
        lists().fetchFavoriteSongIds({}, [success](const QList<qint64>& ids) {
            QStringList texts;
            for (const qint64 id : ids)
                texts << QString::number(id);
            success(QVariantMap{{u"ids"_s, texts.join(u',')}});
        });
    }
};

enum class From { Parameters, Data };

// What a successful call has changed.
struct Change {
    QString api;
    bool prefix;    // also APIs that only begin with the name
    // Where this is false, postChange() also takes title and logo from the request.
    bool mayRefuse; // the answer says under "status" whether anything changed
    QString notification;
    // The id of a new list is known only from the answer; the other entries find theirs in the
    // request.
    From idFrom;
    QString idKey;
    QString type;
    QString action;
    bool favorite;
};

// The first match wins. No name here begins with another one, so the order is free; if one ever
// does, the longer name must stand before a shorter one that has `prefix` set.
const std::vector<Change>& changes() {
    static const QString lists = LQUserCollectDidChangeNotification,
                         albums = LQFavoriteAlbumDidChangeNotification, collect = u"collect"_s,
                         album = u"album"_s;
    static const std::vector<Change> table{
        {u"wexo.nimbara.fav.collectfavoriteservice.unfavoritecollect"_s, true, true, lists, From::Parameters,
         u"collectId"_s, collect, u"unfavorite"_s, false},
        {u"wexo.nimbara.fav.collectfavoriteservice.favoritecollect"_s, true, true, lists, From::Parameters,
         u"collectId"_s, collect, u"favorite"_s, true},
        {u"wexo.nimbara.music.list.collectservice.createcollect"_s, true, false, lists, From::Data,
         u"listId"_s, collect, u"create"_s, true},
        {u"wexo.nimbara.music.list.collectservice.updatecollect"_s, true, false, lists, From::Parameters,
         u"listId"_s, collect, u"update"_s, true},
        {u"wexo.nimbara.fav.albumfavoriteservice.unfavoritealbum"_s, false, true, albums, From::Parameters,
         u"albumId"_s, album, u"unfavorite"_s, false},
        {u"wexo.nimbara.fav.albumfavoriteservice.favoritealbum"_s, false, true, albums, From::Parameters,
         u"albumId"_s, album, u"favorite"_s, true},
    };
    return table;
}

// Turns one API answer into at most one notification. `parameters` are those of the request,
// `data` is what came back. Names are compared with regard to case, so `api` must come in lower
// case to match.
void postChange(const QString& api, const QVariantMap& parameters, const QVariantMap& data) {
    auto& center = platform::NotificationCenter::defaultCenter();
    // Stands apart from the table because its answer reports under "success" instead of "status",
    // and its notification carries nothing but the list's id.
    if (api == "wexo.nimbara.music.list.collectservice.addsongs"_L1) {
        if (LQFlag(data.value(u"success"_s)) && parameters.contains(u"listId"_s))
            center.post(LQCollectSongsDidChangeNotification, nullptr,
                        {{u"collectId"_s, parameters[u"listId"_s]}});
        return;
    }
    const auto change = std::ranges::find_if(changes(), [&](const Change& candidate) {
        return candidate.prefix ? api.startsWith(candidate.api) : api == candidate.api;
    });
    // The test for end() has to come first, since the second half reads the entry. An answer
    // without "status" counts as refused where the entry may refuse.
    if (change == changes().end() || (change->mayRefuse && !LQFlag(data.value(u"status"_s))))
        return;
    // The key may be missing on either side; value() then gives an invalid QVariant and nothing is
    // posted, as receivers could not tell which list or album is meant.
    const QVariant id = (change->idFrom == From::Data ? data : parameters).value(change->idKey);
    if (!id.isValid())
        return;
    const bool named = !change->mayRefuse; // created and updated lists come with a title
    // Title and logo are those the caller sent, so an update that leaves the title out posts an
    // empty one. "favorite" is the number 1 or 0, not a bool.
    center.post(change->notification, nullptr,
                {{u"id"_s, id},
                 {u"type"_s, change->type},
                 {u"action"_s, change->action},
                 {u"title"_s, named ? parameters.value(u"title"_s).toString() : u""_s},
                 {u"logo"_s, named ? parameters.value(u"logo"_s).toString() : u""_s},
                 {u"favorite"_s, int(change->favorite)}});
}

} // namespace

// LQSongCollectCommand is registered without an address because its constructor names its own
// route; the others get theirs here.
void LQSongCollectService::registerLQShell() {
    LQCommandManager& manager = LQCommandManager::sharedInstance();
    manager.registerCommands<LQSongCollectCommand>();
    manager.registerCommand<LQFavoritesGetSongsCommand>(u"lqhybrid://favorites/songs"_s);
    manager.registerCommand<LQSongFavoriteCommand>(u"lqhybrid://song/favorite"_s);
    manager.registerCommand<LQSongUnfavoriteCommand>(u"lqhybrid://song/unfavorite"_s);
    manager.registerCommand<LQSongFavoriteIdsCommand>(u"lqhybrid://song/getFavoriteIds"_s);
    // Each pair joins the event's name to the notification that sets it off. The first
    // notification comes from the service itself, the other three are posted by postChange().
    for (const auto& [event, notification] :
         {std::pair{u"SongFavoriteChangedEvent"_s, LQFavoriteSongDidChangeNotification},
          std::pair{u"AlbumFavoriteChangedEvent"_s, LQFavoriteAlbumDidChangeNotification},
          std::pair{u"CollectFavoriteChangedEvent"_s, LQUserCollectDidChangeNotification},
          std::pair{u"CollectSongsChangedEvent"_s, LQCollectSongsDidChangeNotification}})
        LQHybridEventCenter::sharedInstance().registerEventBridge(
            std::make_unique<LQBaseEventBridge>(event, notification));
    LQApiCommand::observeAnswers(postChange);
}
