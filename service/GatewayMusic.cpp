#include "GatewayMusic.h"

#include "Catalogue.h"
#include "Gateway.h"
#include "GatewayFavorites.h"
#include "GatewayPages.h"
#include "GatewaySearch.h"
#include "MusicRecords.h"

#include <QDateTime>
#include <QJsonArray>

#include <algorithm>
#include <set>

namespace service {
namespace {

struct SongList {
    QString name;
    QString logo;
    std::vector<int> songs;
};

struct Library {
    std::mutex mutex;
    std::map<int, SongList> lists{{501, {"我的歌单", {}, {1001, 1006, 1010, 1021}}}};
    std::set<int> editorsLists{601}; // favourites too
    int nextList = 502;
    std::set<int> albums; // likewise
};

std::vector<int> integers(const QJsonValue& value) {
    std::vector<int> numbers;
    for (const QJsonValue& element : value.toArray())
        numbers.push_back(element.toVariant().toInt());
    return numbers;
}

// Pages send identifiers as numbers or texts.
int integer(const QJsonObject& model, const char* name) {
    return model[QLatin1String(name)].toVariant().toInt();
}

} // namespace

void addMusicApis(Gateway& gateway, const std::string& baseUrl) {
    const MusicRecords records{QString::fromStdString(baseUrl)};
    addPageApis(gateway, records);
    addSearchApis(gateway, records);
    addFavoriteApis(gateway, records);
    const auto library = std::make_shared<Library>();
    using Answer = std::function<QJsonValue(const QJsonObject& model)>;
    const auto add = [&](const char* api, Answer answer) {
        gateway.setHandler(std::string("wexo.nimbara.") + api, [library, answer](const GatewayCall& call) {
            const std::lock_guard lock(library->mutex);
            return GatewayAnswer::success(answer(call.model));
        });
    };
    const auto ownRecord = [records](int id, const SongList& list) {
        return QJsonObject{{"listId", id},
                           {"collectName", list.name},
                           {"collectLogo", list.logo.isEmpty() ? records.cover(id) : list.logo},
                           {"songCount", int(list.songs.size())}};
    };
    // A list of the user, or of the editors: what it is, and its songs.
    const auto listOf = [library, records, ownRecord](const QJsonObject& model) {
        const int id = integer(model, "listId");
        if (const auto own = library->lists.find(id); own != library->lists.end())
            return std::pair(ownRecord(id, own->second), own->second.songs);
        const EditorsList* const list = find(editorsLists(), id);
        return list ? std::pair(records.list(*list), list->songs)
                    : std::pair(QJsonObject(), std::vector<int>());
    };

    add("music.songservice.getsongs", [records](const QJsonObject& model) {
        return QJsonObject{{"songs", records.songs(integers(model["songIds"]))}};
    });
    add("music.albumservice.getalbumdetail", [records](const QJsonObject& model) {
        const int id = integer(model, "albumId");
        QJsonArray list;
        for (const Song& song : songs()) {
            if (song.albumId == id)
                list.append(records.song(song));
        }
        const Album* const album = find(albums(), id);
        return QJsonObject{{"albumDetail", album ? records.album(*album) : QJsonObject()}, {"songs", list}};
    });
    add("music.billboardservice.getbillboarddetail", [records](const QJsonObject& model) {
        const Chart* const chart = find(charts(), integer(model, "billboardId"));
        return QJsonObject{{"items", records.songs((chart ? *chart : charts().front()).songs)}};
    });

    add("music.list.collectservice.getcollectbyuser", [library, ownRecord](const QJsonObject&) {
        QJsonArray lists;
        for (const auto& [id, list] : library->lists)
            lists.append(ownRecord(id, list));
        return QJsonObject{{"collects", lists}};
    });
    add("fav.favoriteservice.getfavorites", [library, records](const QJsonObject&) {
        QJsonArray lists;
        for (const int id : library->editorsLists)
            lists.append(records.list(*find(editorsLists(), id)));
        return QJsonObject{{"collects", lists}};
    });
    add("music.list.collectservice.getcollectdetail", [listOf](const QJsonObject& model) {
        auto [detail, songs] = listOf(model);
        QJsonArray ids;
        for (const int id : songs)
            ids.append(id);
        detail["allSongs"] = ids;
        return QJsonObject{{"collectDetail", detail}};
    });
    add("music.list.collectservice.getcollectsongs", [listOf, records](const QJsonObject& model) {
        return QJsonObject{{"songs", records.songs(listOf(model).second)}};
    });
    add("music.list.collectservice.createcollect", [library](const QJsonObject& model) {
        const int id = library->nextList++;
        library->lists[id] = {model["title"].toString(), model["logo"].toString(), {}};
        return QJsonObject{{"listId", id}};
    });
    add("music.list.collectservice.updatecollect", [library](const QJsonObject& model) {
        if (const auto list = library->lists.find(integer(model, "listId")); list != library->lists.end()) {
            list->second.name = model["title"].toString(list->second.name);
            list->second.logo = model["logo"].toString(list->second.logo);
        }
        return QJsonObject();
    });
    add("music.list.collectservice.deletecollect", [library](const QJsonObject& model) {
        for (const int id : integers(model["listIds"]))
            library->lists.erase(id);
        return QJsonObject();
    });
    add("music.list.collectservice.addsongs", [library](const QJsonObject& model) {
        const auto list = library->lists.find(integer(model, "listId"));
        if (list == library->lists.end())
            return QJsonObject{{"success", false}};
        for (const int id : integers(model["songIds"]))
            list->second.songs.push_back(id);
        return QJsonObject{{"success", true}};
    });

    const auto addMark = [&](const char* api, std::set<int> Library::*marks, const char* idName,
                             bool marked) {
        add(api, [library, marks, idName, marked](const QJsonObject& model) {
            const int id = integer(model, idName);
            if (marked)
                ((*library).*marks).insert(id);
            else
                ((*library).*marks).erase(id);
            return QJsonObject{{"status", true}};
        });
    };
    addMark("fav.albumfavoriteservice.favoritealbum", &Library::albums, "albumId", true);
    addMark("fav.albumfavoriteservice.unfavoritealbum", &Library::albums, "albumId", false);
    add("fav.collectfavoriteservice.favoritecollect", [library](const QJsonObject& model) {
        const int id = integer(model, "collectId");
        const bool known = find(editorsLists(), id);
        if (known)
            library->editorsLists.insert(id);
        return QJsonObject{{"status", known}};
    });
    add("fav.collectfavoriteservice.unfavoritecollect", [library](const QJsonObject& model) {
        library->editorsLists.erase(integer(model, "collectId"));
        return QJsonObject{{"status", true}};
    });

    // These two answer beside the usual place.
    gateway.setHandler("wexo.common.gettimestamp", [](const GatewayCall&) {
        return GatewayAnswer{{"SUCCESS::ok"}, {{"t", QString::number(QDateTime::currentMSecsSinceEpoch())}}};
    });
    gateway.setHandler("wexo.sys.newdeviceid", [](const GatewayCall&) {
        return GatewayAnswer{{"SUCCESS::ok"}, {{"device_id", "development-device"}}};
    });

    add("recommend.uploadservice.jsuploadauthinfo", [](const QJsonObject&) {
        return QJsonObject{{"authInfo", QJsonObject{{"fileDir", "pictures/"},
                                                    {"policy", "development"},
                                                    {"accessId", "development"},
                                                    {"signature", "development"}}}};
    });
}

} // namespace service
