/*
 * Sends a signed call, takes its answer back to the main thread and decides whether it goes to a
 * callback or is sent once more. Each answer first passes its headers to the units and to
 * notification listeners, whether the call succeeded or not. Only then is a refusal checked for a
 * cause that can be mended. The request object carries the state between the steps: its
 * connection, whether it was cancelled and whether it was resent.
 */
#include "Call/WexoService.h"

#include "Call/GatewayWire.h"
#include "Configuration/VNSDKAccountInfo.h"
#include "Configuration/VNSDKConfiguration.h"
#include "Configuration/VNSDKUnitManager.h"
#include "Core/LQLogFactory.h"
#include "MainThread.h"
#include "NotificationCenter.h"

#include <QCoreApplication>

namespace {

// Seconds with the milliseconds as fraction: 1500 ms gives 1.5.
double now() {
    return double(QDateTime::currentMSecsSinceEpoch()) / 1000;
}

// Commands that the gateway adds to any answer, for whoever listens.
void announceCommands(const HttpHeaders& headers) {
    const auto announce = [&headers](const QByteArray& header, std::initializer_list<QString> names) {
        const QByteArray value = headers.value(header);
        if (value.isEmpty())
            return;
        // The same value is posted under both names, so a listener needs to know only one of them.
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
    // The flag is needed besides the connection's own cancel: an answer may already be queued for
    // the main thread, and send() tests the flag there before it calls handle().
    m_cancelled = true;
    if (m_connection)
        m_connection->cancel();
}

WexoService& WexoService::getInstance() {
    static WexoService service(VNSDKConfiguration::shareInstance(), VNSDKAccountInfo::shareInstance(),
                               VNSDKUnitManager::shareInstance());
    return service;
}

WexoService::WexoService(VNSDKConfiguration& configuration, VNSDKAccountInfo& account,
                         VNSDKUnitManager& units)
    : m_configuration(configuration), m_account(account), m_units(units) {}

void WexoService::send(const std::shared_ptr<WexoExtRequest>& request) {
    // A resend passes through here again, so it gets a new time, sequence number and trace id.
    gatewaywire::Sending sending;
    sending.now = now();
    sending.traceId = gatewaywire::traceId(m_configuration.zkdid(), sending.now, gatewaywire::nextSequence(),
                                           QCoreApplication::applicationPid());
    sending.resent = request->m_resent;
    // Signing, and reading a long answer, are done where they don't hold up the interface.
    request->m_connection = VNSDKConnection::start(
        [request, draft = gatewaywire::draft(*request, sending, m_configuration, m_account, m_units)] {
            // The draft was made when this lambda was created, on the caller's thread, so the
            // configuration and account are read there. Only the sealing is left for later.
            return gatewaywire::seal(*request, draft);
        },
        [this, request](const HttpOutcome& outcome) {
            // The answer is parsed while the inner lambda is being built, before the switch to the
            // main thread. The captured request stays alive until then.
            platform::runOnMainThread([this, request, response = WexoExtResponse::from(outcome)] {
                if (!request->m_cancelled)
                    handle(request, response);
            });
        });
}

void WexoService::handle(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response) {
    m_units.handleAnswer(response.headers, m_account.userId());
    announceCommands(response.headers);
    if (!response.isSucceed()) {
        LQLog(QStringLiteral("Gateway"),
              u"%1 %2: %3 %4"_qs.arg(request->apiName, request->apiVersion, response.code, response.message));
        // The flag is set before send(), which copies it into the new draft. It also ends the
        // chain: a second refusal goes to the failed callback.
        if (!request->m_resent && mend(*request, response)) {
            request->m_resent = true;
            return send(request);
        }
    }
    // A mended call returns above without a callback, so one runs only for the answer that settles
    // the request.
    const auto& callback = response.isSucceed() ? request->succeeded : request->failed;
    if (callback)
        callback(response);
}

// Whether the same call, signed anew, has a chance now.
bool WexoService::mend(const WexoExtRequest& request, const WexoExtResponse& response) {
    // Tested first, so that this status rules out a resend whatever the code says.
    if (response.httpResponseCode == 419) // the gateway wants fewer calls, not more
        return false;
    if (response.code == u"FAIL_SYS_REQUEST_EXPIRED") {
        // A missing or unreadable time reads as 0, and the call is then not mended.
        const double gatewayTime =
            response.json.value(QStringLiteral("data")).toMap().value(QStringLiteral("systime")).toDouble();
        if (gatewayTime <= 0)
            return false;
        // The difference is taken from the plain local clock, so a later correction replaces the
        // earlier one instead of adding to it. A gateway time of 1060 against a local 1000 stores
        // 60.
        m_configuration.setTimestampOffset(gatewayTime - now());
        return true;
    }
    return response.code == u"FAIL_SYS_SESSION_EXPIRED" && request.apiName != u"com.mirrak.wexo.login.logout";
}
