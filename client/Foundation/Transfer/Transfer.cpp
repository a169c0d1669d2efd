#include "Transfer.h"

#include "AnswerPlan.h"
#include "Base/Utils/NetworkThread.h"
#include "PartFile.h"

#include <QTimer>

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

constexpr int patience = 60'000; // ms without a byte

// Qt fetches on while a slow disk takes its time, and tells of the first byte only after a fast
// answer's last: without a bound, all of it would be in memory.
constexpr qint64 readAhead = 1 << 20;

NetworkThread& thread() {
    static NetworkThread& transfers = NetworkThread::start(u"transfers"_s);
    return transfers;
}

// Says which version of a file an answer is about. Weak entity tags don't: two
// files that differ in bytes may share one.
QByteArray validatorOf(const QNetworkReply& reply) {
    const QByteArray tag = reply.rawHeader("ETag");
    return tag.isEmpty() || tag.startsWith("W/") ? reply.rawHeader("Last-Modified") : tag;
}

AnswerHead headOf(const QNetworkReply& reply) {
    const QVariant length = reply.header(QNetworkRequest::ContentLengthHeader);
    return {reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(),
            reply.rawHeader("Content-Range"), length.isValid() ? length.toLongLong() : -1,
            validatorOf(reply)};
}

// What callers know these failures by.
qint64 codeOf(QNetworkReply::NetworkError error) {
    switch (error) {
    case QNetworkReply::OperationCanceledError:
    case QNetworkReply::TimeoutError:
        return TransferTimedOut;
    case QNetworkReply::HostNotFoundError:
        return -1003;
    case QNetworkReply::ConnectionRefusedError:
        return -1004;
    case QNetworkReply::RemoteHostClosedError:
        return -1005;
    default:
        return -1;
    }
}

// Nothing is wrong with the request: a moment later it may go on over another connection.
bool isLostConnection(QNetworkReply::NetworkError error) {
    switch (error) {
    case QNetworkReply::RemoteHostClosedError:
    case QNetworkReply::UnknownNetworkError:
    case QNetworkReply::HostNotFoundError:
    case QNetworkReply::ConnectionRefusedError:
        return true;
    default:
        return codeOf(error) == TransferTimedOut;
    }
}

} // namespace

// Lives on the transfers' thread, all but the flag.
struct Transfer::Private : std::enable_shared_from_this<Private> {
    Private(TransferRequest what, Events who) : request(std::move(what)), events(std::move(who)) {}

    void ask(QNetworkAccessManager& manager);
    void askAgain();
    bool takesBody(); // false: this answer is done with
    void read();
    void answerEnded();
    void fail(const QString& domain, qint64 code, const QString& message);
    void failOnDisk();
    void finish(TransferResult result);
    void letGo();

    TransferRequest request;
    Events events;
    std::atomic<bool> stopped = false;

    std::optional<PartFile> part;
    QNetworkReply* reply = nullptr;
    std::optional<AnswerPlan> plan; // once the answer's head is here
    qint64 asked = 0;               // the first byte of the range asked for
    bool mayResume = true;
    qint64 furthest = 0; // bytes that there have ever been
    int attempts = 0;    // without getting further
};

Transfer::Transfer(TransferRequest request, Events events)
    : d_(std::make_shared<Private>(std::move(request), std::move(events))) {
    thread().run([d = d_](QNetworkAccessManager& manager) {
        if (!d->stopped)
            d->ask(manager);
    });
}

Transfer::~Transfer() {
    stop();
}

void Transfer::stop() {
    if (!d_->stopped.exchange(true))
        thread().run([d = d_](QNetworkAccessManager&) {
            d->letGo();
            d->events = {};
        });
}

void Transfer::Private::ask(QNetworkAccessManager& manager) {
    part.emplace(request.partPath);
    plan.reset();
    QNetworkRequest get = request.request;
    // Of a compressed answer, a range would be one of other bytes.
    get.setRawHeader("Accept-Encoding", "identity");
    get.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    if (get.transferTimeout() <= 0 || attempts > 0)
        get.setTransferTimeout(patience);
    asked = mayResume ? part->resumableSize(get.url()) : 0;
    furthest = std::max(furthest, asked);
    if (asked > 0) {
        get.setRawHeader("Range", "bytes=" + QByteArray::number(asked) + '-');
        get.setRawHeader("If-Range", part->validator());
    }
    reply = manager.get(get);
    reply->setReadBufferSize(readAhead);
    QObject::connect(reply, &QNetworkReply::readyRead, reply, [self = shared_from_this()] { self->read(); });
    QObject::connect(reply, &QNetworkReply::finished, reply,
                     [self = shared_from_this()] { self->answerEnded(); });
}

void Transfer::Private::askAgain() {
    QNetworkAccessManager& manager = *reply->manager();
    letGo();
    ask(manager);
}

bool Transfer::Private::takesBody() {
    plan = planAnswer(headOf(*reply), asked, part->validator());
    switch (plan->action) {
    case AnswerPlan::Append:
        if (part->goOn())
            return true;
        failOnDisk();
        return false;
    case AnswerPlan::StartAfresh:
        if (part->startAfresh(request.request.url(), validatorOf(*reply)))
            return true;
        failOnDisk();
        return false;
    case AnswerPlan::Complete:
        finish({.whole = true});
        return false;
    case AnswerPlan::AskForWhole:
        mayResume = false;
        askAgain();
        return false;
    case AnswerPlan::NoFile:
        finish({});
        return false;
    }
    return false;
}

void Transfer::Private::read() {
    if (stopped || (!plan && !takesBody()))
        return;
    const QByteArray bytes = reply->readAll();
    if (bytes.isEmpty())
        return;
    if (request.largestSize > 0 &&
        std::max(plan->expected, part->size() + bytes.size()) > request.largestSize) {
        constexpr qint64 tooLong = -1103;
        PartFile::remove(request.partPath);
        return fail(TransferErrorDomain, tooLong, u"The answer is too long."_s);
    }
    if (!part->write(bytes))
        return failOnDisk();
    if (part->size() > furthest) {
        furthest = part->size();
        attempts = 0;
    }
    if (events.progress)
        events.progress(part->size(), plan->expected);
}

void Transfer::Private::answerEnded() {
    if (stopped || thread().hasEnded())
        return;                           // at the application's end nobody can use the news
    const auto self = shared_from_this(); // the connections to the answer hold this
    if (reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).isValid()) {
        const QNetworkReply* const answer = reply;
        read();
        if (reply != answer)
            return; // done with it
    }
    auto error = reply->error();
    QString message = reply->errorString();
    if (error == QNetworkReply::NoError && plan->expected >= 0 && part->size() != plan->expected) {
        error = QNetworkReply::RemoteHostClosedError;
        message = u"The answer ended early."_s;
    }
    if (error == QNetworkReply::NoError)
        return finish({.whole = true});
    // A service that is slow to begin gets a second chance, with all patience.
    const bool isSlowStart = furthest == 0 && attempts == 0;
    const bool canGoOn =
        isLostConnection(error) && (isSlowStart || part->resumableSize(request.request.url()) > 0);
    if (canGoOn && attempts < request.attemptsWithoutProgress) {
        // At once, then later and later: a network that comes back takes some seconds.
        const std::chrono::seconds pause(attempts++);
        return QTimer::singleShot(pause, reply, [self] {
            if (!self->stopped)
                self->askAgain();
        });
    }
    fail(TransferErrorDomain, codeOf(error), message);
}

void Transfer::Private::fail(const QString& domain, qint64 code, const QString& message) {
    finish({.error = LQError{domain, code, message, {}}});
}

void Transfer::Private::failOnDisk() {
    fail(u"LQFileErrorDomain"_s, part->errorCode(), part->errorString());
}

void Transfer::Private::finish(TransferResult result) {
    const auto self = shared_from_this();
    result.status = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    result.headers = reply->rawHeaderPairs();
    if (result.whole && (result.status == 206 || result.status == 416))
        result.status = 200; // it came in parts, which is no concern of the caller
    letGo();
    if (result.whole)
        PartFile(request.partPath).forgetOrigin();
    const Events last = std::exchange(events, {}); // what they hold may be this transfer
    if (!stopped && last.finished)
        last.finished(result);
}

void Transfer::Private::letGo() {
    if (part)
        part->close();
    if (QNetworkReply* const answer = std::exchange(reply, nullptr)) {
        // First: aborting ends it. Only what was connected here: Qt's HTTP thread learns of the
        // end by the answer's other signals, and would keep the connection, one of six to a host.
        answer->disconnect(answer);
        answer->abort();
        answer->deleteLater();
    }
}

void discardPart(const QString& partPath) {
    thread().run([partPath](QNetworkAccessManager&) { PartFile::remove(partPath); });
}
