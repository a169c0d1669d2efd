#pragma once

#include "Base/Core/LQError.h"

#include <QNetworkReply>
#include <QNetworkRequest>

#include <functional>
#include <memory>
#include <optional>

// Failures of the network. Of the codes, only this one is more than a note for the log.
inline const QString TransferErrorDomain = QStringLiteral("NSURLErrorDomain");
constexpr qint64 TransferTimedOut = -1001;

// What a transfer fetches, and where it keeps what it has.
struct TransferRequest {
    // A GET; headers and the transfer time-out (0: 60 s without a byte) are taken from here.
    QNetworkRequest request;
    // The body so far. Its folder has to exist; one transfer at a time may use it.
    // Beside it, "<partPath>.origin" tells which version of which address it is
    // a part of: a later transfer goes on from there, also after a restart.
    QString partPath;
    // After a time-out or a lost connection the transfer goes on by itself, up to this often
    // without a new byte (once if none has ever come).
    int attemptsWithoutProgress = 0;
    qint64 largestSize = 0; // a longer body is a failure, and nothing of it stays; 0: none is
};

struct TransferResult {
    // Whole: `partPath` holds the body, all of it, and now belongs to the caller,
    // who moves it to its place (placeFile) or removes it.
    bool whole = false;
    int status = 0; // 0: no answer came
    QList<QNetworkReply::RawHeaderPair> headers = {};
    // Network, disk, or an answer that ended early. None when an answer came but
    // no file in it (`status` not 2xx): what that means is the caller's to judge.
    std::optional<LQError> error = {};
};

// One file on its way from the service to the disk. All transfers share one
// thread of their own. Any thread may use this class.
//
// Pausing is stopping and starting anew with the same partPath: the answer goes
// on at the next byte if the file at the service is still the same, else at the first.
class Transfer {
public:
    // Both run on the transfers' thread, which waits for them: hand longer work on.
    struct Events {
        // Bytes on the disk, and of the whole file; -1: the service doesn't say.
        std::function<void(qint64 fetched, qint64 expected)> progress;
        std::function<void(const TransferResult& result)> finished; // once, unless stopped before
    };

    Transfer(TransferRequest request, Events events); // starts at once
    ~Transfer();                                      // stops
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    // Keeps what has been fetched. Nothing more happens after an end. Doesn't wait: an event that runs on the
    // transfers' thread just now may end after this, no further one begins. A transfer started later with the
    // same partPath finds all that this one fetched.
    void stop();

private:
    struct Private;
    std::shared_ptr<Private> d_;
};

// Removes what a stopped transfer kept. Doesn't wait, but keeps its place in the
// order of stops and starts.
void discardPart(const QString& partPath);

// Puts a finished file at its place: whole or not at all, whatever stood there
// before stays until then. Also from one volume to another. Blocks.
[[nodiscard]] std::optional<LQError> placeFile(const QString& partPath, const QString& target);
