#include "LQHTTPManager.h"

#include "Base/Environment/LQEnvironment.h"
#include "Base/Environment/LQServiceSettings.h"
#include "Gateway/Call/GatewayErrors.h"
#include "Gateway/Call/WexoService.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "platform/Reachability.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QLocale>

using namespace Qt::StringLiterals;

LQHTTPManager& LQHTTPManager::manager() {
    static LQHTTPManager manager;
    return manager;
}

LQHTTPManager::LQHTTPManager() {
    VNSDKConfiguration& configuration = VNSDKConfiguration::shareInstance();
    configuration.setChannelTag(LQEnvironment::environment().chtag());
    configuration.setAppKey(LQServiceSettings::appKey);
}

void LQHTTPManager::setEnvironmentType(quint64 type) {
    using Environment = VNSDKConfiguration::Environment;
    VNSDKConfiguration::shareInstance().setEnvironment(type == 0   ? Environment::DailyTest
                                                       : type == 1 ? Environment::PreRelease
                                                                   : Environment::Online);
}

void LQHTTPManager::GET(const QString& api, const QVariantMap& parameters, Success success, Failure failure) {
    GET(api, u"1.0"_s, parameters, std::move(success), std::move(failure));
}

void LQHTTPManager::GET(const QString& api, const QString& version, const QVariantMap& parameters,
                        Success success, Failure failure) {
    const QJsonObject content{{u"model"_s, QJsonObject::fromVariantMap(parameters)},
                              {u"header"_s, QJsonObject::fromVariantMap(header(parameters))}};
    auto request = std::make_shared<WexoExtRequest>(api, version);
    request->queryParameters = {{u"type"_s, u"originaljson"_s}};
    request->parameters = {
        {u"requestStr"_s, QString::fromUtf8(QJsonDocument(content).toJson(QJsonDocument::Compact))}};
    if (success) {
        request->succeeded = [success = std::move(success)](const WexoExtResponse& response) {
            const QVariantMap outer = response.json.value(u"data"_s).toMap();
            success(outer.value(u"data"_s));
        };
    }
    if (failure) {
        request->failed = [this, failure = std::move(failure)](const WexoExtResponse& response) {
            failure(resolveError(gatewayError(response)));
        };
    }
    WexoService::getInstance().send(request);
}

// Who is asking, beside what is asked.
QVariantMap LQHTTPManager::header(const QVariantMap& parameters) const {
    const LQEnvironment& environment = LQEnvironment::environment();
    QVariantMap header{
        {u"appVersion"_s, parameters.value(u"_appVersion"_s, u"5000000"_s)},
        {u"macAppVersion"_s, environment.appVersion()},
        {u"language"_s, QLocale().uiLanguages().value(0)},
        {u"platformId"_s, u"macApp"_s},
        {u"osVersion"_s, environment.systemVersion()},
        {u"deviceId"_s, environment.zkdid()},
        {u"ch"_s, environment.channelID()},
        {u"x-chtag"_s, environment.chtag()},
        {u"zkdid"_s, environment.zkdid()},
    };
    if (!authToken_.isEmpty())
        header.insert(u"accessToken"_s, authToken_);
    return header;
}

void LQHTTPManager::addErrorHandler(ErrorHandler handler) {
    errorHandlers_.append(std::move(handler));
}

LQError LQHTTPManager::resolveError(LQError error) const {
    for (const ErrorHandler& handler : errorHandlers_)
        error = handler(error);
    return error;
}

void LQHTTPManager::addNetworkMonitor(NetworkMonitor monitor) {
    using Network = platform::Reachability::Network;
    platform::Reachability& reachability = platform::Reachability::instance();
    QObject::connect(&reachability, &platform::Reachability::changed, &reachability,
                     [monitor = std::move(monitor)](Network network) {
                         monitor(network != Network::none, network == Network::broadband);
                     });
}
