#pragma once

#include <QString>

#include <optional>

// Times as lyric files write them, and as people read them.
namespace DateTimeUtils {

// The milliseconds of "mm:ss", "mm:ss.fff" or "hh:mm:ss.fff". Parts that are no
// number count 0; without a colon it is no time.
std::optional<qint64> parseTimeTag(QStringView tag);

// "05:07", from an hour on "01:05:07".
QString generateTime(qint64 ms, const QString& separator = QStringLiteral(":"));
// "05:07"; the minutes go on after an hour.
QString formatLongToTimeStr(qint64 ms);
// "20240131" as "2024-01-31".
QString formatDate(const QString& separator, const QString& date);

} // namespace DateTimeUtils
