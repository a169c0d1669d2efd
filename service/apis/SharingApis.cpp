#include "Apis.h"

// What a link to some music says of it.
namespace service {
namespace {

QJsonObject shareContent(const ApiCall& call) {
    const int id = call.integer("id");
    const QString type = call.text("type");
    const auto content = [&](std::string_view name, const QString& author, int cover) {
        const QString url = call.records.baseUrl + QString("/%1/%2").arg(type).arg(id);
        return QJsonObject{{"url", url},
                           {"logo", call.records.cover(cover)},
                           {"name", text(name)},
                           {"author", author},
                           {"content", QString("我在听《%1》 %2 你也来听听").arg(text(name), url)}};
    };
    const auto artistOf = [](const Album& album) { return text(find(artists(), album.artistId)->name); };
    if (const Song* const song = find(songs(), id); song && type == "song") {
        const Album& album = *find(albums(), song->albumId);
        return content(song->name, artistOf(album), album.id);
    }
    if (const Album* const album = find(albums(), id); album && type == "album")
        return content(album->name, artistOf(*album), album->id);
    if (const Artist* const artist = find(artists(), id); artist && type == "artist")
        return content(artist->name, {}, 800 + id);
    if (const EditorsList* const list = find(editorsLists(), id); list && type == "collect")
        return content(list->name, {}, list->id);
    throw Refusal{"FAIL_BIZ_NOT_FOUND", "内容不存在"};
}

} // namespace

void addSharingApis(Apis& apis) {
    apis.add("nimbara.pelora.share.shareservice.getsharecontent", shareContent);
    // The microblog's links of a few letters.
    apis.server.Get(
        "/short_url/shorten.json", [&apis](const httplib::Request& request, httplib::Response& response) {
            const auto number = std::hash<std::string>()(request.get_param_value("url_long")) % 1'000'000;
            response.set_content(R"([{"url_short":")" + apis.baseUrl.toStdString() + "/s/" +
                                     std::to_string(number) + R"("}])",
                                 "application/json");
        });
}

} // namespace service
