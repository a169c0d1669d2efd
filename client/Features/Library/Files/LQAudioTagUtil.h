#pragma once

#include "Song/LQSong.h"

// Gives a downloaded song's file its names and its cover.
namespace LQAudioTagUtil {

// Returns at once; the file changes when the cover has come, or can't be had.
void writeTagToAudioFile(const QString& path, const LQSong& song);
// When the application ends: forgets the files whose turn hasn't come. Answers whether there
// are any. Main thread.
bool leaveRest();
// So that lists, the play bar and the player have the cover without the network.
void prefetchCovers(const QString& albumLogo);

} // namespace LQAudioTagUtil
