#include "LQSongCacheManager.h"

#include "Base/Core/LQLogFactory.h"
#include "LQLocalSongEncryptor.h"
#include "platform/FileAttribute.h"
#include "platform/Paths.h"

#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QSettings>

#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

constexpr int maximum = 14;
const QByteArray levelName = "level"_ba;

QString folder() {
    return platform::paths::clientApplicationSupport() + u"/playerCache"_s;
}

QString entryPath(qint64 songId) {
    return u"%1/%2.mp3"_s.arg(folder()).arg(songId); // whatever the format: the engine looks inside
}

// For file systems that keep no attributes.
QSettings levels() {
    return QSettings(folder() + u"/.levels"_s, QSettings::IniFormat);
}

QDateTime created(const QFileInfo& file) {
    const QDateTime birth = file.birthTime();
    return birth.isValid() ? birth : file.lastModified();
}

void trim() {
    const QFileInfoList files = QDir(folder()).entryInfoList(QDir::Files);
    if (files.size() > maximum)
        QFile::remove(std::ranges::min_element(files, {}, created)->filePath());
}

} // namespace

LQSongCacheManager& LQSongCacheManager::sharedInstance() {
    static LQSongCacheManager manager;
    return manager;
}

QString LQSongCacheManager::cacheSongPathForSongId(qint64 songId) const {
    const QString path = entryPath(songId);
    return QFile::exists(path) ? path : QString();
}

int LQSongCacheManager::levelOfSongId(qint64 songId) const {
    const QString path = cacheSongPathForSongId(songId);
    if (path.isNull())
        return -1;
    const auto level = platform::file_attribute::value(path, levelName);
    return level ? level->toInt() : levels().value(QString::number(songId)).toInt();
}

void LQSongCacheManager::addCacheSongWithId(qint64 songId, int level, const QString& sourcePath) {
    const std::lock_guard lock(mutex_);
    QElapsedTimer clock;
    clock.start();
    if (levelOfSongId(songId) < level && QDir().mkpath(folder())) {
        // Made ready under its old name, so that the entry is never half of a song.
        if (!LQLocalSongEncryptor::encryptFileWithPath(sourcePath))
            LQLog(u"Default"_s, u"A song goes into the cache as it is: "_s + sourcePath, LQLogWarn);
        const bool labelled =
            platform::file_attribute::setValue(sourcePath, levelName, QByteArray::number(level));
        const bool placed =
            std::rename(QFile::encodeName(sourcePath), QFile::encodeName(entryPath(songId))) == 0;
        if (placed && !labelled)
            levels().setValue(QString::number(songId), level);
    }
    trim();
    LQLog(u"Default"_s, u"SongCache Cost: %1"_s.arg(double(clock.elapsed()) / 1000));
}

void LQSongCacheManager::removeCacheWithId(qint64 songId) {
    QFile::remove(entryPath(songId));
}
