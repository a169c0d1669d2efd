#pragma once

#include "Base/Core/LQError.h"

#include <QList>
#include <QUrl>

#include <functional>
#include <memory>
#include <optional>

// The numbers are what pages and notifications know.
enum class LQDownloadStatus : qint64 {
    Waiting = 1001,
    Downloading = 1003,
    Paused = 1004,
    Completed = 1005,
    Failed = 1006,
};

struct LQDownloadConfig {
    QUrl srcUrl;
    QString diskFilePath; // its folder has to exist
    bool overwrite = true;
    qint64 largestSize = 0; // in bytes: a longer answer is a failure; 0: none is
};

struct LQDownloadFileInfo {
    QUrl srcUrl;
    QString diskFilePath;
    qint64 totalFetchedSize = 0;
    qint64 totalExpectedSize = 0; // 0: the service didn't say
};

struct LQDownloadReceipt {
    LQDownloadFileInfo file;
    LQDownloadStatus status = LQDownloadStatus::Waiting;
};

struct LQDownloadToken {
    QUrl srcUrl;
    qint64 levelTokenId = 0;
};

// "LQDownloadErrorDomain". What the network or the disk says comes as it is.
enum LQDownloadErrorCode {
    LQDownloadBadUrl = 1,
    LQDownloadBadPath = 2,
    LQDownloadFileExists = 4,
    LQDownloadCopyFailed = 5,
    LQDownloadBadStatus = 6, // the service answered with something else than the file
};

// Files fetched by URL into given places, a few at a time, for one owner. Whoever
// asks for an address that is on its way already shares that download, and its
// place. Each module has its own; any thread may use it.
//
// A finished download leaves at once. A failed one stays, with its callbacks,
// until it is started again (from the first byte) or cancelled. Nothing is kept
// across runs.
class LQDownloader {
public:
    // Runs callbacks, later: by default on the main thread's event loop.
    using Executor = std::function<void(std::function<void()>)>;
    using Progress = std::function<void(const LQDownloadFileInfo& file, double fraction)>;
    // Without a file when the request itself was refused. Never after a cancellation.
    using Completed = std::function<void(const std::optional<LQDownloadFileInfo>& file,
                                         const std::optional<LQError>& error)>;

    explicit LQDownloader(const QString& module = QStringLiteral("default"));
    ~LQDownloader(); // cancels all

    // Before the first download.
    void setMaxConcurrentCount(int count); // 3
    void setInFIFO(bool oldestFirst);      // true
    // Whether the end of a download starts the next waiting one (true).
    void setAutoStartATaskInQueueAfterOneDone(bool start);
    void setProgressCallbackInterval(double seconds); // 0.3; the last byte is always told
    void setExecutor(Executor executor);

    // Adds or joins the download, and starts it when fewer than the limit run.
    std::optional<LQDownloadToken> download(const LQDownloadConfig& config, Progress progress,
                                            Completed completed);

    void startTask(const QUrl& url); // nothing when the limit is reached
    void startAllTasks();
    void pause(const QUrl& url); // keeps what has been fetched
    void pauseAllTasks();
    void cancelTask(const QUrl& url);
    void cancelTask(const LQDownloadToken& token); // goes on while others share it
    void cancelAllTasks();

    QList<LQDownloadReceipt> allReceipts() const; // in the order they were added

private:
    struct Private;
    std::shared_ptr<Private> d_;
};
