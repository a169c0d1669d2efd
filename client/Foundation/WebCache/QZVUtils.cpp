/*
 * Converts times, dates and digests, and decides on sampling, intervals and version order. The
 * functions don't call on a shared object of the cache; checkAndMark keeps its marks in the user
 * defaults.
 */
#include "QZVUtils.h"

#include "platform/UserDefaults.h"

#include <QCryptographicHash>
#include <QLocale>
#include <QRandomGenerator>
#include <QTimeZone>

#include <limits>

using namespace Qt::StringLiterals;

namespace QZVUtils {

double now() {
    return double(QDateTime::currentMSecsSinceEpoch()) / 1000;
}

QString md5WithData(const QByteArray& data) {
    return QString::fromLatin1(QCryptographicHash::hash(data, QCryptographicHash::Md5).toHex());
}

static const QString httpDate = u"ddd, dd MMM yyyy HH:mm:ss 'GMT'"_s;

QString stringFromRFC1123Date(const QDateTime& date) {
    // The C locale keeps day and month names English whatever the user's language.
    return QLocale::c().toString(date.toUTC(), httpDate);
}

QDateTime dateFromRFC1123String(const QString& text) {
    QDateTime date = QLocale::c().toDateTime(text, httpDate);
    // The quoted GMT is plain text to the parser, which therefore assumes local time; this
    // relabels the same clock reading as UTC.
    date.setTimeSpec(Qt::UTC);
    return date;
}

bool testSampleRate(double rate) {
    return rate >= 1 || (rate > 0 && rate > QRandomGenerator::global()->generateDouble());
}

// With interval 60 and a mark at 1000, a call at 1060 says no and leaves the mark; one at 1061
// says yes and moves it. A mark in the future counts as passed, or the key would be blocked until
// the clock caught up.
bool checkAndMark(const QString& key, double interval) {
    auto& defaults = platform::UserDefaults::standard();
    const QString name = u"QJZ_DateMark_"_s + key;
    const double mark = defaults.value(name).toDouble();
    const double time = now();
    const bool isFirst = mark <= 0;
    const bool hasPassed = time < mark || time - mark > interval; // the clock may have gone back
    if (isFirst || hasPassed)
        defaults.setValue(name, time);
    return !isFirst && hasPassed;
}

bool compareVersion(const QString& candidate, const QString& original, bool ignoreTarget) {
    if (candidate.isEmpty() || candidate == "0"_L1)
        return false;
    if (original.isEmpty())
        return true;
    const quint64 time = candidate.section(u'.', 0, 0).toULongLong();
    const quint64 originalTime = original.section(u'.', 0, 0).toULongLong();
    if (time != originalTime)
        return time > originalTime;
    // At equal times any different target counts as newer: 1700000000000.b replaces
    // 1700000000000.a, and the reverse.
    return !ignoreTarget && candidate.section(u'.', 1) != original.section(u'.', 1);
}

double versionInterval(const QString& version, const QString& lastVersion) {
    if (version.isEmpty() || lastVersion.isEmpty())
        return std::numeric_limits<double>::infinity();
    // 1700000060000 after 1700000000000 gives 60; an older version gives a negative number.
    return (version.section(u'.', 0, 0).toDouble() - lastVersion.section(u'.', 0, 0).toDouble()) / 1000;
}

} // namespace QZVUtils
