#pragma once

#include <string>

namespace service {

// 1 plain text, 2 timed lines, 3 timed words, 4 and 7 these two with a
// translation; 0: the song is an instrumental one.
int lyricType(int songId);
// In that form, timed to the song. For one song a web page that says sorry,
// as busy servers send it.
std::string lyric(int songId);

} // namespace service
