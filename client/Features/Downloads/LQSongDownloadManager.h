#pragma once

#include "LQSongDownloadStatisticTechNode.h"
#include "SongDownloadNeeds.h"
#include "Transfer/LQDownloader.h"
#include "platform/SerialQueue.h"

#include <QObject>
#include <QTimer>

// All on the main thread. Starting, pausing or removing all tells of the list only.
// One task: "songId" and "status" (LQDownloadStatus).
inline const QString LQSongDownloadStatusChangedNotification =
    QStringLiteral("LQSongDownloadStatusChangedNotification");
// Twice a second while songs come in: "downloadingInfos", a list of "songId" and "progress".
inline const QString LQSongDownloadProgressNotification =
    QStringLiteral("LQSongDownloadProgressNotification");
inline const QString LQSongDownloadListChangedNotification =
    QStringLiteral("LQSongDownloadListChangedNotification");

// "count" of them all.
inline const QString LQSongDownloadCountNotification = QStringLiteral("LQSongDownloadCountNotification");

// One song on its way into local music.
struct LQSongDownloadTaskNode {
    qint64 songId = 0;
    qint64 quality = 0; // asked for, then the one granted
    std::shared_ptr<LQRemoteSong> song;
    LQDownloadStatus taskStatus = LQDownloadStatus::Waiting;
    double progress = 0; // 0 to 1
    QUrl url;            // granted; none until then and after a failure
    LQSongDownloadStatisticTechNode techNode;

    bool asksForRights = false;  // the answer is on its way
    bool handedToEngine = false; // the engine knows the URL
    bool mayHaveExpired = false; // the URL was granted before a pause
    bool importing = false;      // fetched; nothing stops it any more

    // Goes on by itself, now or when others have ended.
    bool isUnderWay() const {
        return taskStatus == LQDownloadStatus::Waiting || taskStatus == LQDownloadStatus::Downloading;
    }
};

// Downloads songs for offline play: three at a time, in the order in which they
// were added, one task a song. Each needs the service's leave first, which names
// the file. Unfinished tasks come back after a restart, from the first byte, and
// all of them pause while there is no network.
//
// Main thread only.
class LQSongDownloadManager : public QObject {
    Q_OBJECT
public:
    using Node = std::shared_ptr<const LQSongDownloadTaskNode>;
    using SongIdAndQuality = std::pair<qint64, qint64>;

    static LQSongDownloadManager& instance();

    explicit LQSongDownloadManager(std::unique_ptr<SongDownloadNeeds> needs);
    ~LQSongDownloadManager() override; // waits for an import

    // Asks for the right first and explains a refusal.
    void addTask(const SongIdAndQuality& song);
    // Each song's right is asked for when its turn comes.
    void addTasks(const QList<SongIdAndQuality>& songs);

    void startTasks(const QList<qint64>& songIds);
    void startAllTasks();
    void retryTask(qint64 songId); // as a start, with a refusal explained
    void pauseTask(qint64 songId);
    void pauseAllTasks();
    void cancelTask(qint64 songId);
    void cancelAllTasks();

    QList<Node> allTaskNodes() const;

private:
    using Task = std::shared_ptr<LQSongDownloadTaskNode>;
    enum class Added { Nothing, New, Existing };

    Task find(qint64 songId) const;
    void restore();
    void fetchNames();
    void add(const QList<SongIdAndQuality>& songs);
    Added addSong(const std::shared_ptr<LQRemoteSong>& song, qint64 quality);

    void fillSlots();
    void begin(const Task& task);
    void requestRights(const Task& task);
    void handToEngine(const Task& task);
    void start(const Task& task);
    void completed(const Task& task, const LQDownloadFileInfo& file, const std::optional<LQError>& error);
    void imported(const Task& task, bool succeeded);
    void fail(const Task& task);
    void leaveEngine(const Task& task);

    void tellStatus(const Task& task) const;
    void tellList() const;
    void tellCount() const;
    void tellProgress();
    void networkChanged();

    std::unique_ptr<SongDownloadNeeds> needs_;
    QList<Task> tasks_;
    int removals_ = 0; // so that what was read before one is read again
    LQDownloader downloader_;
    QTimer progressTimer_;
    platform::SerialQueue worker_; // last: what runs on it uses the rest
};
