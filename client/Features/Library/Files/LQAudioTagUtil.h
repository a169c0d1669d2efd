#pragma once

#include "Song/LQSong.h"

// Gives a downloaded song's file its names and its cover.
namespace LQAudioTagUtil {

// Returns at once; the file changes when the cover has come, or can't be had.
// Lists, the play bar and the player then have the cover without the network, too.
void writeTagToAudioFile(const QString& path, const LQSong& song);
// When the application ends: forgets the files whose turn hasn't come. Answers whether there
// are any. Main thread.
bool leaveRest();

} // namespace LQAudioTagUtil
