/*
 * Forwards a page's request to the gateway and spreads a successful answer: first to the
 * observers, then as a notification if the API is registered for that, last to the page. A failure
 * goes to the page alone. Observers and registered names are shared by all commands of this class.
 */
#include "LQApiCommand.h"

#include "Gateway/LQHTTPManager.h"
#include "platform/NotificationCenter.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>

using namespace Qt::StringLiterals;

namespace {

QSet<QString>& aspectApis() {
    static QSet<QString> apis;
    return apis;
}

std::vector<LQApiCommand::Observer>& observers() {
    static std::vector<LQApiCommand::Observer> observers;
    return observers;
}

} // namespace

void LQApiCommand::observeAnswers(Observer observer) {
    observers().push_back(std::move(observer));
}

void LQApiCommand::registerHybridAspectApi(const QString& api) {
    aspectApis().insert(api);
}

void LQApiCommand::unregisterHybridAspectApi(const QString& api) {
    aspectApis().remove(api);
}

void LQApiCommand::exec(PontelWebView& view, const QVariantMap& param) {
    const QString api = param.value(u"api"_s).toString();
    if (api.isEmpty())
        return;
    // Text that is no JSON object gives an empty map, and the request still goes out.
    const QVariantMap parameters =
        QJsonDocument::fromJson(param.value(u"param"_s).toString().toUtf8()).object().toVariantMap();
    const Reply reply = numberedReply(view, param);
    LQHTTPManager::manager().GET(
        api, param.value(u"v"_s, u"1.0"_s).toString(), parameters,
        [=](const QVariant& data) {
            // An answer that is a list reaches observers and notifications as an empty map, but
            // the page gets the list itself.
            for (const Observer& observer : observers())
                observer(api, parameters, data.toMap());
            if (aspectApis().contains(api))
                platform::NotificationCenter::defaultCenter().post(api, nullptr, data.toMap());
            reply.responseSuccess(data);
        },
        [=](const LQError& error) { reply.responseFail(error.details.value(u"json"_s)); });
}
