/*
 * Derives the client's folders from Qt's generic data location and only puts the paths together;
 * neither function creates a folder or checks that one exists.
 */
#include "LQPathUtil.h"

#include <QStandardPaths>

namespace LQPathUtil {

QString applicationSupportDirectory() {
    static const QString directory = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                                     QStringLiteral("/com.pelora.PeloraMac");
    return directory;
}

QString imageCacheDirectory() {
    return applicationSupportDirectory() + QStringLiteral("/ImageCache");
}

} // namespace LQPathUtil
