/*
 * Turns the time tags of lyric files into milliseconds, and milliseconds or a row of date digits
 * into text for people. Reading rests on leadingNumber, so a part without digits adds 0 instead of
 * failing the tag.
 */
#include "DateTimeUtils.h"

#include "LQLyricStringUtil.h"

using namespace Qt::StringLiterals;
using LQLyricStringUtil::leadingNumber;

namespace {

// "5", "50" and "500" are the same; longer ones are milliseconds as they stand.
qint64 millisecondToInt(QStringView fraction) {
    const qint64 value = leadingNumber(fraction);
    // The number of characters decides, not the value: "05" is 5 * 10 = 50 ms, while "5" is 500
    // ms.
    return fraction.size() == 1 ? value * 100 : fraction.size() == 2 ? value * 10 : value;
}

// Takes a minus away and remembers it.
QStringView unsignedPart(QStringView part, bool& isNegative) {
    part = part.trimmed();
    if (!part.startsWith(u'-'))
        return part;
    isNegative = !isNegative;
    return part.mid(1);
}

QString twoDigits(qint64 number) {
    return u"%1"_s.arg(number, 2, 10, QChar(u'0'));
}

} // namespace

std::optional<qint64> DateTimeUtils::parseTimeTag(QStringView tag) {
    const qsizetype colon = tag.indexOf(u':');
    if (colon < 0)
        return {};
    const QStringView first = tag.left(colon);
    const QStringView rest = tag.mid(colon + 1);

    // A second colon makes the first part hours: "01:02:03.5" is 62 minutes and 3 seconds, so
    // 3723500 ms.
    if (rest.count(u':') == 1) {
        const qsizetype second = rest.indexOf(u':');
        const QStringView seconds = rest.mid(second + 1);
        const qsizetype dot = seconds.indexOf(u'.');
        const qint64 minutes = leadingNumber(first) * 60 + leadingNumber(rest.left(second));
        return (minutes * 60 + leadingNumber(seconds)) * 1000 +
               (dot < 0 ? 0 : millisecondToInt(seconds.mid(dot + 1)));
    }

    // The sign is kept apart from the numbers, as a minus on zero minutes would be lost in them:
    // "-00:05.00" has minutes 0 and still becomes -5000.
    bool isNegative = false;
    const qint64 minutes = leadingNumber(unsignedPart(first, isNegative));
    qsizetype dot = rest.indexOf(u'.');
    if (dot < 0)
        dot = rest.indexOf(u':');
    const qint64 seconds = leadingNumber(unsignedPart(dot < 0 ? rest : rest.left(dot), isNegative));
    const qint64 fraction = dot < 0 ? 0 : millisecondToInt(unsignedPart(rest.mid(dot + 1), isNegative));
    const qint64 time = (minutes * 60 + seconds) * 1000 + fraction;
    return isNegative ? -time : time;
}

QString DateTimeUtils::generateTime(qint64 ms, const QString& separator) {
    const qint64 seconds = ms / 1000;
    // The minutes wrap here because the hours get a part of their own: 3907000 ms gives 05 and 07,
    // then 01 in front. formatLongToTimeStr doesn't wrap and writes 65:07.
    QStringList parts{twoDigits(seconds / 60 % 60), twoDigits(seconds % 60)};
    if (seconds >= 3600)
        parts.prepend(twoDigits(seconds / 3600));
    return parts.join(separator.isEmpty() ? u":"_s : separator);
}

QString DateTimeUtils::formatLongToTimeStr(qint64 ms) {
    const qint64 seconds = ms / 1000;
    return twoDigits(seconds / 60) + u':' + twoDigits(seconds % 60);
}

// Cuts by position without checking; a short date leaves its missing parts empty, so "2024" with
// "-" becomes "2024--".
QString DateTimeUtils::formatDate(const QString& separator, const QString& date) {
    return date.left(4) + separator + date.mid(4, 2) + separator + date.mid(6, 2);
}
