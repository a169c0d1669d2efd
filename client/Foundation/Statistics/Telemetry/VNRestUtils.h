#pragma once

#include <QSysInfo>
#include <QVariantMap>

// Small forms of the telemetry service that Qt doesn't have ready.
namespace VNRestUtils {

// "a=1,b=2" as a map; items without a name or a value are left out.
QVariantMap convertCSVToDict(const QString& text);
// 31 times the sum so far plus the next UTF-8 byte, over as many bytes as the text has characters.
qint32 hashCode(const QString& text);
// How the system's version stands to a packed one (40300 is 4.3): -1, 0 or 1.
int compareSystemVersion(quint32 packed, const QString& system = QSysInfo::productVersion());

} // namespace VNRestUtils
