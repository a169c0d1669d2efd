/*
 * Describes the tables as data and makes a row type out of each description. LQDBModel goes by the
 * column lists when it takes values from a map, so a column missing here is dropped without an
 * error. Being inline, each description is one object in the whole program, and the record types
 * built on them are the same everywhere.
 */
#pragma once

#include "LQDBModel.h"

// The tables' columns; what they are for stands in MusicSchema.cpp.
namespace music_table {

using namespace Qt::StringLiterals;

// The order of columns here doesn't reach the insert statement, which names them in the order of
// the row's map. None counts as a number, so a new row starts without values, and saveToDB()
// refuses it until one is set.
inline const LQDBTable songInfo{u"song_info"_s, {u"song_id"_s,          u"ref_type"_s,
                                                 u"song_name"_s,        u"album_id"_s,
                                                 u"singers"_s,          u"track"_s,
                                                 u"song_count"_s,       u"disc_serial"_s,
                                                 u"audio_id"_s,         u"first_letter"_s,
                                                 u"artist_id"_s,        u"gmt_modify"_s,
                                                 u"volume_balance"_s,   u"audio_status"_s,
                                                 u"flags_mask"_s,       u"mv_id"_s,
                                                 u"length"_s,           u"data_phase"_s,
                                                 u"artist_name"_s,      u"album_name"_s,
                                                 u"album_logo"_s,       u"artist_avatar_url"_s,
                                                 u"volume_balance_f"_s, u"artist_albums"_s,
                                                 u"thirdparty_url"_s,   u"genes"_s,
                                                 u"ext_flag"_s}};
// auto_id stands among the columns too: a row that was read brings it along, so replacing keeps
// the number. A new row leaves it out and learns it after saving.
inline const LQDBTable audioInfo{u"audio_info"_s,
                                 {u"song_id"_s, u"auto_id"_s, u"gmt_play"_s, u"gmt_create"_s,
                                  u"source_sort"_s, u"quality_level"_s, u"local_file"_s, u"used_mask"_s,
                                  u"extends_data"_s, u"is_cache"_s, u"sub_source"_s},
                                 true};
inline const LQDBTable commonList{u"common_list"_s,
                                  {u"auto_id"_s, u"user_id"_s, u"list_type"_s, u"list_id"_s, u"list_name"_s,
                                   u"item_count"_s, u"local_audio_count"_s, u"sync_status"_s, u"gmt_modify"_s,
                                   u"sync_token"_s, u"cover_url"_s, u"author_name"_s},
                                  true};
inline const LQDBTable listItems{u"list_items"_s,
                                 {u"list_auto_id"_s, u"item_id"_s, u"item_type"_s, u"list_id"_s,
                                  u"source_type"_s, u"pos_index"_s, u"gmt_play"_s, u"sync_op"_s,
                                  u"gmt_modify"_s, u"custom_flags"_s, u"extends_data"_s, u"gmt_operate"_s}};
// Has cd_serial where song_info has disc_serial. A map made by dictionary() names it cdSerial,
// which a song_info row ignores, so copying needs the name changed.
inline const LQDBTable importSongs{u"import_songs"_s,
                                   {u"song_id"_s, u"auto_id"_s, u"song_name"_s, u"singers"_s, u"album_id"_s,
                                    u"album_name"_s, u"album_logo"_s, u"artist_id"_s, u"artist_name"_s,
                                    u"artist_avatar_url"_s, u"track"_s, u"cd_serial"_s, u"audio_id"_s,
                                    u"outer_id"_s, u"gmt_import"_s, u"first_letter"_s, u"length"_s},
                                   true};
// A new row already holds 0 in four of the five columns; file_url stays out until it is set. The
// false has to be written, since the numbers come after it.
inline const LQDBTable downloadInfo{
    u"download_info"_s,
    {u"song_id"_s, u"quality"_s, u"file_url"_s, u"file_size"_s, u"task_status"_s},
    false,
    {u"song_id"_s, u"quality"_s, u"file_size"_s, u"task_status"_s}};
inline const LQDBTable lyricInfo{
    u"lyric_info"_s,
    {u"lyric_id"_s, u"song_id"_s, u"lyric_type"_s, u"using_status"_s, u"lyric_url"_s, u"disk_filepath"_s},
    false,
    {u"lyric_id"_s, u"song_id"_s, u"lyric_type"_s, u"using_status"_s}};

} // namespace music_table

// Why a song's row is there. One song may have a row for each reason.
enum LQSongRefType { LQSongRefEarlier = 0, LQSongRefDownloaded = 1, LQSongRefPlayQueue = 2 };

using LQDBSongInfo = LQDBRecord<music_table::songInfo>;
using LQDBAudioInfo = LQDBRecord<music_table::audioInfo>;
using LQDBListItems = LQDBRecord<music_table::listItems>;
using LQDBImportSongs = LQDBRecord<music_table::importSongs>;
using LQSongDownloadDBModel = LQDBRecord<music_table::downloadInfo>;
using LQLyricDBModel = LQDBRecord<music_table::lyricInfo>;

class LQDBCommonList : public LQDBRecord<music_table::commonList> {
public:
    // Stored in list_type. With another number for Imported, a list saved under 103 would no
    // longer be found, and a new one would be made.
    enum Type { Downloaded = 100, Imported = 103, PlayQueue = 1000 };

    using LQDBRecord::LQDBRecord;
    // The one list of that type, made when there is none. Without an auto_id when it couldn't be.
    static LQDBCommonList commonListWithListType(Type type);
};
