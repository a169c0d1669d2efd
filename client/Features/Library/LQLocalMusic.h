#pragma once
#include "LQSongCacheManager.h"
#include "Song/LQLocalSong.h"
class LQLocalMusic {
public:
    static LQLocalMusic& sharedInstance() { static LQLocalMusic m; return m; }
    std::shared_ptr<LQLocalSong> localSongByAudioId(qint64) { return nullptr; }
    std::shared_ptr<LQLocalSong> localSongBySongId(qint64) { return nullptr; }
    bool isLocalSongBySongId(qint64) { return false; }
    void deleteAudioWithSong(const LQLocalSong&) {}
};
