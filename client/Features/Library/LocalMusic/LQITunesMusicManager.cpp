#include "LQITunesMusicManager.h"

#include "Base/Environment/LQServiceSettings.h"
#include "platform/MainThread.h"
#include "platform/NotificationCenter.h"
#include "platform/SerialQueue.h"
#include "platform/SystemMediaLibrary.h"

#include <cstdlib>

using namespace Qt::StringLiterals;

namespace {

LQITunesMusicManager::Songs read() {
    LQITunesMusicManager::Songs songs;
    const QString logo = LQServiceSettings::defaultPicture().toString();
    for (const platform::MediaItem& item : platform::systemMediaLibrarySongs()) {
        const auto song = std::make_shared<LQLocalSong>();
        song->songName = item.title;
        song->artistName = item.artist;
        song->singers = item.artist.isNull() ? u" "_s : item.artist;
        song->albumName = item.album;
        song->length = item.seconds;
        song->audioId = LQITunesMusicManager::audioIdOf(item.persistentId);
        song->path = item.path;
        song->albumLogo = logo;
        songs << song;
    }
    return songs;
}

} // namespace

LQITunesMusicManager& LQITunesMusicManager::sharedInstance() {
    static LQITunesMusicManager manager;
    return manager;
}

LQITunesMusicManager::LQITunesMusicManager() {
    const auto promise = std::make_shared<std::promise<Songs>>();
    songs_ = promise->get_future().share();
    platform::runInBackground([promise] {
        promise->set_value(read());
        platform::runOnMainThread(
            [] { platform::NotificationCenter::defaultCenter().post(LQItunesAudioChangedNotification); });
    });
}

std::shared_ptr<LQLocalSong> LQITunesMusicManager::iTunesSongByAudioId(qint64 audioId) const {
    const Songs& songs = itunesSongs();
    const auto found = std::ranges::find(songs, audioId, [](const auto& song) { return song->audioId; });
    return found == songs.end() ? nullptr : *found;
}

qint64 LQITunesMusicManager::audioIdOf(quint64 persistentId) {
    return std::abs(qint64(qint32(quint32(persistentId)) | 0x40000000));
}
