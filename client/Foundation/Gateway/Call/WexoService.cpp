#include "WexoService.h"

#include "Base/Core/LQLogFactory.h"
#include "Gateway/Configuration/VNSDKAccountInfo.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Gateway/Configuration/VNSDKUnitManager.h"
#include "GatewayWire.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"
#include "platform/SerialQueue.h"

#include <QCoreApplication>

#include <future>

using namespace Qt::StringLiterals;

namespace {

// An expired session is no reason to sign in, only to sign out.
const QString signOutApi = u"com.mirrak.wexo.login.logout"_s;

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
            platform::NotificationCenter::defaultCenter().post(name, nullptr,
                                                               {{u"command"_s, QString::fromUtf8(value)}});
        }
    };
    announce("WEXO-X-Command", {u"kXCommand"_s, u"VNNotificationDemoteOn"_s});
    announce("WEXO-X-Command_N", {u"kXCommandN"_s, u"VNNotificationWSConfigOn"_s});
}

} // namespace

void WexoExtRequest::cancel() {
    started = {};
    uploadProgress = {};
    succeeded = {};
    failed = {};
    waiter_ = {};
    withdraw();
}

void WexoExtRequest::withdraw() {
    ++cancellations_;
    if (connection_)
        connection_->cancel();
    place_.reset();
}

WexoService& WexoService::getInstance() {
    static WexoService service(VNSDKConfiguration::shareInstance(), VNSDKAccountInfo::shareInstance(),
                               VNSDKUnitManager::shareInstance(), LoginAdapter::sharedInstantce());
    return service;
}

WexoService::WexoService(VNSDKConfiguration& configuration, VNSDKAccountInfo& account,
                         VNSDKUnitManager& units, LoginAdapter& login)
    : configuration_(configuration), account_(account), units_(units), login_(login) {}

void WexoService::send(const std::shared_ptr<WexoExtRequest>& request) {
    request->withdraw();
    using Attempt = LoginAdapter::Attempt;
    Attempt attempt = Attempt::AlreadyValid;
    if (request->needsSession && request->apiName != signOutApi && !login_.isValidLogin()) {
        const bool awaited = request->succeeded || request->failed || request->started || request->waiter_;
        attempt = awaited && request->sessionExpiredOption != 0 ? signIn(request) : Attempt::Impossible;
    }
    if (attempt == Attempt::AlreadyValid)
        transmit(request);
    else if (attempt == Attempt::Impossible)
        platform::runOnMainThread([this, request, earlier = request->cancellations_] {
            if (request->cancellations_ == earlier)
                deliver(request, WexoExtResponse::withoutSession(false));
        });
}

LoginAdapter::Attempt WexoService::signIn(const std::shared_ptr<WexoExtRequest>& request) {
    QVariantMap context = expiredSession_;
    if (!context.isEmpty())
        context.insert(u"timestamp"_s, QString::number(qint64(now() + configuration_.timestampOffset())));
    const int option = request->sessionExpiredOption == 2 ? 2 : 1;
    return login_.tryLogin(
        option, context, [this, request, earlier = request->cancellations_](LoginOutcome outcome) {
            if (request->cancellations_ != earlier)
                return;
            if (outcome == LoginOutcome::SignedIn)
                transmit(request);
            else
                deliver(request, WexoExtResponse::withoutSession(outcome == LoginOutcome::Cancelled));
        });
}

WexoExtResponse WexoService::sync_call(const std::shared_ptr<WexoExtRequest>& request,
                                       const std::stop_token& stop) {
    const WexoExtResponse unsent = WexoExtResponse::from({.failure = HttpOutcome::Failure::Network});
    if (platform::isMainThread()) {
        LQLog(u"Gateway"_s, u"%1: a call that waits on the main thread"_s.arg(request->apiName), LQLogError);
        return unsent;
    }
    struct Waiter {
        std::promise<WexoExtResponse> promise;
        std::once_flag once;
        void end(const WexoExtResponse& response) {
            std::call_once(once, [&] { promise.set_value(response); });
        }
    };
    auto waiter = std::make_shared<Waiter>();
    auto answer = waiter->promise.get_future();
    const std::weak_ptr waiting = waiter;
    platform::runOnMainThread([this, request, waiter = std::move(waiter)] {
        request->waiter_ = [waiter](const WexoExtResponse& response) { waiter->end(response); };
        send(request);
    });
    // At once: the main thread may be waiting for this one.
    const std::stop_callback stopped(stop, [request, unsent, waiting] {
        platform::runOnMainThread([request] { request->cancel(); });
        if (const auto waiter = waiting.lock())
            waiter->end(unsent);
    });
    const platform::LentPlace lent;
    try {
        return answer.get();
    } catch (const std::future_error&) { // somebody cancelled the request
        return unsent;
    }
}

void WexoService::transmit(const std::shared_ptr<WexoExtRequest>& request) {
    queue_.enter(
        [this, request, earlier = request->cancellations_, entered = Clock::now(),
         ended = ended_](CallQueue::Place place) {
            if (request->cancellations_ != earlier)
                return;
            request->place_ = std::move(place);
            // When nobody was answered meanwhile, it has waited for the service all the same.
            auto patience = request->timeout;
            if (lastAnswer_ < entered)
                patience -= std::chrono::floor<std::chrono::milliseconds>(Clock::now() - entered);
            if (patience > patience.zero() && ended == ended_)
                start(request, patience);
            else
                handle(request, WexoExtResponse::from({.failure = HttpOutcome::Failure::TimedOut}));
        },
        request->resent_);
}

void WexoService::cancelAll() {
    ++ended_;
    VNSDKConnection::cancelAll();
}

void WexoService::start(const std::shared_ptr<WexoExtRequest>& request, std::chrono::milliseconds patience) {
    for (const BeforeFilter& filter : QList(beforeFilters_)) {
        if (filter(request))
            continue;
        request->place_.reset();
        if (request->waiter_)
            deliver(request, WexoExtResponse::from({.failure = HttpOutcome::Failure::Network}));
        return;
    }
    const int sequence = gatewaywire::nextSequence();
    gatewaywire::Sending sending;
    sending.now = now() + sequence % 1000 / 1e6; // calls of one millisecond have a time each
    sending.traceId = gatewaywire::traceId(configuration_.zkdid(), sending.now, sequence,
                                           QCoreApplication::applicationPid());
    sending.resent = request->resent_;
    request->sid_ = account_.sid();
    // Signing, and reading a long answer, are done where they don't hold up the interface.
    request->connection_ = VNSDKConnection::start(
        [request, draft = gatewaywire::draft(*request, sending, configuration_, account_, units_), patience,
         watched = bool(request->uploadProgress)] {
            HttpRequest content = gatewaywire::seal(*request, draft);
            content.timeout = patience;
            if (watched)
                content.uploadProgress = [request](qint64 sent, qint64 total) {
                    platform::runOnMainThread([=] {
                        if (const auto progress = request->uploadProgress)
                            progress(sent, total);
                    });
                };
            return content;
        },
        [this, request, earlier = request->cancellations_](const HttpOutcome& outcome) {
            platform::runOnMainThread([=, this, response = WexoExtResponse::from(outcome)] {
                if (!response.failure)
                    lastAnswer_ = Clock::now();
                if (request->cancellations_ == earlier)
                    handle(request, response);
            });
        });
    if (request->started && !request->waiter_) {
        platform::runOnMainThread([request] {
            if (const auto started = request->started)
                started();
        });
    }
}

void WexoService::handle(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response) {
    request->place_.reset();
    if (response.httpResponseCode != 304) // whose headers may be as old as what it confirms
        units_.handleAnswer(response.headers,
                            request->userId.isEmpty() ? account_.userId() : request->userId);
    announceCommands(response.headers);
    if (!response.isSucceed()) {
        LQLog(u"Gateway"_s,
              u"%1 %2: %3 %4"_s.arg(request->apiName, request->apiVersion, response.code, response.message));
        const Remedy remedy = this->remedy(*request, response);
        if (remedy != Remedy::None && !std::exchange(request->resent_, true)) {
            using Attempt = LoginAdapter::Attempt;
            const Attempt attempt = remedy == Remedy::SignIn ? signIn(request) : Attempt::AlreadyValid;
            if (attempt == Attempt::AlreadyValid || attempt == Attempt::Impossible)
                transmit(request);
            return;
        }
    }
    for (const AfterFilter& filter : QList(afterFilters_)) {
        if (filter(request, response))
            continue;
        if (request->waiter_)
            break;
        return;
    }
    deliver(request, response);
}

void WexoService::deliver(const std::shared_ptr<WexoExtRequest>& request, const WexoExtResponse& response) {
    if (response.isSucceed())
        request->resent_ = false; // the same request may be sent another time
    if (const auto waiter = std::exchange(request->waiter_, {}))
        return waiter(response);
    // A copy: the callback may cancel the request and so drop itself.
    if (const auto callback = response.isSucceed() ? request->succeeded : request->failed)
        callback(response);
}

WexoService::ErrorHandler WexoService::registerHandler(const QString& code, ErrorHandler handler) {
    return std::exchange(codeHandlers_[code], std::move(handler));
}

WexoService::ErrorHandler WexoService::registerHttpHandler(int status, ErrorHandler handler) {
    return std::exchange(statusHandlers_[status], std::move(handler));
}

void WexoService::userChanged() {
    configuration_.setUid(login_.currentSession().value(u"userId"_s).toString());
}

// What gives the same call, signed anew, a chance. Changes clock and session as it looks;
// what it wants sent again goes at once, ahead of the others: no answer to an overloaded service.
WexoService::Remedy WexoService::remedy(const WexoExtRequest& request, const WexoExtResponse& response) {
    if (const ErrorHandler handler = statusHandlers_.value(response.httpResponseCode))
        return handler(response);
    if (response.httpResponseCode == 419) { // the gateway wants fewer calls, not more
        const QUrl page = QUrl::fromEncoded(response.headers.value("Location"));
        if (floodProtectionDelegate_ && page.isValid())
            floodProtectionDelegate_(page);
        return Remedy::None;
    }
    if (const ErrorHandler handler = codeHandlers_.value(response.code))
        return handler(response);
    if (response.code == u"FAIL_SYS_REQUEST_EXPIRED") {
        const double gatewayTime = response.json.value(u"data"_s).toMap().value(u"systime"_s).toDouble();
        if (gatewayTime <= 0)
            return Remedy::None;
        configuration_.setTimestampOffset(gatewayTime - now());
        return Remedy::SendAgain;
    }
    if (response.code != u"FAIL_SYS_SESSION_EXPIRED")
        return Remedy::None;
    // A late answer to a call from before the last sign-in says nothing of the new session.
    if (const QString sid = account_.sid(); !sid.isEmpty() && sid != request.sid_)
        return Remedy::SendAgain;
    expiredSession_ = {
        {u"eventName"_s, u"SESSION_INVALID"_s},
        {u"long_nick"_s, account_.value(VNSDKAccountInfo::Nick)},
        {u"msgCode"_s, response.code},
        {u"S_STATUS"_s, QString::fromUtf8(response.headers.value("S"))},
        {u"apiName"_s, response.json.value(u"api"_s).toString()},
        {u"v"_s, response.json.value(u"v"_s).toString()},
    };
    login_.markInvalidLogin();
    return request.sessionExpiredOption == 0 || request.apiName == signOutApi ? Remedy::None : Remedy::SignIn;
}
