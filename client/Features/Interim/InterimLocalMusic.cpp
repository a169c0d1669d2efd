/*
 * Hands opened files to the interim player, or the audio files of a single opened folder, sorted
 * by name, with a message if there are none.
 */
#include "InterimLocalMusic.h"

#include "InterimPlayer.h"
#include "Widgets/HUD/LQToast.h"

#include <QDir>
#include <QMimeDatabase>

using namespace Qt::StringLiterals;

namespace {

QStringList audioFilesIn(const QDir& folder) {
    static const QMimeDatabase types;
    QStringList files;
    // Goes by the extension alone, without reading the files, and doesn't look into subfolders.
    for (const QFileInfo& file : folder.entryInfoList(QDir::Files, QDir::Name | QDir::LocaleAware))
        if (types.mimeTypeForFile(file, QMimeDatabase::MatchExtension).name().startsWith("audio/"_L1))
            files << file.filePath();
    return files;
}

} // namespace

void InterimLocalMusic::importAndPlay(const QStringList& paths) {
    // Only a lone path can be a folder; several paths go to the player unfiltered.
    const bool folder = paths.size() == 1 && QFileInfo(paths[0]).isDir();
    const QStringList files = folder ? audioFilesIn(paths[0]) : paths;
    if (files.isEmpty())
        LQToast::show(u"这个文件夹里没有歌曲"_s);
    else
        player_->playFiles(files);
}
