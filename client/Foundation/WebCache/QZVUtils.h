#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>

// Small rules that several parts of the cache share.
namespace QZVUtils {

double now(); // seconds since 1970

QString md5WithData(const QByteArray& data); // lower-case hexadecimal

// Dates of HTTP headers.
QString stringFromRFC1123Date(const QDateTime& date);
QDateTime dateFromRFC1123String(const QString& text);

// 1: always, 0: never, between them by chance.
bool testSampleRate(double rate);

// Whether more than the interval (seconds) has passed since this last said yes
// for the key. The first call only sets the mark, which outlives the run.
bool checkAndMark(const QString& key, double interval);

// Versions are publication times in milliseconds, perhaps with "." and a target
// behind. "0" is none: never newer than anything, nor is a missing one.
bool compareVersion(const QString& candidate, const QString& original, bool ignoreTarget);
// In seconds; infinite when either is missing.
double versionInterval(const QString& version, const QString& lastVersion);

} // namespace QZVUtils
