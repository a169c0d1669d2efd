#include "Account/LQUser.h"
#include "Downloads/LQSongDownloadManager.h"
#include "Gateway/Configuration/VNSDKConfiguration.h"
#include "Library/LocalMusic/LQLocalMusic.h"

#include <QApplication>

#include <cstdio>

using namespace Qt::StringLiterals;

// download_client GATEWAY [COUNT]: downloads the songs from 1 to COUNT, or what an
// earlier run has left, and starts failed ones again. Says "<in the list> <in local
// music>" all the time, and ends when the list is empty.
int main(int argc, char** argv) {
    QApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    VNSDKConfiguration::shareInstance().setGateway(QUrl(arguments.value(1)));
    LQUser::currentUser().updateWithDictionary({{u"userId"_s, u"1"_s}});
    LQLocalMusic::setupLocalMusic();
    LQSongDownloadManager& manager = LQSongDownloadManager::instance();
    QList<LQSongDownloadManager::SongIdAndQuality> songs;
    for (int song = 1; song <= arguments.value(2).toInt(); ++song)
        songs << std::pair(song, 3);
    if (!songs.isEmpty())
        manager.addTasks(songs);

    bool hadTasks = false;
    QTimer watch;
    QObject::connect(&watch, &QTimer::timeout, [&] {
        const auto tasks = manager.allTaskNodes();
        std::printf("%d %d\n", int(tasks.size()), int(LQLocalMusic::localSongsGroupBy().size()));
        std::fflush(stdout);
        hadTasks |= !tasks.isEmpty();
        if (hadTasks && tasks.isEmpty())
            QApplication::quit();
        else if (std::ranges::all_of(
                     tasks, [](const auto& task) { return task->taskStatus == LQDownloadStatus::Failed; }))
            manager.startAllTasks();
    });
    watch.start(50);
    return QApplication::exec();
}
