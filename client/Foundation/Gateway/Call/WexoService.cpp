#include "WexoService.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/Configuration/VNSDKUnitManager.h"
#include "GatewayWire.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"

#include <QCoreApplication>

namespace {

// An expired session is no reason to sign in, only to sign out.
const QString signOutApi = QStringLiteral("com.mirrak.wexo.login.logout");

double now() {
    return double(QDateTime::currentMSecsSinceEpoch()) / 1000;
}

// Commands that the gateway adds to any answer, for whoever listens.
void announceCommands(const HttpHeaders& headers) {
    const auto announce = [&headers](const QByteArray& header, std::initializer_list<QString> names) {
        const QByteArray value = headers.value(header);
        if (value.isEmpty())
            return;
        for (const QString& name : names) {
            platform::NotificationCenter::defaultCenter().post(
                name, nullptr, {{QStringLiteral("command"), QString::fromUtf8(value)}});
        }
    };
    announce("WEXO-X-Command", {QStringLiteral("kXCommand"), QStringLiteral("VNNotificationDemoteOn")});
    announce("WEXO-X-Command_N", {QStringLiteral("kXCommandN"), QStringLiteral("VNNotificationWSConfigOn")});
}

} // namespace

void WexoExtRequest::cancel() {
    m_cancelled = true;
    started = {};
    uploadProgress = {};
    succeeded = {};
    failed = {};
    if (m_connection)
        m_connection->cancel();
}

WexoService& WexoService::getInstance() {
    static WexoService service(VNSDKConfiguration::shareInstance(), VNSDKAccountInfo::shareInstance(),
                               VNSDKUnitManager::shareInstance(), LoginAdapter::sharedInstantce());
    return service;
}

WexoService::WexoService(VNSDKConfiguration& configuration, VNSDKAccountInfo& account,
                         VNSDKUnitManager& units, LoginAdapter& login)
    : m_configuration(configuration), m_account(account), m_units(units), m_login(login) {}

void WexoService::send(const std::shared_ptr<WexoExtRequest>& request) {
    using Attempt = LoginAdapter::Attempt;
    Attempt attempt = Attempt::AlreadyValid;
    if (request->needsSession && request->apiName != signOutApi && !m_login.isValidLogin()) {
        const bool awaited = request->succeeded || request->failed || request->started;
        attempt = awaited && request->sessionExpiredOption != 0 ? signIn(request) : Attempt::Impossible;
    }
    if (attempt == Attempt::AlreadyValid)
        transmit(request);
    else if (attempt == Attempt::Impossible)
        platform::runOnMainThread(
            [this, request] { deliver(request, WexoExtResponse::withoutSession(false)); });
}

LoginAdapter::Attempt WexoService::signIn(const std::shared_ptr<WexoExtRequest>& request) {
    QVariantMap context = m_expiredSession;
    if (!context.isEmpty())
        context.insert(QStringLiteral("timestamp"),
                       QString::number(qint64(now() + m_configuration.timestampOffset())));
    const int option = request->sessionExpiredOption == 2 ? 2 : 1;
    return m_login.tryLogin(option, context, [this, request](LoginOutcome outcome) {
        if (request->m_cancelled)
            return;
        if (outcome == LoginOutcome::SignedIn)
            transmit(request);
        else
            deliver(request, WexoExtResponse::withoutSession(outcome == LoginOutcome::Cancelled));
    });
}

void WexoService::transmit(const std::shared_ptr<WexoExtRequest>& request) {
    gatewaywire::Sending sending;
    sending.now = now();
    sending.traceId = gatewaywire::traceId(m_configuration.zkdid(), sending.now, gatewaywire::nextSequence(),
                                           QCoreApplication::applicationPid());
    sending.resent = request->m_resent;
    request->m_sid = m_account.sid();
    // Signing, and reading a long answer, are done where they don't hold up the interface.
    request->m_connection = VNSDKConnection::start(
        [request, draft = gatewaywire::draft(*request, sending, m_configuration, m_account, m_units),
         watched = bool(request->uploadProgress)] {
            HttpRequest content = gatewaywire::seal(*request, draft);
            if (watched)
                content.uploadProgress = [request](qint64 sent, qint64 total) {
                    platform::runOnMainThread([=] {
                        if (const auto progress = request->uploadProgress)
                            progress(sent, total);
                    });
                };
            return content;
        },
        [this, request](const HttpOutcome& outcome) {
            platform::runOnMainThread([this, request, response = WexoExtResponse::from(outcome)] {
                if (!request->m_cancelled)
                    handle(request, response);
            });
        });
    if (request->started) {
        platform::runOnMainThread([request] {
            if (const auto started = request->started)
                started();
        });
    }
}

void WexoService::handle(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response) {
    m_units.handleAnswer(response.headers, request->userId.isEmpty() ? m_account.userId() : request->userId);
    announceCommands(response.headers);
    if (!response.isSucceed()) {
        LQLog(QStringLiteral("Gateway"),
              u"%1 %2: %3 %4"_qs.arg(request->apiName, request->apiVersion, response.code, response.message));
        const Remedy remedy = this->remedy(*request, response);
        if (remedy != Remedy::None && !std::exchange(request->m_resent, true)) {
            using Attempt = LoginAdapter::Attempt;
            const Attempt attempt = remedy == Remedy::SignIn ? signIn(request) : Attempt::AlreadyValid;
            if (attempt == Attempt::AlreadyValid || attempt == Attempt::Impossible)
                transmit(request);
            return;
        }
    }
    deliver(request, response);
}

void WexoService::deliver(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response) {
    if (response.isSucceed())
        request->m_resent = false; // the same request may be sent another time
    // A copy: the callback may cancel the request and so drop itself.
    if (const auto callback = response.isSucceed() ? request->succeeded : request->failed)
        callback(response);
}

// What gives the same call, signed anew, a chance.
WexoService::Remedy WexoService::remedy(const WexoExtRequest& request, const WexoExtResponse& response) {
    if (response.httpResponseCode == 419) // the gateway wants fewer calls, not more
        return Remedy::None;
    if (response.code == u"FAIL_SYS_REQUEST_EXPIRED") {
        const double gatewayTime =
            response.json.value(QStringLiteral("data")).toMap().value(QStringLiteral("systime")).toDouble();
        if (gatewayTime <= 0)
            return Remedy::None;
        m_configuration.setTimestampOffset(gatewayTime - now());
        return Remedy::SendAgain;
    }
    if (response.code != u"FAIL_SYS_SESSION_EXPIRED")
        return Remedy::None;
    // A late answer to a call from before the last sign-in says nothing of the new session.
    if (const QString sid = m_account.sid(); !sid.isEmpty() && sid != request.m_sid)
        return Remedy::SendAgain;
    m_expiredSession = {
        {QStringLiteral("eventName"), QStringLiteral("SESSION_INVALID")},
        {QStringLiteral("long_nick"), m_account.value(VNSDKAccountInfo::Nick)},
        {QStringLiteral("msgCode"), response.code},
        {QStringLiteral("S_STATUS"), QString::fromUtf8(response.headers.value("S"))},
        {QStringLiteral("apiName"), response.json.value(QStringLiteral("api")).toString()},
        {QStringLiteral("v"), response.json.value(QStringLiteral("v")).toString()},
    };
    m_login.markInvalidLogin();
    return request.sessionExpiredOption == 0 || request.apiName == signOutApi ? Remedy::None : Remedy::SignIn;
}
