#pragma once

#include "LQDBRecords.h"

#include "Song/LQLocalSong.h"

// Songs as the music database stores them, and back.

void updateWithDBSongInfo(LQSong& song, const LQDBSongInfo& record);
LQDBSongInfo toDBSongInfo(const LQSong& song); // ref_type and audio_id are the caller's to set
LQDBImportSongs toDBImportSong(const LQLocalSong& song);
