#pragma once

#include <QUrl>

// Covers of the user's own songs, which pages show as imgfile:///path.
namespace ImageFolder {

QString path();
// The file that an address stands for; null when it lies outside the folder,
// by whatever road, or doesn't exist.
QString fileOf(const QUrl& url);

} // namespace ImageFolder
