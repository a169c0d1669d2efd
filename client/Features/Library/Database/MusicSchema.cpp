/*
 * Brings each table to its wanted shape by comparing shapes, not by stepping through versions. The
 * wanted table is first created in an empty database in memory, so that SQLite itself says which
 * columns and keys the text stands for, and the real one is then read in the same way. A table
 * that differs, or that has a leftover beside it, is created anew and filled from the old rows.
 * The closing statements come last because they need the finished tables.
 */
#include "MusicSchema.h"

#include "LQDBRecords.h"

#include <QSet>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

struct Table {
    QString name;
    // What stands between the brackets of "create table", keys included; the model and the real
    // table are both made from it.
    QString columns;
};

// ref_type says why a song's row is there: 0 from a version without it, 1 downloaded,
// 2 in the saved play queue. A queue may hold one song several times, and
// so list_items has no key. Downloads are numbered as they are added, not by song_id:
// that is the order in which they come back.
const Table tables[] = {
    {u"song_info"_s,
     u"ref_type integer default 0, song_id integer, song_name text, album_id integer, singers text, "
     "track integer, song_count integer, disc_serial integer, audio_id integer, first_letter text, "
     "artist_id integer, gmt_modify integer, volume_balance integer, audio_status integer, "
     "flags_mask integer, mv_id text, length integer, data_phase integer, artist_name text, album_name text, "
     "album_logo text, artist_avatar_url text, volume_balance_f integer, artist_albums integer, "
     "thirdparty_url text, genes text, ext_flag integer, unique(song_id, ref_type)"_s},
    {u"audio_info"_s,
     u"auto_id integer primary key, song_id integer, gmt_play integer, gmt_create real, source_sort integer, "
     "quality_level integer, local_file text, used_mask integer, extends_data text, is_cache integer, "
     "sub_source integer"_s},
    {u"lyric_info"_s, u"lyric_id integer, song_id integer, lyric_type integer, using_status integer, "
                      "lyric_url text, disk_filepath text, primary key(lyric_id, song_id)"_s},
    {u"common_list"_s,
     u"auto_id integer primary key, user_id integer, list_type integer, list_id integer, list_name text, "
     "item_count integer, local_audio_count integer, sync_status integer, gmt_modify integer, "
     "sync_token integer, cover_url text, author_name text"_s},
    {u"download_info"_s, u"song_id integer, quality integer, file_url text, file_size integer, "
                         "task_status integer, unique(song_id)"_s},
    {u"list_items"_s,
     u"list_auto_id integer, item_id integer, item_type integer, list_id integer, source_type integer, "
     "pos_index integer, gmt_play integer, sync_op integer, gmt_modify real, custom_flags integer, "
     "extends_data text, gmt_operate integer"_s},
    {u"import_songs"_s,
     u"auto_id integer primary key, song_id integer, song_name text, singers text, album_id integer, "
     "album_name text, album_logo text, artist_id integer, artist_name text, artist_avatar_url text, "
     "track integer, cd_serial integer, audio_id integer, outer_id text, gmt_import integer, "
     "first_letter text, length integer"_s},
};

// These run on every call, so each must bear being repeated. The indexes have to follow the
// rebuilding, since dropping an old table takes its indexes with it. A unique key lets several
// nulls through: of two rows of one song without a ref_type, the first becomes 0, and "or ignore"
// leaves the second as it is rather than failing.
const QString afterwards[] = {
    u"update or ignore song_info set ref_type = 0 where ref_type is null"_s,
    u"create index if not exists list_items_by_list on list_items(list_auto_id, item_id)"_s,
    u"create index if not exists import_songs_by_audio on import_songs(audio_id)"_s,
    // Damage can leave these without their audio, whose number the next song gets: it would
    // then be listed several times.
    u"delete from import_songs where audio_id not in (select auto_id from audio_info)"_s,
    u"delete from list_items where item_id not in (select auto_id from audio_info) and "
    "list_auto_id in (select auto_id from common_list where list_type in (%1, %2))"_s
        .arg(LQDBCommonList::Downloaded)
        .arg(LQDBCommonList::Imported),
};

struct Shape {
    QStringList columns;
    // Each key is its sorted column names, so (song_id, ref_type) equals (ref_type, song_id).
    QSet<QStringList> keys;

    // Columns beyond the wanted ones do no harm and stay. Keys must match exactly: a missing one
    // would let duplicates in, and an extra one would refuse rows that are wanted.
    bool fits(const Shape& wanted) const {
        return keys == wanted.keys && std::ranges::all_of(wanted.columns, [&](const QString& name) {
                   return columns.contains(name);
               });
    }
};

// Of a table that doesn't exist: no columns.
Shape shapeOf(UlvoDBSteps& steps, const QString& table) {
    Shape shape;
    QStringList primary;
    auto columns = steps.query(u"select name, pk from pragma_table_info(?)"_s, {table});
    while (columns.next()) {
        // SQLite ignores case in column names, but the comparison of strings doesn't.
        shape.columns << columns.stringForColumnIndex(0).toLower();
        // pk is the column's place in the primary key, counted from 1, and 0 for a column outside
        // it.
        if (columns.intForColumnIndex(1) > 0)
            primary << shape.columns.last();
    }
    // SQLite refuses to drop or alter a table while a read is still under way.
    columns.close();
    QHash<QString, QStringList> unique;
    // An integer primary key has no index and is missing here, which is why pk is read above. One
    // of several columns, as in lyric_info, turns up both ways and counts once in the set.
    auto keys = steps.query(u"select list.name, key.name from pragma_index_list(?) list, "
                            "pragma_index_info(list.name) key where list.\"unique\""_s,
                            {table});
    while (keys.next())
        unique[keys.stringForColumnIndex(0)] << keys.stringForColumnIndex(1).toLower();
    keys.close();
    QList<QStringList> found = unique.values();
    found << primary;
    for (QStringList& key : found)
        if (!key.isEmpty()) {
            key.sort();
            shape.keys << key;
        }
    return shape;
}

// Earlier versions moved a table aside under this name while they rebuilt it, and
// left it there when they were interrupted.
QString leftover(const QString& table) {
    return u"_temp_"_s + table;
}

void rebuild(UlvoDBSteps& steps, const Table& table, const Shape& wanted, bool exists) {
    QStringList sources;
    if (exists) {
        QString aside = u"_old_"_s + table.name;
        // Looks for a free name: if _old_song_info is taken, _old_song_info_ is tried next.
        while (!shapeOf(steps, aside).columns.isEmpty())
            aside += u'_';
        steps.update(u"alter table %1 rename to %2"_s.arg(table.name, aside));
        sources << aside;
    }
    // The leftover comes after the table itself, so where both hold a row with the same key, the
    // table's wins.
    sources << leftover(table.name);
    steps.update(u"create table %1(%2)"_s.arg(table.name, table.columns));
    for (const QString& source : sources) {
        QStringList common = shapeOf(steps, source).columns;
        if (common.isEmpty())
            continue;
        // A column that is no longer wanted is lost here with its contents; one that is new gets
        // its default in the copied rows.
        common.removeIf([&](const QString& name) { return !wanted.columns.contains(name); });
        const QString names = common.join(u',');
        // The names are given on both sides, so the order of columns in the two tables needn't
        // agree.
        if (!common.isEmpty()) // the first of several rows with one key stays
            steps.update(u"insert or ignore into %1(%2) select %2 from %3"_s.arg(table.name, names, source));
        // Dropped even if nothing could be copied, or a leftover would cause a rebuild every time.
        steps.update(u"drop table "_s + source);
    }
}

} // namespace

void MusicSchema::complete(UlvoDBSteps& steps) {
    UlvoDB reference(u":memory:"_s, 1);
    UlvoDBSteps model(reference);
    for (const Table& table : tables) {
        model.update(u"create table %1(%2)"_s.arg(table.name, table.columns));
        const Shape wanted = shapeOf(model, table.name), found = shapeOf(steps, table.name);
        // A leftover may hold rows that never got back, so it calls for a rebuild even when the
        // table itself fits.
        const bool interrupted = !shapeOf(steps, leftover(table.name)).columns.isEmpty();
        if (interrupted || !found.fits(wanted))
            rebuild(steps, table, wanted, !found.columns.isEmpty());
    }
    for (const QString& statement : afterwards)
        steps.update(statement);
    // The model is a database of its own, so its error reaches the caller only if it is handed
    // over.
    if (model.error())
        steps.fail(*model.error());
}
