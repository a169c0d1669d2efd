#include "VNSDKConnection.h"

#include "CookieStore.h"

#include <QCoreApplication>
#include <QMutex>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPointer>
#include <QThread>

#include <atomic>

using namespace Qt::StringLiterals;

struct VNSDKConnection::State {
    Finished finished;
    std::atomic<bool> cancelled = false;
    QPointer<QNetworkReply> reply; // used on the network thread only
};

namespace {

// The network thread and the one access manager on it. Both end with the
// application; what is under way then fails, and so does all that comes later.
class Network : public QObject {
public:
    static Network& instance() {
        static Network& network = *new Network; // callers may outlive the application object
        return network;
    }

    // Runs the task on the network thread; false when that has ended.
    bool run(std::function<void(QNetworkAccessManager&)> task) {
        const QMutexLocker lock(&mutex_);
        if (ended_)
            return false;
        QMetaObject::invokeMethod(
            this, [this, task = std::move(task)] { task(*manager_); }, Qt::QueuedConnection);
        return true;
    }

private:
    Network() {
        thread_.setObjectName(u"network"_s);
        moveToThread(&thread_);
        thread_.start();
        QMetaObject::invokeMethod(this, [this] {
            manager_ = std::make_unique<QNetworkAccessManager>();
            manager_->setCookieJar(new CookieStore(CookieStore::defaultPath()));
        });
        qAddPostRoutine([] { instance().end(); });
    }

    void end() {
        {
            const QMutexLocker lock(&mutex_);
            ended_ = true;
        }
        const auto stop = [this] {
            for (QNetworkReply* reply : manager_->findChildren<QNetworkReply*>())
                reply->abort();
            manager_.reset();
        };
        QMetaObject::invokeMethod(this, stop, Qt::BlockingQueuedConnection);
        thread_.quit();
        thread_.wait();
    }

    QMutex mutex_;
    bool ended_ = false;
    QThread thread_;
    std::unique_ptr<QNetworkAccessManager> manager_;
};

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
    case QNetworkReply::OperationCanceledError: // a cancelled request doesn't come here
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
    result.setTransferTimeout(int(request.timeout.count()));
    return result;
}

} // namespace

VNSDKConnection::VNSDKConnection(std::shared_ptr<State> state) : state_(std::move(state)) {}

std::shared_ptr<VNSDKConnection> VNSDKConnection::start(HttpRequest request, Finished finished) {
    return start([request = std::move(request)] { return request; }, std::move(finished));
}

std::shared_ptr<VNSDKConnection> VNSDKConnection::start(std::function<HttpRequest()> make,
                                                        Finished finished) {
    auto state = std::make_shared<State>();
    state->finished = std::move(finished);
    const bool running =
        Network::instance().run([state, make = std::move(make)](QNetworkAccessManager& manager) {
            if (state->cancelled) {
                state->finished = {};
                return;
            }
            const HttpRequest content = make();
            const QNetworkRequest request = networkRequest(content);
            QNetworkReply* reply =
                content.body.isEmpty() ? manager.get(request) : manager.post(request, content.body);
            state->reply = reply;
            if (content.uploadProgress)
                QObject::connect(reply, &QNetworkReply::uploadProgress, reply, content.uploadProgress);
            QObject::connect(reply, &QNetworkReply::finished, reply, [state, reply] {
                reply->deleteLater();
                // Let go of what the callback holds, which may be this connection.
                const Finished finished = std::exchange(state->finished, {});
                if (!state->cancelled)
                    finished(outcomeOf(*reply));
            });
        });
    if (!running)
        std::exchange(state->finished, {})({.failure = HttpOutcome::Failure::Network});
    return std::shared_ptr<VNSDKConnection>(new VNSDKConnection(std::move(state)));
}

void VNSDKConnection::cancel() {
    if (state_->cancelled.exchange(true))
        return;
    Network::instance().run([state = state_](QNetworkAccessManager&) {
        if (state->reply)
            state->reply->abort();
    });
}
