#include "Apis.h"

// Songs, albums and lists that a user likes.
namespace service {
namespace {

constexpr int songType = 1; // of several objects at once

QJsonObject setFavoriteSongs(const ApiCall& call, const std::vector<int>& songIds, bool favorite) {
    call.needVerifiedUser();
    for (const int id : songIds)
        call.user.setFavorite(id, favorite);
    return {{"status", true}};
}

QJsonObject setMember(std::set<int>& set, int id, bool member) {
    if (member)
        set.insert(id);
    else
        set.erase(id);
    return {{"status", true}};
}

// What changed since the client last asked.
QJsonObject changesSince(const ApiCall& call) {
    constexpr int add = 1, remove = 2;
    const auto& changes = call.user.favoriteChanges;
    const int count = int(changes.size()), first = std::clamp(call.integer("usn"), 0, count);
    const int end = std::min(first + std::max(call.integer("limit"), 1), count);
    QJsonArray list;
    for (int index = first; index < end; ++index)
        list.append(
            QJsonObject{{"op", changes[index].added ? add : remove}, {"songId", changes[index].songId}});
    return {{"list", list}, {"maxUsn", end}, {"eof", end == count}};
}

} // namespace

void addFavoriteApis(Apis& apis) {
    apis.add("nimbara.fav.songfavoriteservice.getfavoritesongs", [](const ApiCall& call) {
        return QJsonObject{{"songs", call.records.songs(call.user.favoriteSongs)}};
    });
    apis.add("nimbara.fav.songfavoriteservice.syncsongs", changesSince);
    // Not for the radio again.
    apis.add("nimbara.fav.songfavoriteservice.unlikesong", [](const ApiCall&) {
        return QJsonObject{{"status", true}};
    });
    apis.add("nimbara.fav.favoriteservice.getfavorites", [](const ApiCall& call) {
        QJsonArray lists;
        for (const int id : call.user.favoriteLists)
            lists.append(call.records.list(*find(editorsLists(), id)));
        return QJsonObject{{"collects", lists}};
    });
    for (const bool favorite : {true, false}) {
        const std::string verb = favorite ? "favorite" : "unfavorite";
        apis.add("nimbara.fav.songfavoriteservice." + verb + "song", [favorite](const ApiCall& call) {
            return setFavoriteSongs(call, {call.integer("songId")}, favorite);
        });
        apis.add("nimbara.fav.favoriteservice." + verb, [favorite](const ApiCall& call) {
            if (call.integer("type") != songType)
                return QJsonObject{{"status", false}};
            return setFavoriteSongs(call, call.integers("objectIds"), favorite);
        });
        apis.add("nimbara.fav.albumfavoriteservice." + verb + "album", [favorite](const ApiCall& call) {
            return setMember(call.user.favoriteAlbums, call.integer("albumId"), favorite);
        });
        apis.add("nimbara.fav.collectfavoriteservice." + verb + "collect", [favorite](const ApiCall& call) {
            const int id = call.integer("collectId");
            return find(editorsLists(), id) ? setMember(call.user.favoriteLists, id, favorite)
                                            : QJsonObject{{"status", false}};
        });
    }
}

} // namespace service
