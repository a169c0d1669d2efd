/*
 * Fetches files by address, with one Download for all who ask for the same one. A Download that
 * starts gets a Transfer, which writes to a part file; when all of it is there, place() moves it
 * to its target in the background, and ended() tells the registrations through the executor and
 * starts the next in line. The mutex in Private guards the list and the state of its downloads.
 * Events can arrive after a pause or cancellation, so each handler first checks whether the
 * download is still held, and where needed whether the attempt is still the current one.
 */
#include "LQDownloader.h"

#include "Base/Core/LQLogFactory.h"
#include "Transfer.h"
#include "platform/MainThread.h"
#include "platform/SerialQueue.h"

#include <QElapsedTimer>
#include <QFileInfo>

#include <atomic>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

constexpr int firstPatience = 10'000; // ms without a byte; the transfer's own for what has failed once
constexpr int attemptsWithoutProgress = 5;

LQError error(qint64 code, const QString& message, const QVariantMap& details = {}) {
    return {u"LQDownloadErrorDomain"_s, code, message, details};
}

struct Registration {
    qint64 token;
    LQDownloader::Progress progress;
    LQDownloader::Completed completed;
};

// One address, with all who asked for it.
struct Download {
    // Cancelled and asked for anew, an address may still be busy with its earlier file.
    const int number = [] {
        // Shared by all downloaders in the process, which don't share a lock; hence atomic.
        static std::atomic<int> count = 0;
        return ++count;
    }();
    LQDownloadReceipt receipt;
    bool overwrite = true;
    qint64 largestSize = 0;
    bool failedBefore = false;
    std::vector<Registration> registrations;
    // Raised before use, so the first registration gets 2.
    qint64 lastToken = 1;
    QElapsedTimer sinceProgress; // invalid: nothing told since the start
    std::unique_ptr<Transfer> transfer;
    int attempt = 0;      // the transfer's number: an earlier one may still have something to say
    bool placing = false; // all is fetched; nothing can stop it any more

    const QUrl& url() const { return receipt.file.srcUrl; }
    // Number 7 with the target "a.zip" gives "a.zip.part7", next to the target.
    QString partPath() const { return u"%1.part%2"_s.arg(receipt.file.diskFilePath).arg(number); }
    bool isDownloading() const { return receipt.status == LQDownloadStatus::Downloading; }
    bool isWaiting() const { return receipt.status == LQDownloadStatus::Waiting; }
};

using DownloadPtr = std::shared_ptr<Download>;

} // namespace

// The lock is held for bookkeeping only: never while a file is placed, nor while
// a callback runs.
struct LQDownloader::Private : std::enable_shared_from_this<Private> {
    explicit Private(const QString& name) : module(name) {}

    DownloadPtr find(const QUrl& url) const {
        const auto found = std::ranges::find(downloads, url, &Download::url);
        return found == downloads.end() ? nullptr : *found;
    }
    // False once a download was cancelled or has completed; late events are dropped by this.
    bool holds(const DownloadPtr& download) const { return std::ranges::count(downloads, download) > 0; }
    // Includes downloads whose file is being placed, as they stay Downloading until ended().
    qint64 running() const { return std::ranges::count_if(downloads, &Download::isDownloading); }

    // These four expect the caller to hold the mutex, as does log(), which counts the running
    // ones.
    void start(const DownloadPtr& download);
    void pause(Download& download);
    void cancel(const DownloadPtr& download);
    void startNext();

    // These four take the mutex themselves, so they must not be called with it held: it isn't
    // recursive.
    void progressed(const DownloadPtr& download, qint64 fetched, qint64 expected);
    void transferred(const DownloadPtr& download, int attempt, const TransferResult& result);
    void place(const DownloadPtr& download);
    void ended(const DownloadPtr& download, const std::optional<LQError>& error);

    void log(const QString& message) const {
        LQLog(u"LQDownload"_s, u"[Download] %1 (%2, %3 running)"_s.arg(message, module).arg(running()));
    }

    const QString module;
    mutable std::mutex mutex;
    std::vector<DownloadPtr> downloads; // in the order they were added
    int maxConcurrentCount = 3;
    bool inFIFO = true;
    bool autoStart = true;
    qint64 progressInterval = 300; // ms
    Executor execute = platform::runOnMainThread;
};

// Starts a download from any state but Downloading. At the limit it leaves the status as it was,
// so only one that is already Waiting is picked up later by startNext().
void LQDownloader::Private::start(const DownloadPtr& download) {
    if (download->isDownloading())
        return;
    if (running() >= maxConcurrentCount)
        return log(u"task can't start, cause of reaching to max concurrent count."_s);
    download->receipt.status = LQDownloadStatus::Downloading;
    log(u"task resumed."_s);
    // It was paused while its file was being placed and is now started again. Nothing is left to
    // fetch; ended() will set the final status.
    if (download->placing)
        return;
    QNetworkRequest request(download->url());
    request.setTransferTimeout(download->failedBefore ? 0 : firstPatience);
    // The event keeps its own copy of the number, so transferred() can tell a failure of this
    // attempt from one of an attempt before a pause.
    const int attempt = ++download->attempt;
    // Weak, so that an event that comes after the downloader is gone finds nothing to call, and a
    // transfer doesn't keep its owner alive.
    const std::weak_ptr<Private> weak = weak_from_this();
    download->transfer = std::make_unique<Transfer>(
        TransferRequest{request, download->partPath(), attemptsWithoutProgress, download->largestSize},
        Transfer::Events{[weak, download](qint64 fetched, qint64 expected) {
                             if (const auto self = weak.lock())
                                 self->progressed(download, fetched, expected);
                         },
                         [weak, download, attempt](const TransferResult& result) {
                             if (const auto self = weak.lock())
                                 self->transferred(download, attempt, result);
                         }});
}

// Ends the transfer but keeps the part file, unlike cancel(). The place that becomes free isn't
// filled from here. While a file is being placed only the status changes, and ended() overwrites
// it.
void LQDownloader::Private::pause(Download& download) {
    if (!download.isDownloading() && !download.isWaiting())
        return;
    download.transfer.reset();
    download.receipt.status = LQDownloadStatus::Paused;
    log(u"task paused."_s);
}

// Drops the download without calling `completed`. Callbacks already handed to the executor have
// their own copy of the registrations and still run.
void LQDownloader::Private::cancel(const DownloadPtr& download) {
    download->transfer.reset();
    download->receipt.status = LQDownloadStatus::Failed;
    download->registrations.clear();
    // During placing the part file is in use by place(), which together with ended() sees to it.
    if (!download->placing)
        discardPart(download->partPath());
    // cancelAllTasks() passes a reference into this very list, so `download` must not be used
    // after this.
    std::erase(downloads, download);
    log(u"task cancelled."_s);
}

// Starts at most one download, the oldest or the newest that is Waiting. Paused and failed ones
// are passed over until someone starts them.
void LQDownloader::Private::startNext() {
    const auto startFirst = [this](auto first, auto last) {
        const auto waiting = std::find_if(first, last, [](const auto& each) { return each->isWaiting(); });
        if (waiting != last)
            start(*waiting);
    };
    if (inFIFO)
        startFirst(downloads.begin(), downloads.end());
    else
        startFirst(downloads.rbegin(), downloads.rend());
}

void LQDownloader::Private::progressed(const DownloadPtr& download, qint64 fetched, qint64 expected) {
    if (expected <= 0)
        return;
    const std::lock_guard lock(mutex);
    LQDownloadFileInfo& file = download->receipt.file;
    // Stored even when no callback follows, so that receipts are up to date.
    file.totalFetchedSize = fetched;
    file.totalExpectedSize = expected;
    QElapsedTimer& since = download->sinceProgress;
    // The first report passes because the timer is invalid, the last because both sizes are equal.
    // In between, with 300 ms, one that comes 100 ms after the last is dropped.
    if (!holds(download) || (since.isValid() && since.elapsed() < progressInterval && fetched != expected))
        return;
    since.start();
    // Pages compare the fraction with what they were told earlier: in single precision.
    const double fraction = float(fetched) / float(expected);
    // The callbacks work on copies, since the registrations and the file can change before the
    // executor gets to them. `file` is a reference here, but the capture copies what it refers to.
    execute([registrations = download->registrations, file, fraction] {
        for (const Registration& each : registrations) {
            if (each.progress)
                each.progress(file, fraction);
        }
    });
}

void LQDownloader::Private::transferred(const DownloadPtr& download, int attempt,
                                        const TransferResult& result) {
    {
        const std::lock_guard lock(mutex);
        if (!holds(download))
            return;
        // Comes before the check of the attempt: a whole file is of use whichever attempt fetched
        // it.
        if (result.whole) {
            // Also when it was paused this very moment, or paused and started again.
            download->placing = true;
            download->transfer.reset();
            // The strong pointer keeps Private alive until the file is dealt with, even if the
            // downloader is destroyed meanwhile.
            return platform::runInBackground(
                [self = shared_from_this(), download] { self->place(download); });
        }
        // A failure counts only for the running attempt: if attempt 1 was paused and attempt 2
        // started, what 1 still reports is ignored.
        if (attempt != download->attempt || !download->isDownloading())
            return;
    }
    // Outside the block, because ended() locks the mutex again. Without an error of its own, the
    // transfer got an answer that is no file, and the status says which.
    ended(download, result.error ? *result.error
                                 : error(LQDownloadBadStatus,
                                         u"[Download] unexpected HTTP status %1."_s.arg(result.status)));
}

void LQDownloader::Private::place(const DownloadPtr& download) {
    {
        const std::lock_guard lock(mutex);
        // Cancelled before placing began: cancel() left the part file to this.
        if (!holds(download))
            return discardPart(download->partPath());
    }
    const QString target = download->receipt.file.diskFilePath;
    if (!download->overwrite && QFileInfo::exists(target))
        return ended(download, error(LQDownloadFileExists,
                                     u"[Download] finish one task, but file exists, move file failed."_s));
    // Runs without the lock, so a cancellation can come in between; the file then stays at its
    // target, and ended() tells nobody.
    const auto failure = placeFile(download->partPath(), target);
    ended(download, failure ? std::optional(error(LQDownloadCopyFailed, failure->message, failure->details))
                            : std::nullopt);
}

void LQDownloader::Private::ended(const DownloadPtr& download, const std::optional<LQError>& error) {
    const std::lock_guard lock(mutex);
    download->placing = false;
    // Before the check below, since a download cancelled during placing may still have its part
    // file.
    if (error)
        discardPart(download->partPath());
    if (!holds(download))
        return;
    download->transfer.reset();
    // Lets the first progress after a new start through at once.
    download->sinceProgress.invalidate();
    download->failedBefore = error.has_value();
    download->receipt.status = error ? LQDownloadStatus::Failed : LQDownloadStatus::Completed;
    // A completed download leaves the list, so asking for its address again fetches it anew. A
    // failed one stays with its registrations, which hear of the next try as well.
    if (!error)
        std::erase(downloads, download);
    log(error ? u"complete with error: %1."_s.arg(error->message) : u"finish one task, successfully."_s);
    execute([registrations = download->registrations, file = download->receipt.file, error] {
        for (const Registration& each : registrations) {
            if (each.completed)
                each.completed(file, error);
        }
    });
    // Last, when the new status has already freed a place; also after a failure.
    if (autoStart)
        startNext();
}

// Must be owned by a shared_ptr, or weak_from_this() in start() would give an empty pointer.
LQDownloader::LQDownloader(const QString& module) : d_(std::make_shared<Private>(module)) {}

LQDownloader::~LQDownloader() {
    cancelAllTasks();
}

// This and the other setters don't take the mutex, so they belong before the first download.
void LQDownloader::setMaxConcurrentCount(int count) {
    d_->maxConcurrentCount = count;
}

void LQDownloader::setInFIFO(bool oldestFirst) {
    d_->inFIFO = oldestFirst;
}

void LQDownloader::setAutoStartATaskInQueueAfterOneDone(bool start) {
    d_->autoStart = start;
}

void LQDownloader::setProgressCallbackInterval(double seconds) {
    d_->progressInterval = qint64(seconds * 1000);
}

// The executor has to queue the function and return: progressed() and ended() call it with the
// mutex held, and a callback that used the downloader at once would lock it a second time.
void LQDownloader::setExecutor(Executor executor) {
    d_->execute = std::move(executor);
}

std::optional<LQDownloadToken> LQDownloader::download(const LQDownloadConfig& config, Progress progress,
                                                      Completed completed) {
    if (config.srcUrl.isEmpty() || config.diskFilePath.isEmpty()) {
        const LQError refusal = config.srcUrl.isEmpty()
                                    ? error(LQDownloadBadUrl, u"[Download] bad request url."_s)
                                    : error(LQDownloadBadPath, u"[Download] bad disk filepath."_s);
        // A refusal also goes through the executor, with an empty file info, and not straight from
        // this call.
        if (completed)
            d_->execute([completed, refusal] { completed({}, refusal); });
        return {};
    }
    const std::lock_guard lock(d_->mutex);
    DownloadPtr download = d_->find(config.srcUrl);
    // Who asks for an address already in the list joins that download: path, overwriting and size
    // limit remain those of the first request.
    if (!download) {
        download = std::make_shared<Download>();
        download->receipt.file = {config.srcUrl, config.diskFilePath};
        download->overwrite = config.overwrite;
        download->largestSize = config.largestSize;
        d_->downloads.push_back(download);
    }
    const qint64 token = ++download->lastToken;
    download->registrations.push_back({token, std::move(progress), std::move(completed)});
    // Does nothing if it is running already, but resumes a paused download and retries a failed
    // one.
    d_->start(download);
    return LQDownloadToken{config.srcUrl, token};
}

void LQDownloader::startTask(const QUrl& url) {
    const std::lock_guard lock(d_->mutex);
    if (const DownloadPtr download = d_->find(url))
        d_->start(download);
}

void LQDownloader::startAllTasks() {
    const std::lock_guard lock(d_->mutex);
    // Paused and failed ones are marked too, so that those beyond the limit get their turn from
    // startNext(). With five downloads and a limit of three, three start and two wait.
    for (const DownloadPtr& download : d_->downloads) {
        if (!download->isDownloading())
            download->receipt.status = LQDownloadStatus::Waiting;
    }
    for (const DownloadPtr& download : d_->downloads) {
        if (d_->running() >= d_->maxConcurrentCount)
            break;
        d_->start(download);
    }
}

void LQDownloader::pause(const QUrl& url) {
    const std::lock_guard lock(d_->mutex);
    if (const DownloadPtr download = d_->find(url))
        d_->pause(*download);
}

// Waiting ones are paused as well, which leaves startNext() nothing to pick.
void LQDownloader::pauseAllTasks() {
    const std::lock_guard lock(d_->mutex);
    for (const DownloadPtr& download : d_->downloads)
        d_->pause(*download);
}

// Ends the download for everyone who asked for the address, unlike the one that takes a token.
void LQDownloader::cancelTask(const QUrl& url) {
    const std::lock_guard lock(d_->mutex);
    if (const DownloadPtr download = d_->find(url))
        d_->cancel(download);
}

void LQDownloader::cancelTask(const LQDownloadToken& token) {
    const std::lock_guard lock(d_->mutex);
    const DownloadPtr download = d_->find(token.srcUrl);
    if (!download)
        return;
    std::erase_if(download->registrations,
                  [&](const Registration& each) { return each.token == token.levelTokenId; });
    // Others may still want the file; only when the last of them has gone is the download itself
    // cancelled.
    if (download->registrations.empty())
        d_->cancel(download);
}

void LQDownloader::cancelAllTasks() {
    const std::lock_guard lock(d_->mutex);
    // cancel() removes from the list, which would upset a loop over its elements.
    while (!d_->downloads.empty())
        d_->cancel(d_->downloads.back());
}

// Copies taken under the lock. Completed downloads are no longer among them, failed ones are.
QList<LQDownloadReceipt> LQDownloader::allReceipts() const {
    const std::lock_guard lock(d_->mutex);
    QList<LQDownloadReceipt> receipts;
    for (const DownloadPtr& download : d_->downloads)
        receipts << download->receipt;
    return receipts;
}
