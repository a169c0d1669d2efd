/*
 * Gives the cover folder's path, and checks addresses against it.
 */
#include "ImageFolder.h"

#include "LQLocalSongFileManager.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace ImageFolder {

QString path() {
    return LQLocalSongFileManager::musicDirectory() + u"/img"_s;
}

QString fileOf(const QUrl& url) {
    const QString folder = QFileInfo(path()).canonicalFilePath();
    // Links and ".." are resolved on both sides before comparing, and the added slash keeps a
    // neighbour such as img2 out.
    const QFileInfo file(QFileInfo(url.path(QUrl::FullyDecoded)).canonicalFilePath());
    const bool inside = !folder.isEmpty() && file.filePath().startsWith(folder + u'/');
    return inside && file.isFile() ? file.filePath() : QString();
}

} // namespace ImageFolder
