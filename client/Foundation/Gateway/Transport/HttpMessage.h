#pragma once

#include <QByteArray>
#include <QList>
#include <QUrl>

#include <chrono>
#include <functional>
#include <optional>
#include <utility>

// Headers in the order in which they stand in the message; names compare
// without case.
class HttpHeaders {
public:
    using Header = std::pair<QByteArray, QByteArray>;

    void set(const QByteArray& name, const QByteArray& value) {
        remove(name);
        headers_.append({name, value});
    }
    void remove(const QByteArray& name) {
        headers_.removeIf([&](const Header& header) { return isNamed(header, name); });
    }
    QByteArray value(const QByteArray& name) const {
        for (const Header& header : headers_) {
            if (isNamed(header, name))
                return header.second;
        }
        return {};
    }
    auto begin() const { return headers_.cbegin(); }
    auto end() const { return headers_.cend(); }

private:
    static bool isNamed(const Header& header, const QByteArray& name) {
        return header.first.compare(name, Qt::CaseInsensitive) == 0;
    }
    QList<Header> headers_;
};

struct HttpRequest {
    QUrl url;
    HttpHeaders headers;
    QByteArray body; // not empty: the request is a POST
    std::chrono::milliseconds timeout{30'000};
    bool sameOriginOnly = false; // a redirect elsewhere is a failure
    // Both on the network thread.
    std::function<void(qint64 sent, qint64 total)> uploadProgress = {};
    std::function<void(qint64 received, qint64 total)> downloadProgress = {}; // total -1: unknown
};

// What became of a request: an answer of any status, or the failure that kept
// one from arriving.
struct HttpOutcome {
    enum class Failure { TimedOut = 2, TooManyRedirects = 9, Network = 10011 };

    std::optional<Failure> failure = {};
    int status = 0;
    HttpHeaders headers = {};
    QByteArray body = {};
    HttpRequest request = {}; // that was sent, without its callbacks
};
