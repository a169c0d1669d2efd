#include "GatewaySearch.h"

#include "Gateway.h"

namespace service {
namespace {

QJsonObject tip(const char* kind, const QString& title, const QString& name, const QString& logo,
                const QString& url) {
    return {{"musicType", kind}, {"type", title}, {"tip", name}, {"logo", logo}, {"url", url}};
}

} // namespace

void addSearchApis(Gateway& gateway, const MusicRecords& records) {
    gateway.setHandler("wexo.nimbara.search.searchservice.gethotsearchwords", [](const GatewayCall&) {
        QJsonArray words;
        for (size_t at = 0; at < songs().size(); at += 3)
            words.append(QJsonObject{{"word", text(songs()[at].name)}});
        return GatewayAnswer::success(QJsonObject{{"hotWords", words}});
    });
    gateway.setHandler(
        "wexo.nimbara.search.searchservice.searchautotips", [records](const GatewayCall& call) {
            const QString key = call.model["key"].toString();
            const auto fits = [&](std::string_view name) {
                return text(name).contains(key, Qt::CaseInsensitive);
            };
            QJsonArray tips{tip("search", "搜索", key, {}, {})};
            for (const Song& song : songs()) {
                if (fits(song.name))
                    tips.append(tip("song", "歌曲", text(song.name), {},
                                    QString("pelora://song?id=%1").arg(song.id)));
            }
            for (const Artist& artist : artists()) {
                if (fits(artist.name))
                    tips.append(tip("artist", "艺人", text(artist.name), records.cover(artist.id),
                                    QString("pelora://artist?id=%1").arg(artist.id)));
            }
            for (const Album& album : albums()) {
                if (fits(album.name))
                    tips.append(tip("album", "专辑", text(album.name), records.cover(album.id),
                                    QString("pelora://album?id=%1").arg(album.id)));
            }
            return GatewayAnswer::success(QJsonObject{{"objectList", tips}});
        });
}

} // namespace service
