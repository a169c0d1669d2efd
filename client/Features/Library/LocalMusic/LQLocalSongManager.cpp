#include "LQLocalSongManager.h"

#include "Base/Core/LQLogFactory.h"
#include "ImportProgress.h"
#include "Library/Database/LQDBManager.h"
#include "Library/Database/LQLocalSongDBInterface.h"
#include "Library/Database/SongRecords.h"
#include "Library/Files/FileIcon.h"
#include "Library/Files/LQAudioTagUtil.h"
#include "Library/Files/LQLocalSongEncryptor.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "Shell/LQShell.h"
#include "Song/LQRemoteSong.h"
#include "Statistics/LQStatistics.h"
#include "platform/ApplicationLifecycle.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"
#include "platform/Paths.h"
#include "platform/ThreadMemory.h"
#include "platform/UserDefaults.h"

#include <QDir>

#include <filesystem>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

const QString flag = u"LQLocalMusic"_s;
const QString iconsRepaired = u"local-id3-compensate"_s; // in the user defaults

void toast(const QString& message) {
    LQShell::sharedInstance().exec(u"lqcommand://system/toast"_s, {{u"message"_s, message}});
}

double now() {
    return double(QDateTime::currentMSecsSinceEpoch()) / 1000;
}

void onMainThread(const std::function<void()>& task) {
    if (platform::isMainThread())
        task();
    else
        platform::runOnMainThread(task);
}

// Takes from the front what is imported at a time: enough to share the work, and so little
// that the count moves and a way out is near.
QStringList takeSome(QStringList& paths) {
    constexpr qsizetype songs = 64;
    constexpr qint64 bytes = 64 << 20;
    QStringList some;
    for (qint64 size = 0; !paths.isEmpty() && some.size() < songs && size < bytes;) {
        some << paths.takeFirst();
        size += QFileInfo(some.last()).size();
    }
    return some;
}

void inParallel(qsizetype count, const std::function<void(qsizetype index, int worker)>& work) {
    constexpr qsizetype workers = 2; // with more they wait for the folder, not for the disk
    std::atomic<qsizetype> next = 0;
    std::vector<std::jthread> threads;
    for (int worker = 0; worker < std::min(workers, count); ++worker)
        threads.emplace_back([&, worker] {
            for (qsizetype i = next++; i < count; i = next++)
                work(i, worker);
        });
}

QString nameOf(const LQLocalSong& song) {
    return QFileInfo(song.path).fileName().toCaseFolded();
}

bool isSameFile(const QString& one, const QString& other) {
    std::error_code error;
    return std::filesystem::equivalent(QFile::encodeName(one).toStdString(),
                                       QFile::encodeName(other).toStdString(), error);
}

// On a full disk the database's log can't grow, and deleting songs is how a listener makes room.
bool makeRoomInDatabase() {
    auto answer = musicDatabase().execQuery(u"pragma wal_checkpoint(truncate)"_s).resultSet;
    return answer.next() && answer.longForColumnIndex(0) == 0; // 1: others are reading
}

void announce(const QString& operation, const QVariantList& songs) {
    onMainThread([=] {
        platform::NotificationCenter::defaultCenter().post(
            LQLocalMusicAudioCountChangedNotification, nullptr,
            {{u"operation"_s, operation}, {u"songs"_s, songs}});
    });
}

} // namespace

struct LQLocalSongManager::Index {
    Songs songs;
    QHash<qint64, Song> bySongId, byAudioId;
    QHash<QString, Song> byPath;
};

struct LQLocalSongManager::Import {
    QStringList paths;
    Completion completion;
    std::shared_ptr<ImportProgress> progress;
    std::atomic<bool> isCancelled = false;
};

LQLocalSongManager& LQLocalSongManager::sharedInstance() {
    static LQLocalSongManager manager;
    return manager;
}

LQLocalSongManager::LQLocalSongManager()
    : index_(std::make_shared<Index>()), pageQueue_(u"com.pelora.client-localSongsQueue"_s),
      importQueue_(u"com.pelora.client-importSongQueue"_s),
      recoveryQueue_(u"com.pelora.clent-recoveryQueue"_s) {
    reload();
}

// What is under way ends with the song that it is at.
LQLocalSongManager::~LQLocalSongManager() {
    isEnding_ = true;
}

void LQLocalSongManager::setup() {
    auto& lifecycle = platform::ApplicationLifecycle::instance();
    QObject::connect(&lifecycle, &platform::ApplicationLifecycle::willTerminate, &lifecycle, [this] {
        isEnding_ = true;
        if (LQAudioTagUtil::leaveRest())
            platform::UserDefaults::standard().remove(iconsRepaired);
    });
    recoveryQueue_.async([this] {
        if (LQDBManager::sharedInstance().repair()) {
            reload();
            scanDiskRecovery(); // for songs whose rows couldn't be saved
        }
        repairLengths();
    });
    if (!platform::UserDefaults::standard().value(iconsRepaired).toBool())
        recoveryQueue_.async([this] { repairIcons(); });
}

std::shared_ptr<const LQLocalSongManager::Index> LQLocalSongManager::index() const {
    const std::lock_guard lock(mutex_);
    return index_;
}

void LQLocalSongManager::reload() {
    const std::lock_guard one(reloading_); // a slower one must not bring back what it read earlier
    auto fresh = std::make_shared<Index>();
    for (const Song& stored : LQLocalSongDBInterface::queryLocalSongs()) {
        const Song known = localSongByPath(stored->path);
        const Song song = known && known->audioId == stored->audioId ? known : stored;
        fresh->songs << song;
        fresh->byAudioId.insert(song->audioId, song);
        fresh->byPath.insert(song->path, song);
        if (song->songId > 0 && !fresh->bySongId.contains(song->songId))
            fresh->bySongId.insert(song->songId, song);
    }
    const std::lock_guard lock(mutex_);
    added_.removeIf(
        [&](const auto& song) { return fresh->byPath.contains(song.key()) || (*song)->isRemoved; });
    index_ = std::move(fresh);
}

LQLocalSongManager::Songs LQLocalSongManager::localSongs() const {
    return index()->songs;
}

LQLocalSongManager::Song LQLocalSongManager::localSongBySongId(qint64 songId) const {
    return index()->bySongId.value(songId);
}

LQLocalSongManager::Song LQLocalSongManager::localSongByAudioId(qint64 audioId) const {
    return index()->byAudioId.value(audioId);
}

LQLocalSongManager::Song LQLocalSongManager::localSongByPath(const QString& path) const {
    const std::lock_guard lock(mutex_);
    const Song song = index_->byPath.value(path, added_.value(path));
    return song && !song->isRemoved ? song : nullptr;
}

void LQLocalSongManager::importAudioFiles(const QStringList& paths, Completion completion) {
    auto import = std::make_shared<Import>();
    for (const QString& path : paths)
        if (LQLocalSongFileManager::isAllowed(path))
            import->paths << path;
        else
            LQLog(flag, u"不支持导入该类型 : "_s + QFileInfo(path).fileName());
    if (import->paths.isEmpty())
        return paths.isEmpty() ? void() : toast(u"不支持导入该类型"_s);
    import->completion = std::move(completion);
    const auto cancel = [import] { import->isCancelled = true; };
    import->progress = ImportProgress::begin(import->paths.size(), cancel);
    importQueue_.async([this, import] { run(import); });
}

void LQLocalSongManager::importAudioWithDirectory(const QString& path, Completion completion) {
    const QStringList files = LQLocalSongFileManager::audioFilesIn(path);
    if (files.isEmpty())
        return toast(u"这个文件夹里没有歌曲"_s);
    importAudioFiles(files, std::move(completion));
}

void LQLocalSongManager::run(const std::shared_ptr<Import>& import) {
    pageQueue_.sync([] {}); // or songs that it is about to delete would pass for being here already
    Songs imported;
    QVariantList added;
    // The last first: lists show the newest song above, and then have the files' order.
    QStringList paths(import->paths.crbegin(), import->paths.crend());
    const auto isOver = [&] { return isEnding_ || import->isCancelled; };
    while (!paths.isEmpty() && !isOver()) {
        const QStringList next = takeSome(paths);
        for (const auto& [song, isNew] : importFiles(
                 next, isOver, [&](const QString& path) { import->progress->setImportingSong(path); })) {
            if (song)
                imported << song;
            if (isNew)
                added << song->toH5Dictionary();
        }
        import->progress->setSuccessCount(imported.size());
    }
    std::ranges::reverse(imported);
    std::ranges::reverse(added);
    if (!imported.isEmpty())
        reload();
    const qsizetype failed = isOver() ? 0 : import->paths.size() - imported.size();
    platform::runOnMainThread([import, imported, added, failed] {
        import->progress->end();
        const QString failure = failed > 0 ? u"%1首导入失败"_s.arg(failed) : QString();
        if (imported.isEmpty())
            return failed > 0 ? toast(failure) : void();
        announce(u"add"_s, added);
        toast(u"成功导入%1首歌曲"_s.arg(imported.size()) + (failed > 0 ? u'，' + failure : QString()));
        if (import->completion)
            import->completion(imported);
    });
    platform::releaseFreeMemory();
}

QList<LQLocalSongManager::Imported>
LQLocalSongManager::importFiles(const QStringList& paths, const std::function<bool()>& isOver,
                                const std::function<void(const QString&)>& begin) {
    using namespace LQLocalSongFileManager;
    const std::lock_guard one(importing_);
    QDir().mkpath(musicDirectory()); // fails while its disk is away
    TakenPlaces taken;
    QList<Place> places;
    QList<Imported> songs(paths.size());
    QHash<QString, Song> fresh; // by path: two of the files may be one recording
    Songs gone;                 // whose files are: what comes in their place is another song
    for (const QString& path : paths) {
        begin(path); // comparing it with one of that name takes its time, too
        const Place place = placeFor(path, taken);
        Imported& import = songs[places.size()];
        places << place;
        if (place.path.isNull() || (import.song = fresh.value(place.path)))
            continue;
        if (const Song known = localSongByPath(place.path); known && place.wasThere) {
            import.song = known;
            continue;
        } else if (known && isGone(known->path)) {
            gone << known;
        }
        import.song = std::make_shared<LQLocalSong>();
        import.isNew = true;
        fresh.insert(place.path, import.song);
    }

    if (!gone.isEmpty())
        deleteAudioWithSongs(gone);

    // Copying and reading are what takes the time.
    inParallel(paths.size(), [&](qsizetype i, int worker) {
        const Imported& import = songs.at(i);
        if (!import.isNew || isOver())
            return;
        begin(paths[i]);
        if (!places[i].wasThere && !copyIn(paths[i], places[i].path, worker))
            return;
        const QByteArray picture = readAudioFile(paths[i], *import.song);
        import.song->path = places[i].path;
        storePicture(*import.song, picture, paths[i]);
    });

    Songs ready;
    const double time = now();
    for (const Imported& import : songs)
        if (import.isNew && !import.song->path.isEmpty()) {
            import.song->gmtCreate = time + double(ready.size()) / 1e6; // keeps their order
            ready << import.song;
        }
    const Songs stored = LQLocalSongDBInterface::addImportSongs(ready);
    for (qsizetype i = 0; i < songs.size(); ++i) {
        Imported& import = songs[i];
        if (!import.song || import.song->audioId > 0)
            continue;
        if (import.isNew && !import.song->path.isEmpty() && !places[i].wasThere)
            deleteSongFile(*import.song);
        import = {};
    }
    const std::lock_guard lock(mutex_);
    for (const Song& song : stored)
        added_.insert(song->path, song);
    return songs;
}

void LQLocalSongManager::importFromMusicDirectory() {
    platform::runInBackground([this] {
        QStringList paths = LQLocalSongFileManager::audioFilesIn(platform::paths::music(), true);
        paths.removeIf([this](const QString& path) {
            LQLocalSongFileManager::TakenPlaces none;
            const auto place = LQLocalSongFileManager::placeFor(path, none);
            return place.wasThere && localSongByPath(place.path);
        });
        platform::runOnMainThread([this, paths] {
            if (paths.isEmpty())
                toast(u"已完成同步"_s);
            else
                importAudioFiles(paths);
        });
    });
}

void LQLocalSongManager::scanDiskRecovery(const QStringList& others,
                                          const std::function<void()>& completion) {
    recoveryQueue_.async([=, this] {
        QVariantList added;
        QStringList paths = LQLocalSongFileManager::audioFilesIn(LQLocalSongFileManager::musicDirectory());
        paths.removeIf([this](const QString& path) { return localSongByPath(path) != nullptr; });
        paths << others;
        const auto isOver = [this] { return bool(isEnding_); };
        while (!paths.isEmpty() && !isOver())
            for (const auto& [song, isNew] : importFiles(takeSome(paths), isOver, [](const QString&) {}))
                if (isNew)
                    added << song->toH5Dictionary();
        LQStatistics::commitEvent(u"scandisk-recovery"_s, {{u"count"_s, added.size()}});
        reload();
        announce(u"add"_s, added);
        if (completion && !isOver())
            completion();
    });
}

LQLocalSongManager::Imported LQLocalSongManager::addDownload(const LQSong& remote,
                                                             const QString& sourcePath) {
    auto song = std::make_shared<LQLocalSong>();
    updateWithDBSongInfo(*song, toDBSongInfo(remote));
    const auto* const record = dynamic_cast<const LQRemoteSong*>(&remote);
    if (record && record->offline && !LQLocalSongEncryptor::encryptFileWithPath(sourcePath))
        return {};
    const std::lock_guard one(importing_);
    // It may have come in another way since it was asked for.
    if (const Song known = localSongBySongId(remote.songId); known && QFile::exists(known->path))
        return {known};
    const auto isOwn = [&](const QString& path) {
        const Song there = localSongByPath(path);
        // Without a song it may be the copy that a killed client left.
        return there ? there->songId == remote.songId
                     : LQLocalSongFileManager::isSameContent(path, sourcePath);
    };
    const QString place = LQLocalSongFileManager::placeFor(sourcePath, remote.songId, isOwn);
    QDir().mkpath(LQLocalSongFileManager::musicDirectory()); // fails while its disk is away
    if (const Song gone = localSongByPath(place); gone && LQLocalSongFileManager::isGone(place))
        deleteAudioWithSongs({gone}); // or deleting it later would take the new file
    if (!LQLocalSongFileManager::copyIn(sourcePath, place, 0, CopyEnd::OnDisk)) {
        LQLog(flag, u"导入下载文件操作挂掉了"_s);
        return {};
    }
    song->path = place;
    song->gmtCreate = now();
    if (!LQLocalSongDBInterface::addDownloadSong(*song)) {
        if (QFileInfo(place) != QFileInfo(sourcePath))
            QFile::remove(place);
        return {};
    }
    LQDBManager::flush(); // the source goes next, and no file tells which song it is
    {
        const std::lock_guard lock(mutex_);
        added_.insert(song->path, song);
    }
    LQAudioTagUtil::writeTagToAudioFile(song->path, remote);
    return {song, true};
}

bool LQLocalSongManager::importDownloadSong(const std::shared_ptr<LQSong>& remote,
                                            const QString& sourcePath) {
    const auto [song, isNew] = addDownload(*remote, sourcePath);
    if (!isNew)
        return song != nullptr;
    reload();
    announce(u"add"_s, {song->toH5Dictionary()});
    return true;
}

void LQLocalSongManager::migrateDownloadSongs(
    const QList<Download>& songs, const std::function<void(const Download&, const QString&)>& progress,
    const std::function<void()>& completion) {
    QVariantList added;
    for (const Download& download : songs) {
        if (isEnding_)
            return;
        const auto [song, isNew] = addDownload(*download.first, download.second);
        if (isNew)
            added << song->toH5Dictionary();
        progress(download, song ? song->path : QString());
    }
    reload();
    announce(u"add"_s, added);
    onMainThread(completion);
}

void LQLocalSongManager::deleteAudioWithSongs(const Songs& songs) {
    using LQLocalSongDBInterface::deleteLocalSong;
    QVariantList removed;
    QMultiHash<QString, Song> byName;
    for (const Song& song : songs.isEmpty() ? Songs() : localSongs())
        byName.insert(nameOf(*song), song);
    // One file can have come in twice: by way of a link, or on a disk to which "A" and "a" are one.
    const auto isShared = [&](const Song& song) {
        return std::ranges::any_of(byName.values(nameOf(*song)), [&](const Song& other) {
            return other->audioId != song->audioId && !other->isRemoved &&
                   isSameFile(other->path, song->path);
        });
    };
    for (const Song& song : songs) {
        const auto deleteFile = [&] { // unless another song still plays it
            return isShared(song) || LQLocalSongFileManager::deleteSongFile(*song);
        };
        bool isDeleted = deleteLocalSong(*song) || (makeRoomInDatabase() && deleteLocalSong(*song));
        if (isDeleted)
            deleteFile();
        else // the file may leave the room that the database lacks
            isDeleted = deleteLocalSong(*song, deleteFile);
        if (isDeleted)
            removed << song->toH5Dictionary();
        else
            LQLog(flag, u"删除歌曲时数据库操作出错"_s);
        song->isRemoved = true;
    }
    reload();
    announce(u"remove"_s, removed);
    if (removed.size() < songs.size())
        onMainThread([failed = songs.size() - removed.size()] { toast(u"%1首歌曲删除失败"_s.arg(failed)); });
}

// Songs that were downloaded before files got their covers, or whose covers had to wait when
// the application ended.
void LQLocalSongManager::repairIcons() {
    for (const Song& song : localSongs()) {
        if (isEnding_)
            return;
        if (song->songId <= 0 || song->isRemoved || !FileIcon::isDefault(song->path))
            continue;
        LQAudioTagUtil::writeTagToAudioFile(song->path, *song);
        std::this_thread::sleep_for(500ms);
    }
    if (!isEnding_) // else some may still wait
        platform::UserDefaults::standard().setValue(iconsRepaired, true);
}

// Bare AAC and AMR that were imported before their frames were counted.
void LQLocalSongManager::repairLengths() {
    for (const Song& song : localSongs()) {
        if (isEnding_)
            return;
        if (song->songId > 0 || song->length > 0)
            continue;
        const quint64 length = LQLocalSongFileManager::countedLength(song->path);
        if (length > 0 && LQLocalSongDBInterface::setImportSongLength(*song, length))
            platform::runOnMainThread([song, length] { song->length = length; });
    }
}
