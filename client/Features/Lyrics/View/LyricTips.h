#pragma once

#include <QString>

// What stands where a lyric would.
namespace LyricTips {

QString slogan();
QString loading();
// On one line a lyric without times is none either.
QString noLyric(bool isOneLine);

// Why the player's song has none.
QString forCurrentSong(bool isOneLine);

} // namespace LyricTips
