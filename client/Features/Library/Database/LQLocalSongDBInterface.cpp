#include "LQLocalSongDBInterface.h"

#include "Base/Environment/LQServiceSettings.h"
#include "LQDBManager.h"
#include "Library/Files/LQLocalSongFileManager.h"
#include "SongRecords.h"
#include "platform/Paths.h"

#include <QDir>
#include <QSet>
#include <QUrl>

#include <atomic>

using namespace Qt::StringLiterals;

namespace {

// What tells the two kinds apart in the database.
struct Kind {
    LQDBCommonList::Type list;
    int itemType;
    int sourceSort;
};
constexpr Kind downloaded{LQDBCommonList::Downloaded, 1, 2}, imported{LQDBCommonList::Imported, 7, 4};

const Kind& kindOf(const LQLocalSong& song) {
    return song.songId > 0 ? downloaded : imported;
}

// A downloaded song's row from before there were reasons counts when it has no other.
const QString allSongs =
    u"select audio.auto_id, audio.local_file, audio.gmt_create, 0 as imported, song.song_id, song.song_name, "
    "song.length, song.singers, song.album_id, song.album_name, song.album_logo, song.artist_id, "
    "song.artist_name, song.artist_avatar_url "
    "from list_items item join audio_info audio on audio.auto_id = item.item_id "
    "join song_info song on song.song_id = audio.song_id and song.ref_type = "
    "(select max(ref_type) from song_info where song_id = audio.song_id and ref_type in (0, 1)) "
    "where item.list_auto_id = ?1 union all "
    "select audio.auto_id, audio.local_file, audio.gmt_create, 1, song.song_id, song.song_name, "
    "song.length, song.singers, song.album_id, song.album_name, song.album_logo, song.artist_id, "
    "song.artist_name, song.artist_avatar_url "
    "from list_items item join audio_info audio on audio.auto_id = item.item_id "
    "join import_songs song on song.audio_id = audio.auto_id where item.list_auto_id = ?2 "
    "order by 3 desc, 4 desc"_s;

qint64 listOf(const Kind& kind) {
    return LQDBCommonList::commonListWithListType(kind.list).value(u"auto_id"_s).toLongLong();
}

bool allOrNothing(const std::function<bool()>& steps) {
    bool done = false;
    const auto result = musicDatabase().inTransaction([&](UlvoDB&, bool& rollback) {
        done = steps();
        rollback = !done;
    });
    return done && !result.error;
}

// The highest that a song has had in this run. The play queue and pages may know a deleted song
// by its number still, and would take another one for it.
std::atomic<qint64> lastNumber = 0;

// The rows that both kinds have, within the caller's transaction.
bool addAudio(LQLocalSong& song) {
    const Kind& kind = kindOf(song);
    const qint64 list = listOf(kind);
    const auto added = musicDatabase().execUpdate(
        u"insert into audio_info(auto_id, source_sort, gmt_create, local_file, song_id) "
        "select max(ifnull(max(auto_id), 0), ?) + 1, ?, ?, ?, ? from audio_info"_s,
        {qint64(lastNumber), kind.sourceSort, song.gmtCreate, song.path,
         song.songId > 0 ? song.songId : QVariant()});
    if (list < 1 || added.error)
        return false;
    lastNumber = song.audioId = qint64(added.lastInsertRowId);
    return LQDBListItems({{u"list_auto_id"_s, list},
                          {u"item_id"_s, song.audioId},
                          {u"item_type"_s, kind.itemType},
                          {u"gmt_modify"_s, song.gmtCreate}})
        .saveToDB();
}

bool forget(LQLocalSong& song) {
    song.audioId = 0; // the row has gone again
    return false;
}

// The counterpart of a folder in another home, which has the client's data, too: this home is a
// copy of that one, whose files are not to be deleted from here, though they may still be there.
// What lies in this home is its own, also where that is an earlier home that is kept in it.
QString placeInThisHome(const QString& folder) {
    using namespace platform::paths;
    const QString own = home();
    if (folder.startsWith(own + u'/'))
        return folder;
    QStringList marks;
    for (const QString& data : {clientApplicationSupport(), preferences()}) // one may lie elsewhere
        if (data.startsWith(own + u'/'))
            marks << data.mid(own.size());
    return LQLocalSongFileManager::placeInCopy(folder, own, marks);
}

struct SongFolder {
    QString path;
    QString address = QUrl::fromLocalFile(path).toString(QUrl::FullyEncoded);
    bool isThere = QFile::exists(path);

    void take(LQLocalSong& song) const {
        song.path = path + song.path.mid(song.path.lastIndexOf(u'/'));
        if (song.albumLogo.startsWith("file://"_L1))
            song.albumLogo = address + u'/' + song.albumLogo.section(u'/', -2); // "img/song.mp3.png"
    }
};

// Songs are stored with whole paths, but homes are copied and renamed, and music folders moved.
void findMovedFiles(const LQLocalSongDBInterface::Songs& songs) {
    const SongFolder music{LQLocalSongFileManager::musicDirectory()};
    const auto isHere = [folder = music.path + u'/'](const auto& song) {
        return song->path.startsWith(folder);
    };
    QHash<QString, SongFolder> places; // thousands of songs come from few folders
    QList<std::pair<std::shared_ptr<LQLocalSong>, bool>> elsewhere; // and whether their folder is there
    for (const auto& song : songs) {
        if (isHere(song))
            continue;
        const QString folder = song->path.left(song->path.lastIndexOf(u'/'));
        if (!places.contains(folder)) {
            const QString path = placeInThisHome(folder);
            const bool isToday = music.isThere && QFileInfo(path) == QFileInfo(music.path); // by a link
            places.insert(folder, {isToday ? music.path : path});
        }
        const SongFolder& place = places[folder];
        if (place.path != folder)
            place.take(*song);
        if (!isHere(song))
            elsewhere << std::pair(song, place.isThere);
    }
    if (elsewhere.isEmpty())
        return;

    // A song whose file is gone has the one of its name in today's folder, unless that is another's.
    const auto nameOf = [](const auto& song) { return song->path.mid(song->path.lastIndexOf(u'/') + 1); };
    const QStringList files = QDir(music.path).entryList(QDir::Files, QDir::Unsorted);
    QSet<QString> left(files.begin(), files.end());
    for (const auto& song : songs)
        if (isHere(song))
            left.remove(nameOf(song));
    for (const auto& [song, isFolderThere] : elsewhere)
        if (left.contains(nameOf(song)) && !(isFolderThere && QFile::exists(song->path))) {
            left.remove(nameOf(song));
            music.take(*song);
        }
}

} // namespace

LQLocalSongDBInterface::Songs LQLocalSongDBInterface::queryLocalSongs() {
    Songs songs;
    const QString defaultLogo = LQServiceSettings::defaultPicture().toString();
    const QVariantList lists{listOf(downloaded), listOf(imported)};
    auto rows = musicDatabase().execQuery(allSongs, lists).resultSet;
    while (rows.next()) {
        int column = 0;
        const auto number = [&] { return rows.longForColumnIndex(column++); };
        const auto text = [&] { return rows.stringForColumnIndex(column++); };
        const auto song = std::make_shared<LQLocalSong>();
        song->audioId = number();
        lastNumber = std::max<qint64>(lastNumber, song->audioId);
        song->path = text();
        song->gmtCreate = rows.doubleForColumnIndex(column++);
        ++column;
        song->songId = number();
        song->songName = text();
        song->length = quint64(number());
        song->singers = text();
        song->albumId = quint64(number());
        song->albumName = text();
        song->albumLogo = text();
        song->artistId = quint64(number());
        song->artistName = text();
        song->artistLogo = text();
        if (song->albumLogo.isEmpty())
            song->albumLogo = defaultLogo;
        songs << song;
    }
    findMovedFiles(songs);
    return songs;
}

bool LQLocalSongDBInterface::addImportSong(LQLocalSong& song) {
    return allOrNothing([&] { return addAudio(song) && toDBImportSong(song).saveToDB(); }) || forget(song);
}

LQLocalSongDBInterface::Songs LQLocalSongDBInterface::addImportSongs(const Songs& songs) {
    if (allOrNothing([&] {
            return std::ranges::all_of(
                songs, [](const auto& song) { return addAudio(*song) && toDBImportSong(*song).saveToDB(); });
        }))
        return songs;
    Songs stored = songs;
    stored.removeIf([](const auto& song) { return !addImportSong(*song); });
    return stored;
}

bool LQLocalSongDBInterface::addDownloadSong(LQLocalSong& song) {
    return allOrNothing([&] {
               LQDBSongInfo record = toDBSongInfo(song);
               if (!addAudio(song))
                   return false;
               record.updateWithDictionary(
                   {{u"ref_type"_s, LQSongRefDownloaded}, {u"audio_id"_s, song.audioId}});
               return record.saveToDB();
           }) ||
           forget(song);
}

bool LQLocalSongDBInterface::setImportSongLength(const LQLocalSong& song, quint64 seconds) {
    return !musicDatabase()
                .execUpdate(u"update import_songs set length = ? where audio_id = ?"_s,
                            {seconds, song.audioId})
                .error;
}

bool LQLocalSongDBInterface::deleteLocalSong(const LQLocalSong& song,
                                             const std::function<bool()>& deleteFile) {
    return allOrNothing([&] {
        const Kind& kind = kindOf(song);
        const bool songRow = song.songId > 0
                                 ? LQDBSongInfo::deleteFromDBWhere(
                                       {{u"song_id"_s, song.songId}, {u"ref_type"_s, LQSongRefDownloaded}})
                                 : LQDBImportSongs::deleteFromDBWhere({{u"audio_id"_s, song.audioId}});
        return songRow && LQDBAudioInfo::deleteFromDBWhere({{u"auto_id"_s, song.audioId}}) &&
               LQDBListItems::deleteFromDBWhere({{u"list_auto_id"_s, listOf(kind)},
                                                 {u"item_id"_s, song.audioId},
                                                 {u"item_type"_s, kind.itemType}}) &&
               deleteFile();
    });
}
