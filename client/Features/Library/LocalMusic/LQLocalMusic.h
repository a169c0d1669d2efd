#pragma once

#include "LQLocalSongManager.h"

// Music on this machine, for the rest of the client: songs that were imported or
// downloaded, and those of the system's own library. Look-ups from any thread,
// from memory.
namespace LQLocalMusic {

using Song = LQLocalSongManager::Song;

void setupLocalMusic(); // once, at launch
void registerLQShell(); // the commands and events of the local-music page

Song localSongByAudioId(qint64 audioId); // null: none
Song localSongBySongId(qint64 songId);   // downloaded ones only
bool isLocalSongBySongId(qint64 songId);
// Looks for the file as well. A song that has lost it leaves local music.
bool checkLocalSongExistBySongId(qint64 songId);

// As pages read them: all songs without a key; groups for "album" and "artist", each
// with its songs; nothing for any other.
QVariantList localSongsGroupBy(const QString& key = {});

// On the calling thread, which it may keep for seconds; the source file stays.
bool importDownloadSong(const std::shared_ptr<LQSong>& song, const QString& sourcePath);
void deleteAudioWithSong(const Song& song);

// Set by the module that downloads: how many songs it has in hand, for the page.
void setDownloadingCount(std::function<qsizetype()> count);

} // namespace LQLocalMusic
