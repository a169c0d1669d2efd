#include "GatewayPages.h"

#include "Gateway.h"

namespace service {
namespace {

template <class Items, class Record, class Wanted>
QJsonArray select(const Items& items, const MusicRecords& records, Record record, Wanted wanted) {
    QJsonArray selected;
    for (const auto& item : items) {
        if (wanted(item))
            selected.append((records.*record)(item));
    }
    return selected;
}

constexpr auto all = [](const auto&) { return true; };

} // namespace

void addPageApis(Gateway& gateway, const MusicRecords& records) {
    const auto add = [&](const char* api, std::function<QJsonObject(const QJsonObject& model)> answer) {
        gateway.setHandler(std::string("wexo.nimbara.") + api, [answer](const GatewayCall& call) {
            return GatewayAnswer::success(answer(call.model));
        });
    };

    add("recommend.homeservice.gethome", [records](const QJsonObject&) {
        return QJsonObject{{"collects", select(editorsLists(), records, &MusicRecords::list, all)},
                           {"songs", records.songs({1021, 1017, 1009, 1013, 1005, 1001, 1024, 1020})},
                           {"albums", select(albums(), records, &MusicRecords::album, all)}};
    });
    add("music.list.collectservice.getcollects", [records](const QJsonObject&) {
        return QJsonObject{{"collects", select(editorsLists(), records, &MusicRecords::list, all)}};
    });
    add("music.billboardservice.getbillboards", [](const QJsonObject&) {
        QJsonArray list;
        for (const Chart& chart : charts())
            list.append(QJsonObject{{"billboardId", chart.id}, {"title", text(chart.name)}});
        return QJsonObject{{"billboards", list}};
    });
    add("music.artistservice.getartistdetail", [records](const QJsonObject& model) {
        const int id = model["artistId"].toVariant().toInt();
        const Artist* const artist = find(artists(), id);
        const auto byArtist = [id](const Album& album) { return album.artistId == id; };
        return QJsonObject{{"artistDetail", artist ? records.artist(*artist) : QJsonObject()},
                           {"albums", select(albums(), records, &MusicRecords::album, byArtist)},
                           {"songs", select(songs(), records, &MusicRecords::song, [&](const Song& song) {
                                return byArtist(*find(albums(), song.albumId));
                            })}};
    });
    add("search.searchservice.search", [records](const QJsonObject& model) {
        const QString query = model["query"].toString();
        const auto named = [&](std::string_view name) {
            return text(name).contains(query, Qt::CaseInsensitive);
        };
        const auto fits = [&](const auto& item) { return named(item.name); };
        return QJsonObject{{"songs", select(songs(), records, &MusicRecords::song,
                                            [&](const Song& song) {
                                                const Album& album = *find(albums(), song.albumId);
                                                return fits(song) || fits(album) ||
                                                       fits(*find(artists(), album.artistId));
                                            })},
                           {"albums", select(albums(), records, &MusicRecords::album, fits)},
                           {"artists", select(artists(), records, &MusicRecords::artist, fits)},
                           {"collects", select(editorsLists(), records, &MusicRecords::list, fits)}};
    });
}

} // namespace service
