#include "Apis.h"

#include <QDateTime>

// What clients ask about the service itself, and where they report to.
namespace service {

void addSystemApis(Apis& apis) {
    // These two answer beside the usual place.
    apis.gateway.setHandler("wexo.common.gettimestamp", [](const GatewayCall&) {
        return GatewayAnswer{{"SUCCESS::ok"}, {{"t", QString::number(QDateTime::currentMSecsSinceEpoch())}}};
    });
    apis.gateway.setHandler("wexo.sys.newdeviceid", [](const GatewayCall&) {
        return GatewayAnswer{{"SUCCESS::ok"}, {{"device_id", "development-device"}}};
    });
    apis.add("nimbara.recommend.uploadservice.jsuploadauthinfo", [](const ApiCall&) {
        return QJsonObject{{"authInfo", QJsonObject{{"fileDir", "pictures/"},
                                                    {"policy", "development"},
                                                    {"accessId", "development"},
                                                    {"signature", "development"}}}};
    });
    apis.add("nimbara.social.feedbackservice.send", [](const ApiCall&) {
        return QJsonObject{{"status", true}};
    });
    const std::string playLog = "nimbara.playlog.facade.playlogservice.";
    apis.add(playLog + "addplaylog", [](const ApiCall& call) {
        auto& heard = call.user.heardSongs;
        const int id = call.integer("songId");
        std::erase(heard, id);
        heard.insert(heard.begin(), id);
        return QJsonObject();
    });
    apis.add(playLog + "getplaylogs", [](const ApiCall& call) {
        return QJsonObject{{"songs", call.records.songs(call.user.heardSongs)}};
    });
}

} // namespace service
