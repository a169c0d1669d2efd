#include "Apis.h"

// What there is to discover: the start page, albums, artists, charts.
namespace service {
namespace {

QJsonArray albumRecords(const ApiCall& call, int artistId = 0) {
    QJsonArray records;
    for (const Album& album : albums()) {
        if (artistId == 0 || album.artistId == artistId)
            records.append(call.records.album(album));
    }
    return records;
}

QJsonArray songRecords(const ApiCall& call, const std::function<bool(const Song& song)>& wanted) {
    QJsonArray records;
    for (const Song& song : songs()) {
        if (wanted(song))
            records.append(call.records.song(song));
    }
    return records;
}

} // namespace

void addCatalogueApis(Apis& apis) {
    apis.add("nimbara.recommend.homeservice.gethome", [](const ApiCall& call) {
        QJsonArray lists;
        for (const EditorsList& list : editorsLists())
            lists.append(call.records.list(list));
        return QJsonObject{{"collects", lists},
                           {"songs", call.records.songs({1021, 1017, 1009, 1013, 1005, 1001, 1024, 1020})},
                           {"albums", albumRecords(call)}};
    });
    apis.add("nimbara.music.albumservice.getalbumdetail", [](const ApiCall& call) {
        const int id = call.integer("albumId");
        const Album* const album = find(albums(), id);
        return QJsonObject{
            {"albumDetail", album ? call.records.album(*album) : QJsonObject()},
            {"songs", songRecords(call, [id](const Song& song) { return song.albumId == id; })}};
    });
    apis.add("nimbara.music.artistservice.getartistdetail", [](const ApiCall& call) {
        const int id = call.integer("artistId");
        const Artist* const artist = find(artists(), id);
        return QJsonObject{{"artistDetail", artist ? call.records.artist(*artist) : QJsonObject()},
                           {"albums", artist ? albumRecords(call, id) : QJsonArray()},
                           {"songs", songRecords(call, [id](const Song& song) {
                                return find(albums(), song.albumId)->artistId == id;
                            })}};
    });
    apis.add("nimbara.music.billboardservice.getbillboards", [](const ApiCall&) {
        QJsonArray list;
        for (const Chart& chart : charts())
            list.append(QJsonObject{{"billboardId", chart.id}, {"title", text(chart.name)}});
        return QJsonObject{{"billboards", list}};
    });
    apis.add("nimbara.music.billboardservice.getbillboarddetail", [](const ApiCall& call) {
        const Chart* const chart = find(charts(), call.integer("billboardId"));
        return QJsonObject{{"items", call.records.songs((chart ? *chart : charts().front()).songs)}};
    });
}

} // namespace service
