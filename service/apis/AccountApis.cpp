#include "Apis.h"

#include <QDateTime>

// Who somebody is, and their membership.
namespace service {

void addAccountApis(Apis& apis) {
    const auto monthsFromNow = [](int months) {
        return double(QDateTime::currentDateTimeUtc().addMonths(months).toMSecsSinceEpoch());
    };
    apis.add("nimbara.user.facade.pelorauserservice.getuserinfobyuserid", [](const ApiCall& call) {
        const User* const user = call.users.byId(call.integer("userId"));
        if (!user || user->id == 0)
            throw Refusal{"FAIL_BIZ_USER_NOT_FOUND", "用户不存在"};
        return QJsonObject{{"userId", user->id},
                           {"nickName", user->name},
                           {"avatar", call.records.baseUrl + QString("/img/cover%1.jpg").arg(user->id)},
                           {"userLevel", user->level},
                           {"visits", user->visits},
                           {"vipExpire", 0},
                           {"vipGrade", 0}};
    });
    apis.add("pelora.vip.vipservice.getuservipinfo", [monthsFromNow](const ApiCall& call) {
        QJsonArray grades;
        if (const int grade = call.user.vipGrade)
            grades = {QJsonObject{{"grade", 10}, {"gmtExpireLong", monthsFromNow(1)}},
                      QJsonObject{{"grade", grade}, {"gmtExpireLong", monthsFromNow(grade / 10)}}};
        return QJsonObject{
            {"isVip", call.user.vipGrade != 0}, {"grade", call.user.vipGrade}, {"vipGradeVOs", grades}};
    });
    const auto signedInToday = std::make_shared<std::set<int>>();
    apis.add("pelora.user.misc.taskservice.pelorasignin", [signedInToday](const ApiCall& call) {
        return QJsonObject{{"isShow", signedInToday->insert(call.user.id).second},
                           {"content", "签到成功，今天也有好歌"}};
    });
    apis.server.Get(
        "/(vip|member/getpassword|u/.+)", [](const httplib::Request& request, httplib::Response& response) {
            response.set_content("<!doctype html><meta charset=utf-8><title>Pelora</title><h1>Pelora</h1>"
                                 "<p>The music service's page <code>" +
                                     std::string(request.matches[1]).substr(0, 6) + "</code> would be here.",
                                 "text/html; charset=utf-8");
        });
}

} // namespace service
