#include "LQSongDownloadManager.h"

#include "Account/LQAccount.h"
#include "Base/Core/LQLogFactory.h"
#include "Base/Utils/LQStringUtils.h"
#include "Base/Utils/LQURLUtils.h"
#include "Gateway/LQReachabilityManager.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Rights/LQRights.h"
#include "SongDownloadLibrary.h"
#include "SongFilePath.h"
#include "Statistics/LQStatistics.h"
#include "Widgets/HUD/LQToast.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <QCoreApplication>
#include <QDir>
#include <QPointer>

using namespace Qt::StringLiterals;
using enum LQDownloadStatus;

namespace {

constexpr int atOnce = 3;
constexpr int progressInterval = 500; // ms

void log(const QString& message) {
    LQLog(u"Default"_s, u"[Download Song] "_s + message);
}

void post(const QString& name, const QVariantMap& userInfo = {}) {
    platform::NotificationCenter::defaultCenter().post(name, nullptr, userInfo);
}

// Nothing that would read a file of this machine.
QUrl downloadUrl(const LQRemoteSong& song) {
    const QUrl url(song.downloadPath);
    return url.scheme() == "http"_L1 || url.scheme() == "https"_L1 ? url : QUrl();
}

// The song of a later record, which may tell little: what it leaves out stays as it was known.
std::shared_ptr<LQRemoteSong> updated(const LQRemoteSong& known, const LQRemoteSong& later, qint64 songId) {
    QVariantMap record = known.sourceDictionary();
    for (const auto& [key, value] : later.sourceDictionary().asKeyValueRange()) {
        if (!LQStringUtils::isEmpty(value))
            record.insert(key, value);
    }
    const auto song = std::make_shared<LQRemoteSong>(record);
    song->songId = songId; // whose place in the library it takes
    return song;
}

void reportAddress(const QUrl& url) {
    LQStatistics::commitEvent(u"downloadsonginfo"_s, LQURLUtils::parameters(url));
}

} // namespace

LQSongDownloadManager& LQSongDownloadManager::instance() {
    static auto& manager = []() -> LQSongDownloadManager& {
        auto* const one = new LQSongDownloadManager(std::make_unique<SongDownloadLibrary>());
        one->setParent(qApp); // an import under way is waited for at the end
        LQLocalMusic::setDownloadingCount([one] { return one->tasks_.size(); });
        return *one;
    }();
    return manager;
}

LQSongDownloadManager::LQSongDownloadManager(std::unique_ptr<SongDownloadNeeds> needs)
    : needs_(std::move(needs)), downloader_(u"song"_s), worker_(u"song downloads"_s) {
    QDir(SongFilePath::folder()).removeRecursively(); // what an earlier run left
    downloader_.setMaxConcurrentCount(atOnce);
    downloader_.setAutoStartATaskInQueueAfterOneDone(false);
    progressTimer_.setInterval(progressInterval);
    connect(&progressTimer_, &QTimer::timeout, this, &LQSongDownloadManager::tellProgress);

    auto& center = platform::NotificationCenter::defaultCenter();
    center.addObserver(this, LQNetworkStatusChangedNotification, [this](const auto&) { networkChanged(); });
    // Restored tasks wait for whoever they belong to.
    center.addObserver(this, LQUserDidChangeNotification, [this](const auto&) {
        if (LQAccount::authorized())
            fillSlots();
    });
    if (LQReachabilityManager::sharedIntance().isReachable())
        restore();
}

LQSongDownloadManager::~LQSongDownloadManager() = default;

// Finding, adding

LQSongDownloadManager::Task LQSongDownloadManager::find(qint64 songId) const {
    const auto found = std::ranges::find(tasks_, songId, [](const Task& task) { return task->songId; });
    return found == tasks_.end() ? nullptr : *found;
}

QList<LQSongDownloadManager::Node> LQSongDownloadManager::allTaskNodes() const {
    return {tasks_.begin(), tasks_.end()};
}

void LQSongDownloadManager::addTask(const SongIdAndQuality& song) {
    LQAccount::checkLoginWithCompletion([self = QPointer(this), song](const LQUser*, bool, bool cancelled) {
        if (cancelled)
            return;
        LQRights::authorizeAndFetchCopyURLWithId(song.first, song.second, true,
                                                 [=](const QVariantMap&, qint64 granted, bool failed) {
                                                     if (self && !failed)
                                                         self->add({{song.first, granted}});
                                                 });
    });
}

void LQSongDownloadManager::addTasks(const QList<SongIdAndQuality>& songs) {
    LQAccount::checkLoginWithCompletion([self = QPointer(this), songs](const LQUser*, bool, bool cancelled) {
        if (self && !cancelled)
            self->add(songs);
    });
}

void LQSongDownloadManager::add(const QList<SongIdAndQuality>& songs) {
    QList<qint64> ids;
    QHash<qint64, qint64> qualities;
    for (const auto& [songId, quality] : songs) {
        if (songId > 0) {
            ids << songId;
            qualities[songId] = quality;
        }
    }
    if (ids.isEmpty())
        return;
    needs_->songsByIds(ids, [=, this, self = QPointer(this)](const SongDownloadNeeds::Songs& details) {
        if (!self)
            return;
        SongDownloadNeeds::Qualities created;
        bool existing = false;
        bool missing = false;
        for (const qint64 id : ids) {
            const auto song = details.value(id);
            const Added added = song ? addSong(song, qualities[id]) : Added::Nothing;
            missing |= !song;
            existing |= added == Added::Existing;
            if (added == Added::New)
                created << std::pair(id, qualities[id]);
        }
        if (!created.isEmpty())
            worker_.async([needs = needs_.get(), created] { needs->save(created); });
        tellList();
        tellCount();
        fillSlots();
        LQToast::show(existing             ? u"歌曲正在下载"_s
                      : !created.isEmpty() ? u"成功加入下载列表"_s
                      : missing            ? u"网络错误，请稍候再试"_s
                                           : u"歌曲已下载"_s);
    });
}

LQSongDownloadManager::Added LQSongDownloadManager::addSong(const std::shared_ptr<LQRemoteSong>& song,
                                                            qint64 quality) {
    if (needs_->isLocal(song->songId)) {
        log(u"this song[id: %1] exists in local file, won't download again."_s.arg(song->songId));
        worker_.async([needs = needs_.get(), id = song->songId] { needs->forget(id); });
        return Added::Nothing;
    }
    Task task = find(song->songId);
    const bool isNew = !task;
    if (isNew) {
        task = std::make_shared<LQSongDownloadTaskNode>();
        task->songId = song->songId;
        task->quality = quality;
        task->song = song;
        task->techNode = LQSongDownloadStatisticTechNode(*song);
        tasks_ << task;
    }
    task->techNode.addEventTrackStage(u"addtask"_s, isNew ? u"new"_s : u"exists"_s);
    if (task->taskStatus == Downloading)
        task->techNode.addEventTrackStage(u"addtask"_s, u"exists-downloading"_s);
    else
        task->taskStatus = Waiting;
    return isNew ? Added::New : Added::Existing;
}

void LQSongDownloadManager::restore() {
    worker_.async([this, self = QPointer(this), removals = removals_] {
        const auto rows = needs_->unfinished();
        platform::runOnMainThread([=, this] {
            if (!self)
                return;
            if (removals != removals_) // what was read is no longer true
                return restore();
            for (const auto& [songId, quality] : rows) {
                const auto song = std::make_shared<LQRemoteSong>(); // known by name later
                song->songId = songId;
                if (!find(songId))
                    addSong(song, quality);
            }
            tellList();
            tellCount();
            if (LQAccount::authorized())
                fillSlots();
            fetchNames();
        });
    });
}

void LQSongDownloadManager::fetchNames() {
    QList<qint64> nameless;
    for (const Task& task : tasks_) {
        if (task->song->songName.isEmpty())
            nameless << task->songId;
    }
    if (nameless.isEmpty())
        return;
    needs_->songsByIds(nameless, [this, self = QPointer(this)](const SongDownloadNeeds::Songs& details) {
        if (!self)
            return;
        for (const Task& task : tasks_) {
            const auto song = details.value(task->songId);
            if (!song || !task->song->songName.isEmpty())
                continue;
            task->song = updated(*song, *task->song, task->songId); // its right may have come first
            task->techNode.describe(*song);
        }
        tellList();
    });
}

// Downloading

void LQSongDownloadManager::fillSlots() {
    if (!LQAccount::authorized())
        return; // the next sign-in calls again
    const auto running = [this] {
        return std::ranges::count(tasks_, Downloading, [](const Task& task) { return task->taskStatus; });
    };
    while (running() < atOnce) {
        const auto waiting =
            std::ranges::find(tasks_, Waiting, [](const Task& task) { return task->taskStatus; });
        if (waiting == tasks_.end())
            return;
        begin(Task(*waiting));
    }
}

void LQSongDownloadManager::begin(const Task& task) {
    task->taskStatus = Downloading;
    task->mayHaveExpired = !task->url.isEmpty();
    if (!progressTimer_.isActive())
        progressTimer_.start();
    if (task->url.isEmpty()) {
        task->techNode.addEventTrackStage(u"verifyrights"_s);
        requestRights(task);
    } else if (task->handedToEngine) {
        task->techNode.addEventTrackStage(u"resumetask"_s);
        reportAddress(task->url);
        downloader_.startTask(task->url);
    } else {
        handToEngine(task);
    }
    tellStatus(task);
}

void LQSongDownloadManager::requestRights(const Task& task) {
    if (std::exchange(task->asksForRights, true))
        return; // paused and started again before the answer
    const auto answered = [this, self = QPointer(this), task](const QVariantMap& record, qint64 quality,
                                                              bool failed) {
        task->asksForRights = false;
        if (!self || !tasks_.contains(task))
            return;
        fetchNames(); // if that has failed, the service may answer by now
        const LQRemoteSong song(record);
        if (failed || downloadUrl(song).isEmpty()) {
            log(u"request rights for songId[id: %1, quality: %2] failed."_s.arg(task->songId).arg(quality));
            task->techNode.addEventTrackStage(u"verifyrights"_s, u"failed"_s);
            return fail(task);
        }
        task->song = updated(*task->song, song, task->songId);
        task->url = downloadUrl(song);
        // Two songs may be one file at the service, and each needs its own here. A fragment isn't sent.
        task->url.setFragment(QString::number(task->songId));
        task->quality = quality;
        if (task->taskStatus != Downloading)
            return;
        task->techNode.addEventTrackStage(u"verifyrights"_s, u"succ-goto-addtask"_s);
        handToEngine(task);
    };
    LQRights::fetchCopyURLWithId(task->songId, task->quality, true, answered);
}

void LQSongDownloadManager::handToEngine(const Task& task) {
    task->handedToEngine = true;
    task->techNode.addEventTrackStage(u"startdownload"_s, u"may-not-really-start"_s);
    reportAddress(task->url);
    const auto isCurrent = [this, self = QPointer(this), task, url = task->url] {
        return self && tasks_.contains(task) && task->url == url;
    };
    downloader_.download(
        {task->url, SongFilePath::fetching(task->songId)},
        [=](const LQDownloadFileInfo&, double fraction) {
            if (isCurrent())
                task->progress = fraction;
        },
        [=, this](const std::optional<LQDownloadFileInfo>& file, const std::optional<LQError>& error) {
            if (isCurrent())
                completed(task, file.value_or(LQDownloadFileInfo()), error);
        });
}

void LQSongDownloadManager::completed(const Task& task, const LQDownloadFileInfo& file,
                                      const std::optional<LQError>& error) {
    const bool refused =
        error && error->domain == "LQDownloadErrorDomain"_L1 && error->code == LQDownloadBadStatus;
    if (refused && std::exchange(task->mayHaveExpired, false)) {
        leaveEngine(task);
        task->progress = 0;
        if (task->taskStatus == Downloading) {
            task->techNode.addEventTrackStage(u"verifyrights"_s);
            requestRights(task);
        }
        return;
    }
    task->techNode.setEnd(!error, file.totalExpectedSize);
    if (error) {
        log(u"download of %1 failed: %2"_s.arg(task->songId).arg(error->message));
        task->techNode.addEventTrackStage(u"enddownload"_s, u"failed"_s);
        task->techNode.commit();
        return fail(task);
    }
    task->techNode.addEventTrackStage(u"enddownload"_s, u"completed-0"_s);
    task->importing = true;
    task->taskStatus = Downloading; // also if it was paused at the last byte
    task->progress = 1;
    worker_.async([this, self = QPointer(this), task, song = task->song, fetched = file.diskFilePath] {
        const QString path = SongFilePath::importing(*song);
        const bool succeeded = QFile::rename(fetched, path) &&
                               // Some networks answer everything with a page to sign in at.
                               tonvale::hasSound(QFile::encodeName(path).toStdString()) &&
                               needs_->importSong(song, path);
        if (succeeded)
            needs_->forget(task->songId);
        QDir(QFileInfo(path).path()).removeRecursively();
        platform::runOnMainThread([=, this] {
            if (self && tasks_.contains(task)) // all may have been removed
                imported(task, succeeded);
        });
    });
}

void LQSongDownloadManager::imported(const Task& task, bool succeeded) {
    task->importing = false;
    if (!succeeded) {
        log(u"completed.failed. importing into local music failed."_s);
        task->techNode.addEventTrackStage(u"enddownload"_s, u"completed-import2local-failed"_s);
    }
    task->techNode.commit();
    if (!succeeded)
        return fail(task);
    task->taskStatus = Completed;
    tasks_.removeOne(task);
    ++removals_;
    tellStatus(task);
    tellCount();
    fillSlots();
}

// What it had is lost: the next start asks for the right again.
void LQSongDownloadManager::fail(const Task& task) {
    leaveEngine(task);
    task->taskStatus = Failed;
    task->progress = 0;
    tellStatus(task);
    fillSlots();
}

void LQSongDownloadManager::leaveEngine(const Task& task) {
    if (task->handedToEngine)
        downloader_.cancelTask(task->url);
    task->handedToEngine = false;
    task->url.clear();
}

// What the listener asks for

void LQSongDownloadManager::startTasks(const QList<qint64>& songIds) {
    for (const qint64 songId : songIds) {
        if (const Task task = find(songId))
            start(task);
        else
            log(u"one download task for songId[id: %1] not exists, won't start task."_s.arg(songId));
    }
}

void LQSongDownloadManager::start(const Task& task) {
    if (task->taskStatus == Downloading)
        return task->techNode.addEventTrackStage(u"starttask"_s, u"exists-be-downloading"_s);
    task->taskStatus = Waiting;
    tellStatus(task);
    fillSlots();
}

void LQSongDownloadManager::startAllTasks() {
    for (const Task& task : tasks_) {
        if (task->taskStatus != Downloading)
            task->taskStatus = Waiting;
    }
    fillSlots();
}

void LQSongDownloadManager::retryTask(qint64 songId) {
    const Task task = find(songId);
    if (!task)
        return log(u"one download task for songId[id: %1] not exists, won't retry task."_s.arg(songId));
    task->techNode.addEventTrackStage(u"retrytask"_s, u"verifyrights"_s);
    LQRights::authorizeAndFetchCopyURLWithId(
        songId, task->quality, true,
        [this, self = QPointer(this), task](const QVariantMap&, qint64, bool failed) {
            if (!self || !tasks_.contains(task))
                return;
            if (!failed)
                return start(task);
            task->techNode.addEventTrackStage(u"retrytask"_s, u"failed-not-authorized"_s);
            task->techNode.commit();
        });
}

void LQSongDownloadManager::pauseTask(qint64 songId) {
    const Task task = find(songId);
    if (!task || task->importing || !task->isUnderWay())
        return;
    task->taskStatus = Paused;
    if (task->handedToEngine)
        downloader_.pause(task->url);
    task->techNode.addEventTrackStage(u"pausetask"_s);
    tellStatus(task);
    fillSlots();
}

void LQSongDownloadManager::pauseAllTasks() {
    for (const Task& task : tasks_) {
        if (!task->importing && task->isUnderWay())
            task->taskStatus = Paused;
    }
    downloader_.pauseAllTasks();
}

void LQSongDownloadManager::cancelTask(qint64 songId) {
    const Task task = find(songId);
    if (!task || task->importing)
        return;
    leaveEngine(task);
    task->taskStatus = Failed;
    tasks_.removeOne(task);
    ++removals_;
    worker_.async([needs = needs_.get(), songId] { needs->forget(songId); });
    task->techNode.addEventTrackStage(u"canceltask"_s);
    task->techNode.commit();
    tellStatus(task);
    tellList();
    tellCount();
    fillSlots();
}

void LQSongDownloadManager::cancelAllTasks() {
    tasks_.clear();
    ++removals_;
    worker_.async([needs = needs_.get()] { needs->forgetAll(); });
    downloader_.cancelAllTasks();
    tellList();
    tellCount();
}

// News

void LQSongDownloadManager::networkChanged() {
    if (LQReachabilityManager::sharedIntance().isReachable()) {
        restore();
        startAllTasks();
    } else {
        pauseAllTasks();
    }
    tellList();
}

void LQSongDownloadManager::tellStatus(const Task& task) const {
    post(LQSongDownloadStatusChangedNotification,
         {{u"songId"_s, task->songId}, {u"status"_s, qint64(task->taskStatus)}});
}

void LQSongDownloadManager::tellList() const {
    post(LQSongDownloadListChangedNotification);
}

void LQSongDownloadManager::tellCount() const {
    post(LQSongDownloadCountNotification, {{u"count"_s, tasks_.size()}});
}

void LQSongDownloadManager::tellProgress() {
    QVariantList infos;
    for (const Task& task : tasks_) {
        if (task->taskStatus == Downloading)
            infos << QVariantMap{{u"songId"_s, task->songId}, {u"progress"_s, task->progress}};
    }
    if (infos.isEmpty())
        progressTimer_.stop();
    else
        post(LQSongDownloadProgressNotification, {{u"downloadingInfos"_s, infos}});
}
