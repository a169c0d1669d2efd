#include "LQSongCollectService.h"

#include "Widgets/HUD/LQToast.h"

using namespace Qt::StringLiterals;

// Nobody can be signed in yet: there are no lists and no favourites.

LQSongCollectService& LQSongCollectService::globalService() {
    static LQSongCollectService service;
    return service;
}

void LQSongCollectService::setFavorite(bool, const QList<qint64>&, bool, Completion completion) {
    LQToast::show(u"收藏暂不可用"_s);
    if (completion)
        QMetaObject::invokeMethod(
            this, [completion] { completion(false); }, Qt::QueuedConnection);
}

bool LQSongCollectService::isFavorite(qint64) const {
    return false;
}

void LQSongCollectService::getFavoriteForSong(qint64, std::function<void(bool)> completion) {
    QMetaObject::invokeMethod(
        this, [completion] { completion(false); }, Qt::QueuedConnection);
}

void LQSongCollectService::fetchFavoriteSongIds(const std::optional<QList<qint64>>&, SongIds completion) {
    QMetaObject::invokeMethod(
        this, [completion] { completion({}); }, Qt::QueuedConnection);
}

void LQSongCollectService::queryMySongCollect(Records) {}
void LQSongCollectService::queryMyFavSongCollect(Records) {}
void LQSongCollectService::querySongList(const QString&, Records) {}
void LQSongCollectService::createCollect(const QString&, Completion) {}
void LQSongCollectService::deleteCollect(const QString&, Completion) {}
void LQSongCollectService::unFavoriteCollect(const QString&, Completion) {}
void LQSongCollectService::addSongs(const QStringList&, const QString&, Completion) {}
