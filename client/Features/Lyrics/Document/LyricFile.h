#pragma once

#include "Lyric.h"

#include <QByteArray>

namespace LyricFile {

// Null when the bytes are in no character set that lyrics come in: UTF-8,
// UTF-16 with its mark, GB18030.
QString decoded(const QByteArray& bytes);

// Plain, timed by the line or by the word; None for what is no lyric, such as
// an error page. Only UTF-8 is looked into, and translations aren't told apart.
LyricType typeOf(const QByteArray& bytes);
LyricType getLrcTypeWithLrcString(const QString& text);
// "<300>Hel<200>lo": every "<" has its ">".
bool isTrcFormat(QStringView text);

} // namespace LyricFile
