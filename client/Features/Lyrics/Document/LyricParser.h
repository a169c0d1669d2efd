#pragma once

#include "Lyric.h"

namespace LyricParser {

// Null when the file can't be read or holds no lyric of that type. A timed lyric
// has at least four sentences; less is taken for something else. Translations
// are only read when the caller knows that there are some.
LyricPtr parse(const QString& path, qint64 lrcType);
LyricPtr parse(const QByteArray& bytes, qint64 lrcType);

// Puts who made the song before the first line: title, artist, lyricist, composer, arranger.
void addLyricHeader(Lyric& lyric);

} // namespace LyricParser
