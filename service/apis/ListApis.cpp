#include "Apis.h"

#include <ranges>

// Song lists: the editors' and the users' own.
namespace service {
namespace {

QJsonObject ownRecord(const ApiCall& call, int id, const SongList& list) {
    return {{"listId", id},
            {"collectName", list.name},
            {"collectLogo", list.logo.isEmpty() ? call.records.cover(id) : list.logo},
            {"songCount", int(list.songs.size())}};
}

// What a list is, and its songs.
std::pair<QJsonObject, std::vector<int>> listOf(const ApiCall& call) {
    const int id = call.integer("listId");
    if (const auto own = call.user.lists.find(id); own != call.user.lists.end())
        return {ownRecord(call, id, own->second), own->second.songs};
    if (const EditorsList* const list = find(editorsLists(), id))
        return {call.records.list(*list), list->songs};
    return {};
}

} // namespace

void addListApis(Apis& apis) {
    const std::string service = "nimbara.music.list.collectservice.";
    apis.add(service + "getcollects", [](const ApiCall& call) {
        QJsonArray lists;
        for (const EditorsList& list : editorsLists())
            lists.append(call.records.list(list));
        return QJsonObject{{"collects", lists}};
    });
    apis.add(service + "getcollectbyuser", [](const ApiCall& call) {
        QJsonArray lists;
        for (const auto& [id, list] : std::views::reverse(call.user.lists)) // the newest first
            lists.append(ownRecord(call, id, list));
        return QJsonObject{{"collects", lists}};
    });
    apis.add(service + "getcollectdetail", [](const ApiCall& call) {
        auto [detail, songs] = listOf(call);
        detail["allSongs"] = call.records.songs(songs);
        return QJsonObject{{"collectDetail", detail}};
    });
    apis.add(service + "getcollectsongs", [](const ApiCall& call) {
        return QJsonObject{{"songs", call.records.songs(listOf(call).second)}};
    });
    apis.add(service + "createcollect", [](const ApiCall& call) {
        call.needVerifiedUser();
        const int id = call.users.nextList++;
        call.user.lists[id] = {call.text("title"), call.text("logo"), {}};
        return QJsonObject{{"listId", id}};
    });
    apis.add(service + "updatecollect", [](const ApiCall& call) {
        if (const auto list = call.user.lists.find(call.integer("listId")); list != call.user.lists.end()) {
            list->second.name = call.model["title"].toString(list->second.name);
            list->second.logo = call.model["logo"].toString(list->second.logo);
        }
        return QJsonObject();
    });
    apis.add(service + "deletecollect", [](const ApiCall& call) {
        for (const int id : call.integers("listIds"))
            call.user.lists.erase(id);
        return QJsonObject();
    });
    apis.add(service + "addsongs", [](const ApiCall& call) {
        const auto list = call.user.lists.find(call.integer("listId"));
        if (list == call.user.lists.end())
            return QJsonObject{{"success", false}};
        std::vector<int>& songs = list->second.songs;
        for (const int id : call.integers("songIds")) {
            if (std::ranges::find(songs, id) == songs.end())
                songs.push_back(id);
        }
        return QJsonObject{{"success", true}};
    });
}

} // namespace service
