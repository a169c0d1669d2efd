#pragma once

#include "Song/LQLocalSong.h"

#include <functional>

// Local music in the music database. A song with a positive songId was downloaded, any
// other one imported from a file. From any thread.
namespace LQLocalSongDBInterface {

using Songs = QList<std::shared_ptr<LQLocalSong>>;

Songs queryLocalSongs(); // the newest first

// All of a song's rows or none. Adding gives it its audioId. False: nothing has changed.
[[nodiscard]] bool addImportSong(LQLocalSong& song);
// Many at once are stored several times faster. Answers those that are.
Songs addImportSongs(const Songs& songs);
[[nodiscard]] bool addDownloadSong(LQLocalSong& song);
[[nodiscard]] bool setImportSongLength(const LQLocalSong& song, quint64 seconds);
// `deleteFile` runs when only room for the change can still be missing, and says whether to go on.
[[nodiscard]] bool deleteLocalSong(
    const LQLocalSong& song, const std::function<bool()>& deleteFile = [] { return true; });

} // namespace LQLocalSongDBInterface
