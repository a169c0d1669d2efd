#include "Paths.h"

#include <QDir>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace platform::paths {

QString bundleIdentifier() {
    return u"com.pelora.macclient"_s;
}

QString home() {
    return QDir::homePath();
}

QString applicationSupport() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation);
}

QString clientApplicationSupport() {
    return applicationSupport() + u'/' + bundleIdentifier();
}

QString caches() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + u'/' + bundleIdentifier();
}

QString preferences() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + u'/' +
           bundleIdentifier();
}

QString music() {
    return QStandardPaths::writableLocation(QStandardPaths::MusicLocation);
}

void makePrivate() {
    for (const QString& folder : {clientApplicationSupport(), preferences(), caches()}) {
        QDir().mkpath(folder);
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
}

} // namespace platform::paths
