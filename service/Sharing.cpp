/*
 * Registers two handlers: a gateway call that builds the text, link and picture for sharing a
 * song, and a route that answers with a short link. Both capture the service by reference, so it
 * must outlive them.
 */
#include "Sharing.h"

#include "Catalogue.h"
#include "Gateway.h"
#include "MusicRecords.h"

#include <QJsonDocument>

namespace service {

void addSharing(DevelopmentService& service) {
    service.gateway().setHandler(
        "wexo.nimbara.pelora.share.shareservice.getsharecontent", [&service](const GatewayCall& call) {
            // Through a variant the identifier may come as a number or as a string of digits.
            const Song* const song = find(songs(), call.model["id"].toVariant().toInt());
            if (call.model["type"].toString() != "song" || !song)
                return GatewayAnswer::failure("FAIL_BIZ_NOT_FOUND", "nothing to share");
            const MusicRecords records{QString::fromStdString(service.baseUrl())};
            const QJsonObject record = records.song(*song);
            const QString url = records.baseUrl + QString("/song/%1").arg(song->id);
            // Both arguments go to one arg() call below, so a "%2" within a song's name isn't
            // replaced.
            return GatewayAnswer::success(QJsonObject{
                {"url", url},
                {"logo", record["albumLogo"]},
                {"content",
                 QString("分享单曲《%1》 %2 (来自Pelora音乐)").arg(record["songName"].toString(), url)},
                {"name", record["songName"]},
                {"author", record["artistName"]}});
        });
    service.server().Get("/short_url/shorten.json", [&service](const auto& request, auto& response) {
        // The number comes from the address alone, so within one run the same address gets the
        // same link. Nothing is stored, and different addresses may share a number.
        const auto number = std::hash<std::string>()(request.get_param_value("url_long")) % 100000;
        const QJsonObject link{
            {"url_short", QString::fromStdString(service.baseUrl()) + "/s/" + QString::number(number)}};
        response.set_content(QJsonDocument(QJsonArray{link}).toJson().toStdString(), "application/json");
    });
}

} // namespace service
