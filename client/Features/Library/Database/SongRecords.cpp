/*
 * Translates between songs and rows by column name. One set of columns serves both song_info and
 * import_songs, and each conversion adds what differs for its kind.
 */
#include "SongRecords.h"

#include "Song/LQRemoteSong.h"

using namespace Qt::StringLiterals;

namespace {

QVariantMap columnsOf(const LQSong& song) {
    return {{u"song_id"_s, song.songId},         {u"song_name"_s, song.songName},
            {u"album_id"_s, song.albumId},       {u"album_logo"_s, song.albumLogo},
            {u"album_name"_s, song.albumName},   {u"artist_id"_s, song.artistId},
            {u"artist_name"_s, song.artistName}, {u"artist_avatar_url"_s, song.artistLogo},
            {u"singers"_s, song.singers},        {u"length"_s, song.length}};
}

} // namespace

// Overwrites every field that columnsOf stores; a null column becomes 0 or an empty string. Fields
// without a column here, such as a local song's path, keep their values.
void updateWithDBSongInfo(LQSong& song, const LQDBSongInfo& record) {
    song.songId = record.value(u"song_id"_s).toLongLong();
    song.songName = record.value(u"song_name"_s).toString();
    song.albumId = record.value(u"album_id"_s).toULongLong();
    song.albumLogo = record.value(u"album_logo"_s).toString();
    song.albumName = record.value(u"album_name"_s).toString();
    song.artistId = record.value(u"artist_id"_s).toULongLong();
    song.artistLogo = record.value(u"artist_avatar_url"_s).toString();
    song.artistName = record.value(u"artist_name"_s).toString();
    song.singers = record.value(u"singers"_s).toString();
    song.length = record.value(u"length"_s).toULongLong();
}

LQDBSongInfo toDBSongInfo(const LQSong& song) {
    LQDBSongInfo record(columnsOf(song));
    // A remote song's first singer replaces its artist's id and name, so these may come back
    // different from what the song held; the singers text and the artist's picture stay the song's
    // own.
    if (const auto* const remote = dynamic_cast<const LQRemoteSong*>(&song);
        remote && !remote->singerVOs.isEmpty())
        record.updateWithDictionary({{u"artist_id"_s, remote->singerVOs[0].artistId},
                                     {u"artist_name"_s, remote->singerVOs[0].artistName}});
    return record;
}

// Copies audioId as it is now, so the audio row must have been added before.
LQDBImportSongs toDBImportSong(const LQLocalSong& song) {
    LQDBImportSongs record(columnsOf(song));
    record.updateWithDictionary({{u"audio_id"_s, song.audioId}});
    return record;
}
