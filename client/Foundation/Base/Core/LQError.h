#pragma once

#include <QString>
#include <QVariantMap>

/// Why something failed: domain and code tell programs, the message tells people.
struct LQError {
    QString domain;
    qint64 code = 0;
    QString message;
    QVariantMap details;
};
