/*
 * Works out the picture's path from the audio file's on each call, so it keeps no state and a
 * renamed file no longer finds its picture.
 */
#include "FileIcon.h"

#include "Base/Utils/LQStringUtils.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

QString pathOf(const QString& file) {
    const QFileInfo info(file);
    return u"%1/img/.icons/%2.png"_s.arg(info.path(), FileIcon::nameFor(file));
}

} // namespace

QString FileIcon::nameFor(const QString& file) {
    // File names commonly end at 255 bytes; sizeof counts the closing zero, so ".png" takes 4 and
    // leaves 251.
    return LQStringUtils::cutToBytes(QFileInfo(file).fileName(), 255 - int(sizeof ".png" - 1));
}

QImage FileIcon::read(const QString& file) {
    return QImage(pathOf(file));
}

bool FileIcon::isDefault(const QString& file) {
    return !QFile::exists(pathOf(file));
}

void FileIcon::set(const QString& file, const QImage& icon) {
    const QString path = pathOf(file);
    if (icon.isNull())
        QFile::remove(path);
    else if (QDir().mkpath(QFileInfo(path).path()))
        icon.save(path);
}
