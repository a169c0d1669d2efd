#include "Apis.h"
#include "Lyrics.h"

#include <QJsonDocument>

// Songs, their copies to keep, and their lyrics.
namespace service {
namespace {

// A refusal that clients show as a dialog: why, and what its button does.
Refusal refusedCopy(const QString& reason, const QString& button, const QString& page = {}) {
    const QJsonObject dialog{{"errorMsg", reason}, {"operatingText", button}, {"backendUrl", page}};
    return {"FAIL_BIZ_DOWNLOAD_ERROR",
            QString::fromUtf8(QJsonDocument(dialog).toJson(QJsonDocument::Compact))};
}

QJsonObject download(const ApiCall& call) {
    const Song* const song = find(songs(), call.integer("songId"));
    const bool orLower = call.model["accepDegrade"].toBool();
    const Copy* const copy = song ? MusicRecords::copy(*song, call.text("quality"), orLower) : nullptr;
    if (!copy || song->terms == Terms::Nobody)
        throw refusedCopy("这首歌暂时不能下载", "取消");
    switch (call.records.right(*song, *copy)) {
    case 3:
        throw refusedCopy("会员才能下载这首歌", "开通会员", call.records.baseUrl + "/vip?_outside=1");
    case 4:
        throw refusedCopy("这首歌需要购买", "购买");
    default:
        break;
    }
    QJsonObject record = call.records.song(*song);
    record["quality"] = copy->quality;
    record["fileFormat"] = copy->format;
    record["downloadPath"] = call.records.address(*song, *copy);
    return record;
}

} // namespace

void addSongApis(Apis& apis) {
    apis.add("nimbara.music.songservice.getsongs", [](const ApiCall& call) {
        return QJsonObject{{"songs", call.records.songs(call.integers("songIds"))}};
    });
    apis.add("nimbara.music.songservice.downloadsong", download);
    apis.server.Get("/song/(\\d+)", [](const httplib::Request& request, httplib::Response& response) {
        const Song* const song = find(songs(), std::atoi(request.matches[1].str().c_str()));
        response.set_content("<!doctype html><meta charset=utf-8><title>Pelora</title>"
                             // In the client its navigation bar lies above the page.
                             "<h1 style='margin:calc(var(--lq-inset-top, 0px) + 18px) 40px'>" +
                                 std::string(song ? song->name : "?") + "</h1>",
                             "text/html; charset=utf-8");
    });
    apis.server.Get("/lyrics/(\\d+)", [](const httplib::Request& request, httplib::Response& response) {
        const std::string text = lyric(std::atoi(request.matches[1].str().c_str()));
        if (text.empty())
            response.status = 404;
        else
            response.set_content(text, "text/plain; charset=utf-8");
    });
}

} // namespace service
