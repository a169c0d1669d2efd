#include "GatewayMusic.h"

#include "Catalogue.h"
#include "Gateway.h"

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
    std::map<int, SongList> othersLists{{601, {"雨天", {}, {1002, 1003, 1018, 1022, 1023}}}};
    int nextList = 502;
    std::set<int> songs{1005, 1017}; // favourites
    std::set<int> albums;
};

template <class T>
const T* find(std::span<const T> items, int id) {
    const auto found = std::find_if(items.begin(), items.end(), [&](const T& item) { return item.id == id; });
    return found == items.end() ? nullptr : &*found;
}

QString text(std::string_view view) {
    return QString::fromUtf8(view.data(), qsizetype(view.size()));
}

QString url(const std::string& baseUrl, const QString& path) {
    return QString::fromStdString(baseUrl) + path;
}

// A song as the gateway describes it: names, the address to listen to it, and
// what each quality may be used for (here everything, by everyone).
QJsonObject songRecord(const Song& song, const std::string& baseUrl) {
    const Album& album = *find(albums(), song.albumId);
    const Artist& artist = *find(artists(), album.artistId);
    const QJsonArray allowed{QJsonObject{{"purpose", 1}, {"upgradeRole", 0}},
                             QJsonObject{{"purpose", 2}, {"upgradeRole", 0}}};
    const QString audio = url(baseUrl, QString("/audio/%1.mp3").arg(song.id));
    const auto tomorrow = double(QDateTime::currentMSecsSinceEpoch() + 24 * 3600 * 1000);
    QJsonArray files;
    QJsonArray rights;
    for (const char* quality : {"l", "h"}) {
        files.append(QJsonObject{
            {"listenFile", audio}, {"quality", quality}, {"expire", tomorrow}, {"format", "mp3"}});
        rights.append(QJsonObject{{"quality", quality}, {"isExist", true}, {"operationVOs", allowed}});
    }
    return {
        {"songId", song.id},
        {"songName", text(song.name)},
        {"length", song.seconds * 1000},
        {"singers", text(artist.name)},
        {"singerVOs", QJsonArray{QJsonObject{{"artistId", artist.id}, {"artistName", text(artist.name)}}}},
        {"albumId", album.id},
        {"albumName", text(album.name)},
        {"albumLogo", url(baseUrl, QString("/img/cover%1.jpg").arg(album.id))},
        {"artistId", artist.id},
        {"artistName", text(artist.name)},
        {"listenFiles", files},
        {"purviewRoleVOs", rights}};
}

template <class Ids>
QJsonArray songRecords(const Ids& ids, const std::string& baseUrl) {
    QJsonArray records;
    for (const int id : ids) {
        if (const Song* song = find(songs(), id))
            records.append(songRecord(*song, baseUrl));
    }
    return records;
}

QJsonArray listRecords(const std::map<int, SongList>& lists) {
    QJsonArray records;
    for (const auto& [id, list] : lists)
        records.append(QJsonObject{{"listId", id},
                                   {"collectName", list.name},
                                   {"collectLogo", list.logo},
                                   {"songCount", int(list.songs.size())}});
    return records;
}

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
    const auto library = std::make_shared<Library>();
    using Answer = std::function<QJsonValue(const QJsonObject& model)>;
    const auto add = [&](const char* api, Answer answer) {
        gateway.setHandler(std::string("wexo.nimbara.") + api, [library, answer](const GatewayCall& call) {
            const std::lock_guard lock(library->mutex);
            return GatewayAnswer::success(answer(call.model));
        });
    };
    const auto listOf = [library](const QJsonObject& model) {
        const int id = integer(model, "listId");
        const auto own = library->lists.find(id);
        const auto other = library->othersLists.find(id);
        return own != library->lists.end()           ? own->second
               : other != library->othersLists.end() ? other->second
                                                     : SongList();
    };

    add("music.songservice.getsongs", [baseUrl](const QJsonObject& model) {
        return QJsonObject{{"songs", songRecords(integers(model["songIds"]), baseUrl)}};
    });
    add("music.albumservice.getalbumdetail", [baseUrl](const QJsonObject& model) {
        QJsonArray records;
        for (const Song& song : songs()) {
            if (song.albumId == integer(model, "albumId"))
                records.append(songRecord(song, baseUrl));
        }
        return QJsonObject{{"songs", records}};
    });
    add("music.billboardservice.getbillboarddetail", [baseUrl](const QJsonObject&) {
        QJsonArray records;
        for (const Song& song : songs().first(10))
            records.append(songRecord(song, baseUrl));
        return QJsonObject{{"items", records}};
    });

    add("music.list.collectservice.getcollectbyuser", [library](const QJsonObject&) {
        return QJsonObject{{"collects", listRecords(library->lists)}};
    });
    add("fav.favoriteservice.getfavorites", [library](const QJsonObject&) {
        return QJsonObject{{"collects", listRecords(library->othersLists)}};
    });
    add("music.list.collectservice.getcollectdetail", [listOf](const QJsonObject& model) {
        QJsonArray ids;
        for (const int id : listOf(model).songs)
            ids.append(id);
        return QJsonObject{{"collectDetail", QJsonObject{{"allSongs", ids}}}};
    });
    add("music.list.collectservice.getcollectsongs", [listOf, baseUrl](const QJsonObject& model) {
        return QJsonObject{{"songs", songRecords(listOf(model).songs, baseUrl)}};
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

    add("fav.songfavoriteservice.getfavoritesongs", [library, baseUrl](const QJsonObject&) {
        return QJsonObject{{"songs", songRecords(library->songs, baseUrl)}};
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
    addMark("fav.songfavoriteservice.favoritesong", &Library::songs, "songId", true);
    addMark("fav.songfavoriteservice.unfavoritesong", &Library::songs, "songId", false);
    addMark("fav.albumfavoriteservice.favoritealbum", &Library::albums, "albumId", true);
    addMark("fav.albumfavoriteservice.unfavoritealbum", &Library::albums, "albumId", false);
    add("fav.collectfavoriteservice.favoritecollect", [library](const QJsonObject& model) {
        const int id = integer(model, "collectId");
        library->othersLists.try_emplace(id, SongList{QString("歌单 %1").arg(id), {}, {1009, 1013}});
        return QJsonObject{{"status", true}};
    });
    add("fav.collectfavoriteservice.unfavoritecollect", [library](const QJsonObject& model) {
        library->othersLists.erase(integer(model, "collectId"));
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
