#pragma once
#include <QString>
class LQSongCacheManager {
public:
    static LQSongCacheManager& sharedInstance() { static LQSongCacheManager m; return m; }
    QString cacheSongPathForSongId(qint64) const { return {}; }
    qint64 levelOfSongId(qint64) const { return -1; }
    void removeCacheWithId(qint64) {}
    void addCacheSongWithId(qint64, qint64, const QString&) {}
};
