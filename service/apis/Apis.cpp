#include "Apis.h"

namespace service {

std::vector<int> ApiCall::integers(const char* name) const {
    std::vector<int> numbers;
    for (const QJsonValue& element : model[QLatin1String(name)].toArray())
        numbers.push_back(element.toVariant().toInt());
    return numbers;
}

void ApiCall::needVerifiedUser() const {
    if (!user.verified)
        throw Refusal{"FAIL_BIZ_GLOBAL_APP_ACTION_ERROR", "账号未实名认证，请先绑定手机号"};
}

Apis::Apis(Gateway& gateway, httplib::Server& server, const std::string& baseUrl)
    : gateway(gateway), server(server), baseUrl(QString::fromStdString(baseUrl)) {
    for (const auto addSubject :
         {addAccountApis, addCatalogueApis, addCommentApis, addFavoriteApis, addListApis, addRadioApis,
          addSearchApis, addSharingApis, addSignInApis, addSongApis, addSystemApis})
        addSubject(*this);
}

void Apis::add(const std::string& api, Answer answer, bool open) {
    gateway.setHandler("wexo." + api, [this, answer = std::move(answer), open](const GatewayCall& call) {
        const std::lock_guard lock(mutex);
        const QString token = call.client["accessToken"].toString();
        User* const user = users.byToken(token);
        if (!user && !token.isEmpty() && !open)
            return GatewayAnswer::failure("FAIL_SYS_ILLEGAL_ACCESS_TOKEN", "登录已失效，请重新登录");
        User& asking = user ? *user : users.guest();
        try {
            return GatewayAnswer::success(
                answer({call.model, token, asking, users, MusicRecords{baseUrl, asking}}));
        } catch (const Refusal& refusal) {
            return GatewayAnswer::failure(refusal.code, refusal.message);
        }
    });
}

} // namespace service
