#include "VNSDKConnection.h"

#include "Base/Utils/NetworkThread.h"
#include "CookieStore.h"
#include "platform/MainThread.h"

#include <QNetworkReply>
#include <QPointer>

#include <atomic>
#include <future>
#include <semaphore>

using namespace Qt::StringLiterals;

struct VNSDKConnection::State {
    Finished finished;
    std::atomic<bool> cancelled = false;
    QPointer<QNetworkReply> reply; // used on the network thread only
};

namespace {

NetworkThread& network() {
    static NetworkThread& thread = NetworkThread::start(u"network"_s, [](QNetworkAccessManager& manager) {
        manager.setCookieJar(new CookieStore(CookieStore::defaultPath()));
    });
    return thread;
}

// Far beyond what the gateway sends; an answer without an end would fill the memory.
constexpr qint64 longestAnswer = 32 << 20;

// An answer of any status is an answer, though Qt calls 4xx and 5xx errors; one
// that broke off half way is none.
bool hasAnswer(const QNetworkReply& reply) {
    const bool hasStatus = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid();
    const auto error = reply.error();
    return hasStatus &&
           (error == QNetworkReply::NoError || error == QNetworkReply::ProxyAuthenticationRequiredError ||
            (error >= QNetworkReply::ContentAccessDenied && error != QNetworkReply::ProtocolFailure));
}

HttpOutcome outcomeOf(QNetworkReply& reply) {
    HttpOutcome outcome;
    if (hasAnswer(reply)) {
        outcome.status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
        for (const auto& [name, value] : reply.rawHeaderPairs())
            outcome.headers.set(name, value);
        outcome.body = reply.readAll();
        return outcome;
    }
    switch (reply.error()) {
    case QNetworkReply::OperationCanceledError: // no end in sight; a cancelled request doesn't come here
    case QNetworkReply::TimeoutError:
        outcome.failure = HttpOutcome::Failure::TimedOut;
        break;
    case QNetworkReply::TooManyRedirectsError:
        outcome.failure = HttpOutcome::Failure::TooManyRedirects;
        break;
    default:
        outcome.failure = HttpOutcome::Failure::Network;
    }
    return outcome;
}

QNetworkRequest networkRequest(const HttpRequest& request) {
    QNetworkRequest result(request.url);
    for (const auto& [name, value] : request.headers)
        result.setRawHeader(name, value);
    result.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    if (request.sameOriginOnly)
        result.setAttribute(QNetworkRequest::RedirectPolicyAttribute,
                            QNetworkRequest::SameOriginRedirectPolicy);
    result.setTransferTimeout(int(request.timeout.count()));
    return result;
}

// Some servers end an idle connection with this status. It was meant for nobody, but the
// next request on that connection takes it for its answer and never reaches the service.
bool isFarewell(const QNetworkReply& reply) {
    return reply.attribute(QNetworkRequest::HttpStatusCodeAttribute) == 408;
}

// The other kept connections may have the same in store. With the name that its certificate
// is checked for written out, a request shares none of them.
QNetworkRequest onNewConnection(QNetworkRequest request) {
    request.setPeerVerifyName(request.url().host());
    request.setRawHeader("Connection", "close");
    return request;
}

} // namespace

VNSDKConnection::VNSDKConnection(std::shared_ptr<State> state) : state_(std::move(state)) {}

void VNSDKConnection::ask(QNetworkAccessManager& manager, const std::shared_ptr<State>& state,
                          const HttpRequest& content, const QNetworkRequest& request) {
    QNetworkReply* reply =
        content.body.isEmpty() ? manager.get(request) : manager.post(request, content.body);
    state->reply = reply;
    if (content.uploadProgress)
        QObject::connect(reply, &QNetworkReply::uploadProgress, reply, content.uploadProgress);
    if (content.downloadProgress)
        QObject::connect(reply, &QNetworkReply::downloadProgress, reply, content.downloadProgress);
    // Or Qt would collect a fast answer without an end before it tells of the first byte. With
    // a full buffer it would wait for somebody to read, and it stops somewhat before that.
    reply->setReadBufferSize(2 * longestAnswer);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [reply] {
        if (reply->bytesAvailable() > longestAnswer)
            reply->abort();
    });
    QObject::connect(reply, &QNetworkReply::finished, reply, [&manager, state, content, request, reply] {
        reply->deleteLater();
        if (!state->cancelled && isFarewell(*reply) && request.peerVerifyName().isEmpty())
            return ask(manager, state, content, onNewConnection(request));
        // Let go of what the callback holds, which may be this connection.
        const Finished finished = std::exchange(state->finished, {});
        if (state->cancelled)
            return;
        HttpOutcome outcome = outcomeOf(*reply);
        outcome.request = content;
        outcome.request.uploadProgress = outcome.request.downloadProgress = {};
        finished(std::move(outcome));
    });
}

std::shared_ptr<VNSDKConnection> VNSDKConnection::start(HttpRequest request, Finished finished) {
    return start([request = std::move(request)] { return request; }, std::move(finished));
}

std::shared_ptr<VNSDKConnection> VNSDKConnection::start(std::function<HttpRequest()> make,
                                                        Finished finished) {
    auto state = std::make_shared<State>();
    state->finished = std::move(finished);
    const bool running = network().run([state, make = std::move(make)](QNetworkAccessManager& manager) {
        if (state->cancelled) {
            state->finished = {};
            return;
        }
        const HttpRequest content = make();
        ask(manager, state, content, networkRequest(content));
    });
    if (!running)
        std::exchange(state->finished, {})({.failure = HttpOutcome::Failure::Network});
    return std::shared_ptr<VNSDKConnection>(new VNSDKConnection(std::move(state)));
}

HttpOutcome VNSDKConnection::startSynchronous(HttpRequest request) {
    Q_ASSERT(!platform::isMainThread());
    HttpOutcome outcome;
    std::binary_semaphore finished(0);
    start(std::move(request), [&](HttpOutcome result) {
        outcome = std::move(result);
        finished.release();
    });
    finished.acquire();
    return outcome;
}

void VNSDKConnection::cancelAll() {
    network().run([](QNetworkAccessManager& manager) {
        for (QNetworkReply* reply : manager.findChildren<QNetworkReply*>())
            reply->abort();
    });
}

QList<QNetworkCookie> VNSDKConnection::cookies(const QUrl& url) {
    std::promise<QList<QNetworkCookie>> cookies;
    const bool running = network().run(
        [&](QNetworkAccessManager& manager) { cookies.set_value(manager.cookieJar()->cookiesForUrl(url)); });
    return running ? cookies.get_future().get() : QList<QNetworkCookie>();
}

void VNSDKConnection::cancel() {
    if (state_->cancelled.exchange(true))
        return;
    network().run([state = state_](QNetworkAccessManager&) {
        if (state->reply)
            state->reply->abort();
    });
}
