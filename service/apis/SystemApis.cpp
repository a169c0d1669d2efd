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
    apis.add("nimbara.playlog.facade.playlogservice.addplaylog",
             [](const ApiCall&) { return QJsonObject(); });
}

} // namespace service
