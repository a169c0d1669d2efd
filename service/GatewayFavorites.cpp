#include "GatewayFavorites.h"

#include "Gateway.h"

namespace service {
namespace {

struct Change {
    int songId;
    bool favorite;
};

struct Favorites {
    std::mutex mutex;
    std::vector<Change> history{{1005, true}, {1017, true}};

    std::vector<int> songs() const {
        std::vector<int> songs;
        for (const Change& change : history) {
            std::erase(songs, change.songId);
            if (change.favorite)
                songs.insert(songs.begin(), change.songId);
        }
        return songs;
    }
};

} // namespace

void addFavoriteApis(Gateway& gateway, const MusicRecords& records) {
    const auto favorites = std::make_shared<Favorites>();
    const auto add = [&](const char* api, std::function<QJsonObject(const QJsonObject& model)> answer) {
        gateway.setHandler(std::string("wexo.nimbara.fav.") + api, [=](const GatewayCall& call) {
            const std::lock_guard lock(favorites->mutex);
            return GatewayAnswer::success(answer(call.model));
        });
    };
    const auto mark = [&](const char* api, bool favorite) {
        add(api, [favorites, favorite](const QJsonObject& model) {
            QJsonArray ids = model["objectIds"].toArray();
            if (ids.isEmpty())
                ids.append(model["songId"]);
            for (const QJsonValue& id : ids)
                favorites->history.push_back({id.toVariant().toInt(), favorite});
            return QJsonObject{{"status", true}};
        });
    };
    mark("songfavoriteservice.favoritesong", true);
    mark("songfavoriteservice.unfavoritesong", false);
    mark("favoriteservice.favorite", true);
    mark("favoriteservice.unfavorite", false);
    add("songfavoriteservice.getfavoritesongs", [favorites, records](const QJsonObject&) {
        return QJsonObject{{"songs", records.songs(favorites->songs())}};
    });
    add("songfavoriteservice.syncsongs", [favorites](const QJsonObject& model) {
        const auto size = favorites->history.size();
        const size_t from = std::min(size, size_t(model["usn"].toVariant().toULongLong()));
        const size_t to = std::min(size, from + size_t(model["limit"].toInt(1000)));
        QJsonArray list;
        for (size_t at = from; at < to; ++at) {
            const Change& change = favorites->history[at];
            list.append(QJsonObject{{"op", change.favorite ? 1 : 2}, {"songId", change.songId}});
        }
        return QJsonObject{{"list", list}, {"maxUsn", qint64(to)}, {"eof", to == size}};
    });
}

} // namespace service
