/*
 * Keeps the play queue across runs in two places: the music database has a row for each item plus
 * the details of online songs, and the player's settings have the mode, position, identifier and
 * parameters. snapshot() takes from a list what save() needs, so that save() can work on another
 * thread without the list. lastSongPlaylist() goes the other way: it reads the details, joins them
 * with the rows in order, leaves out what is gone, and wraps the result in the kind of list that
 * was stored.
 */
#include "LQPlaylistStorageService.h"

#include "Base/Core/LQLogFactory.h"
#include "Library/Database/LQDBManager.h"
#include "Library/Database/SongRecords.h"
#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Radio/LQSimilarRadioPlaylist.h"
#include "Storage/Module/UVFSCacheManager.h"

using namespace Qt::StringLiterals;

namespace {

enum ItemType { OnlineSong = 1, LocalFile = 6 }; // of list_items

// Travels among the list's parameters: snapshot() adds it and lastSongPlaylist() takes it out
// before the list gets them.
const QString kindKey = u"listClassName"_s;

void log(const QString& message) {
    LQLog(u"Default"_s, message);
}

std::shared_ptr<UVFSCache> settings() {
    return UVFSCacheManager::sharedManager().cacheForModule(u"player"_s);
}

QVariant setting(const char* name) {
    // The prefix has to match the one that save() writes with.
    return settings()->sqliteCache().objectForKey(u"playlist."_s + QLatin1String(name));
}

// Deletes the old queue and writes the new one row by row, so it must run in a transaction: false
// from any step makes save() roll back, and the old queue remains.
bool saveSongs(const LQPlaylistStorageService::Queue& queue) {
    const QVariant list =
        LQDBCommonList::commonListWithListType(LQDBCommonList::PlayQueue).value(u"auto_id"_s);
    if (!list.isValid() || !LQDBListItems::deleteFromDBWhere({{u"list_auto_id"_s, list}}) ||
        !LQDBSongInfo::deleteFromDBWhere({{u"ref_type"_s, LQSongRefPlayQueue}}))
        return false;
    for (const auto& [position, identifier, song] : queue.items) {
        // Without a song the row stands for a local file, and `identifier` is the number that
        // storedItem() looks it up by.
        LQDBListItems row({{u"list_auto_id"_s, list},
                           {u"item_type"_s, song ? OnlineSong : LocalFile},
                           {u"item_id"_s, identifier},
                           {u"pos_index"_s, position}});
        if (!row.saveToDB(false))
            return false;
        if (!song)
            continue;
        LQDBSongInfo details = toDBSongInfo(*song);
        // Marks the details as the queue's own, so that the deletion above finds them next time
        // and leaves other rows of the same song alone.
        details.updateWithDictionary({{u"ref_type"_s, LQSongRefPlayQueue}});
        if (!details.saveToDB())
            return false;
    }
    return true;
}

// The details that the queue keeps, or else those of a downloaded song.
QHash<qint64, LQDBSongInfo> storedSongs(const QVariant& list) {
    QHash<qint64, LQDBSongInfo> songs;
    auto rows = musicDatabase()
                    .execQuery(u"select * from song_info where song_id in (select item_id from list_items "
                               "where list_auto_id = ? and item_type = ?) order by ref_type desc"_s,
                               {list, OnlineSong})
                    .resultSet;
    while (rows.next()) {
        // A song can have several rows. The first one wins, so the query's order decides whose
        // details are used.
        if (const qint64 songId = rows.longForColumn(u"song_id"); !songs.contains(songId))
            songs.insert(songId, LQDBSongInfo(rows.resultDictionary()));
    }
    return songs;
}

// Null: it can't be had any more.
PlayItemPtr storedItem(int type, qint64 id, const QHash<qint64, LQDBSongInfo>& songs) {
    const auto item = std::make_shared<LQAudioPlayItem>();
    if (type != OnlineSong) {
        const auto song = LQLocalMusic::localSongByAudioId(id);
        if (!song) {
            log(u"启动时过滤掉了本地已经删除的歌曲"_s);
            return nullptr;
        }
        item->updateWithLocalSong(*song);
    } else if (const auto stored = songs.find(id); stored != songs.end()) {
        const auto song = std::make_shared<LQRemoteSong>();
        updateWithDBSongInfo(*song, *stored);
        item->updateWithRemoteSong(song);
    } else {
        return nullptr;
    }
    return item;
}

} // namespace

LQPlaylistStorageService::Queue LQPlaylistStorageService::snapshot(const LQSongPlaylist& list) {
    const auto& items = list.audioPlaylist();
    // May make a first item current and emit indexChanged(), so it belongs on the list's thread.
    Queue queue{items->playMode(), items->currentPosition(), list.identifier(), list.params()};
    queue.params[kindKey] = QString::fromLatin1(list.metaObject()->className());
    qint64 position = 0;
    for (const PlayItemPtr& item : items->items()) {
        const auto song = item->songId() > 0 ? item->song() : nullptr; // also a download: its file may go
        const qint64 identifier = song ? song->songId : item->prepareId;
        if (identifier > 0)
            queue.items.push_back({position, identifier, song});
        // Counts items that were left out too, so that the rows still match the current position:
        // of a, x, b without a usable number for x, a gets 0 and b gets 2.
        ++position;
    }
    return queue;
}

void LQPlaylistStorageService::save(const Queue& queue) {
    bool isStored = false; // what is rolled back on purpose is no error
    const auto result = musicDatabase().inTransaction([&](UlvoDB&, bool& rollback) {
        isStored = saveSongs(queue);
        rollback = !isStored;
    });
    // The settings are written only once the rows are in, or the position could point into a queue
    // that wasn't stored.
    if (result.error || !isStored)
        return log(u"The play queue isn't stored"_s +
                   (result.error ? u": "_s + result.error->message : u""_s));
    const auto store = [](const char* name, const QVariant& value) {
        if (!settings()->sqliteCache().setObject(value, u"playlist."_s + QLatin1String(name),
                                                 UVFSNeverCleaned))
            log(u"The play queue's settings aren't stored"_s);
    };
    store("mode", queue.mode);
    store("position", queue.position);
    store("identifier", queue.identifier);
    store("params", queue.params);
}

std::shared_ptr<LQSongPlaylist> LQPlaylistStorageService::lastSongPlaylist() {
    LQAudioPlaylist stored;
    const QVariant identifier = setting("identifier");
    // Nothing stored yet gives the same identifier that the manager falls back on for its active
    // list.
    stored.identifier = identifier.isValid() ? identifier.toString() : u"mainlist"_s;
    // A missing mode reads as 0, RepeatAll, and other numbers are brought into the enum's range.
    // It is set while the list is empty; in random mode, appendPlayItems() then builds the order.
    stored.setPlayMode(LQAudioPlaylist::PlayMode(std::clamp(setting("mode").toInt(), 0, 2)));

    const QVariant list =
        LQDBCommonList::commonListWithListType(LQDBCommonList::PlayQueue).value(u"auto_id"_s);
    const QHash<qint64, LQDBSongInfo> songs = storedSongs(list);
    auto rows = musicDatabase()
                    .execQuery(u"select item_type, item_id, pos_index from list_items "
                               "where list_auto_id = ? order by pos_index"_s,
                               {list})
                    .resultSet;
    PlayItems items;
    QList<qint64> deleted;
    // An index among the items that could be loaded, not a stored position: with position 3 stored
    // and rows 1 and 3 gone, row 4 becomes current at index 2, after rows 0 and 2.
    qint64 current = -1;
    while (rows.next()) {
        const int type = rows.intForColumnIndex(0);
        const qint64 id = rows.longForColumnIndex(1);
        const PlayItemPtr item = storedItem(type, id, songs);
        if (!item) {
            // Only lost files are noted for deletion; an online song without details is passed
            // over and its row stays.
            if (type != OnlineSong)
                deleted << id;
            continue;
        }
        // Without the current song, the one that followed it.
        if (current < 0 && rows.longForColumnIndex(2) >= setting("position").toLongLong())
            current = items.size();
        items << item;
    }
    // The deletions below change the table that this query reads, so it is closed first, and they
    // wait until the loop is over.
    rows.close();
    for (const qint64 id : deleted) // whose numbers the next songs may get
        if (!LQDBListItems::deleteFromDBWhere(
                {{u"list_auto_id"_s, list}, {u"item_type"_s, LocalFile}, {u"item_id"_s, id}}))
            log(u"A deleted song stays in the stored queue"_s);
    log(u"从数据库加载播放列表, 歌曲数 : %1"_s.arg(items.size()));
    stored.appendPlayItems(items);
    // With nothing at or after the stored position, play starts from the first item. For an empty
    // list the call does nothing.
    stored.moveToPosition(std::max<qint64>(current, 0));

    QVariantMap params = setting("params").toMap();
    const QString kind = params.take(kindKey).toString();
    // Compared with what className() gave when the queue was stored: after a class is renamed,
    // queues stored under its old name come back as plain lists.
    if (kind == "LQRadioPlaylist"_L1)
        return std::make_shared<LQRadioPlaylist>(stored, params);
    if (kind == "LQSimilarRadioPlaylist"_L1)
        return std::make_shared<LQSimilarRadioPlaylist>(stored, params);
    return std::make_shared<LQSongPlaylist>(stored, params);
}
