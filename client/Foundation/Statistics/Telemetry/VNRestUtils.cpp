/*
 * Plain text and number helpers without shared state, each of which can be called on its own and
 * in any order.
 */
#include "VNRestUtils.h"

using namespace Qt::StringLiterals;

QVariantMap VNRestUtils::convertCSVToDict(const QString& text) {
    QVariantMap values;
    // The first equals sign divides an item, so a=b=c gives a the value b=c. A name that comes
    // twice keeps its last value.
    for (const QString& item : text.split(u','))
        if (const qsizetype end = item.indexOf(u'='); end > 0 && end + 1 < item.size())
            values.insert(item.left(end), item.mid(end + 1));
    return values;
}

qint32 VNRestUtils::hashCode(const QString& text) {
    quint32 hash = 0;
    // Bytes from 0x80 up count as negative: é is C3 A9, is cut to one byte and gives -61. The
    // unsigned sum wraps on overflow.
    for (const char byte : text.toUtf8().left(text.size()))
        hash = hash * 31 + quint32(qint32(static_cast<signed char>(byte)));
    return qint32(hash);
}

int VNRestUtils::compareSystemVersion(quint32 packed, const QString& system) {
    const quint32 thousands = packed / 1000;
    const quint32 rest = packed % 1000;
    const QString major = thousands % 10 == 0 ? u"%1"_s.arg(packed / 10000) : u"%1"_s.arg(thousands, 2);
    const QString minor = rest % 100 == 0  ? u"%1"_s.arg(rest / 100)
                          : rest % 10 != 0 ? u"%1"_s.arg(rest, 3)
                                           : u"%1"_s.arg(rest / 10, 2);
    const int order = system.compare(major + u'.' + minor, Qt::CaseInsensitive);
    return (order > 0) - (order < 0);
}
