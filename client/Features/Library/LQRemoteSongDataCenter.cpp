#include "LQRemoteSongDataCenter.h"

LQRemoteSongDataCenter& LQRemoteSongDataCenter::sharedInstance() {
    static LQRemoteSongDataCenter center;
    return center;
}

void LQRemoteSongDataCenter::songById(qint64, bool, SongCallback callback) {
    if (callback)
        callback(nullptr);
}

void LQRemoteSongDataCenter::songByIdArray(const QList<qint64>& songIds, bool, SongsCallback callback) {
    if (callback && !songIds.isEmpty())
        callback({});
}

void LQRemoteSongDataCenter::storeSongs(const QList<Song>&) {}
void LQRemoteSongDataCenter::clearCacheById(qint64) {}
void LQRemoteSongDataCenter::clearCache() {}
