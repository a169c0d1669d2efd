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
    GET(api, QStringLiteral("1.0"), parameters, std::move(success), std::move(failure));
}

void LQHTTPManager::GET(const QString& api, const QString& version, const QVariantMap& parameters,
                        Success success, Failure failure) {
    const QJsonObject content{{QStringLiteral("model"), QJsonObject::fromVariantMap(parameters)},
                              {QStringLiteral("header"), QJsonObject::fromVariantMap(header(parameters))}};
    auto request = std::make_shared<WexoExtRequest>(api, version);
    request->queryParameters = {{QStringLiteral("type"), QStringLiteral("originaljson")}};
    request->parameters = {{QStringLiteral("requestStr"),
                            QString::fromUtf8(QJsonDocument(content).toJson(QJsonDocument::Compact))}};
    if (success) {
        request->succeeded = [success = std::move(success)](const WexoExtResponse& response) {
            const QVariantMap outer = response.json.value(QStringLiteral("data")).toMap();
            success(outer.value(QStringLiteral("data")));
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
        {QStringLiteral("appVersion"),
         parameters.value(QStringLiteral("_appVersion"), QStringLiteral("5000000"))},
        {QStringLiteral("macAppVersion"), environment.appVersion()},
        {QStringLiteral("language"), QLocale().uiLanguages().value(0)},
        {QStringLiteral("platformId"), QStringLiteral("macApp")},
        {QStringLiteral("osVersion"), environment.systemVersion()},
        {QStringLiteral("deviceId"), environment.zkdid()},
        {QStringLiteral("ch"), environment.channelID()},
        {QStringLiteral("x-chtag"), environment.chtag()},
        {QStringLiteral("zkdid"), environment.zkdid()},
    };
    if (!m_authToken.isEmpty())
        header.insert(QStringLiteral("accessToken"), m_authToken);
    return header;
}

void LQHTTPManager::addErrorHandler(ErrorHandler handler) {
    m_errorHandlers.append(std::move(handler));
}

LQError LQHTTPManager::resolveError(LQError error) const {
    for (const ErrorHandler& handler : m_errorHandlers)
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
