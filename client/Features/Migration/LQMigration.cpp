#include "LQMigration.h"

#include "Library/Files/LQLocalSongFileManager.h"
#include "Library/LQRemoteSongDataCenter.h"
#include "Library/LocalMusic/LQLocalSongManager.h"
#include "Player/Playlist/LQPlaylistManager.h"
#include "Player/Playlist/LQSongPlaylist.h"
#include "Statistics/LQStatistics.h"
#include "Storage/Database/UlvoDB.h"
#include "platform/SerialQueue.h"
#include "platform/UserDefaults.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <QFileInfo>
#include <QJsonDocument>

using namespace Qt::StringLiterals;

namespace {

QVariantMap mapIn(const QString& json) {
    return QJsonDocument::fromJson(json.toUtf8()).toVariant().toMap();
}

const QString databaseName = u"/system/pl_data.db"_s; // in the music folder

// Closed when there is none, or none that this client can read.
UlvoDB earlierDatabase() {
    const QString path = LQLocalSongFileManager::musicDirectory() + databaseName;
    return QFile::exists(path) ? UlvoDB(path, 1) : UlvoDB();
}

QVariantMap configuration(UlvoDB& database, const QString& key) {
    auto rows = database.execQuery(u"select value from global_config where key = ?"_s, {key}).resultSet;
    return rows.next() ? mapIn(rows.stringForColumnIndex(0)) : QVariantMap();
}

void migratePlaylist(UlvoDB& database, const LQMigration::QueueImport& importQueue) {
    LQMigration::Songs songs;
    for (const QVariant& entry :
         configuration(database, u"PLAY_QUEUE_SNAPSHOT"_s)[u"songInfoCache"_s].toList())
        if (const QVariantMap record = entry.toList().value(1).toMap(); !record.isEmpty())
            songs << std::make_shared<LQRemoteSong>(record);
    const auto index = configuration(database, u"PLAY_QUEUE_SNAPSHOT_INDEX"_s)[u"index"_s].toLongLong();
    if (!songs.isEmpty() && importQueue)
        importQueue(songs, index, [](qsizetype kept) {
            LQStatistics::commitEvent(u"migrate-playlist"_s, {{u"count"_s, kept}});
        });
}

struct Earlier {
    QList<LQLocalSongManager::Download> downloads;
    QStringList files; // of songs that the service has no number for
};

Earlier songsIn(UlvoDB& database) {
    Earlier songs;
    auto rows = database.execQuery(u"select songDetail, localPath from local_music"_s).resultSet;
    while (rows.next()) {
        const QVariantMap record = mapIn(rows.stringForColumnIndex(0));
        // In a copied home the database still names the original's files, which are not to be taken away.
        QString path = LQLocalSongFileManager::placeInCopy(
            rows.stringForColumnIndex(1), LQLocalSongFileManager::musicDirectory(), {databaseName});
        QString finished = path;
        if (QFile::exists(finished.remove(u".tmp"_s)))
            path = finished;
        const auto song = std::make_shared<LQRemoteSong>(record);
        if (record.isEmpty())
            continue;
        if (song->songId <= 0 && LQLocalSongFileManager::isAllowed(path))
            songs.files << path;
        // Those that an interrupted import has brought over are here already.
        else if (song->songId > 0 && !LQLocalSongManager::sharedInstance().isLocalSongBySongId(song->songId))
            songs.downloads << std::pair(song, path);
    }
    return songs;
}

// When a song has to stay, on a full disk, the next start takes it, and only then what follows:
// songs without a number keep their files, and would come back after the listener removed them.
void migrateLocalSongs(UlvoDB database, const std::function<void()>& completion) {
    const auto count = std::make_shared<int>(0);
    const auto isSongLeft = std::make_shared<bool>(false);
    const Earlier songs = songsIn(database);
    LQLocalSongManager::sharedInstance().migrateDownloadSongs(
        songs.downloads,
        [count, isSongLeft](const LQLocalSongManager::Download& download, const QString& path) {
            if (path.isNull()) {
                *isSongLeft |= tonvale::hasSound(QFile::encodeName(download.second).toStdString());
                return;
            }
            ++*count;
            if (QFileInfo(download.second) != QFileInfo(path)) // which may lead there by a link
                QFile::remove(download.second);
        },
        [count, isSongLeft, completion, files = songs.files] {
            LQStatistics::commitEvent(u"migrate-localmusic"_s, {{u"count"_s, *count}});
            if (!*isSongLeft)
                LQLocalSongManager::sharedInstance().scanDiskRecovery(files, completion);
        });
}

} // namespace

void LQMigration::importPlayQueue(const Songs& songs, qsizetype index,
                                  const std::function<void(qsizetype)>& completion) {
    LQRemoteSongDataCenter::sharedInstance().storeSongs(songs);
    const auto list = LQPlaylistManager::sharedInstance().activeList();
    list->whenPrepared([=] { // the last run's queue is there
        if (list->numberOfItems() > 0)
            return;
        list->addSongs(LQSongs(songs.begin(), songs.end()), LQSongPlaylist::Replace, [=](qint64 kept) {
            if (index < kept)
                list->moveToIndex(index);
            completion(kept);
        });
    });
}

void LQMigration::migrate(const QueueImport& importQueue) {
    const QString done = u"migrated"_s, queueDone = u"migrated.queue"_s;
    auto& defaults = platform::UserDefaults::standard();
    if (defaults.value(done).toBool())
        return;
    UlvoDB database = earlierDatabase();
    if (!defaults.value(queueDone).toBool()) // or a queue that the listener has emptied would fill again
        migratePlaylist(database, importQueue);
    defaults.setValue(queueDone, true);
    platform::runInBackground([database, done] {
        migrateLocalSongs(database, [done] { platform::UserDefaults::standard().setValue(done, true); });
    });
}
