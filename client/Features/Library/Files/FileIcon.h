#pragma once

#include <QImage>
#include <QString>

// The picture that stands for one file of the music folder. Desktops here have
// none of their own for a single file, so it lies beside it: img/.icons/song.mp3.png.
namespace FileIcon {

QString nameFor(const QString& file); // of any picture for it, without the extension

QImage read(const QString& file); // null: none but that of its kind
bool isDefault(const QString& file);
void set(const QString& file, const QImage& icon); // a null one removes it

} // namespace FileIcon
