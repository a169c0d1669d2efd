#pragma once

#include <QString>

#include <cmath>

// "03:05", to the nearest second.
inline QString clockText(double seconds) {
    const auto whole = qint64(std::round(std::max(seconds, 0.0)));
    const QLatin1Char zero('0');
    return QStringLiteral("%1:%2").arg(whole / 60, 2, 10, zero).arg(whole % 60, 2, 10, zero);
}
