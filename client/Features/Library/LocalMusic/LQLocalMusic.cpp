#include "LQLocalMusic.h"

#include "Base/Environment/LQServiceSettings.h"
#include "LQITunesMusicManager.h"
#include "Library/Files/LQLocalSongFileManager.h"

#include <QFile>

using namespace Qt::StringLiterals;

namespace {

LQLocalSongManager& manager() {
    return LQLocalSongManager::sharedInstance();
}

// The last song of a group gives it its identifier and picture.
QVariantList grouped(const QString& kind, const QString& unknown) {
    const QString name = kind + u"Name"_s, id = kind + u"Id"_s, logo = kind + u"Logo"_s;
    std::map<QString, QVariantMap> groups;
    std::map<QString, QVariantList> songs;
    for (const auto& song : manager().localSongs()) {
        const QVariantMap entry = song->toH5Dictionary();
        const QString key = entry.value(name, unknown).toString();
        QVariantMap& group = groups[key];
        if (group.isEmpty())
            group = {{name, key}, {logo, LQServiceSettings::defaultPicture().toString()}};
        group[id] = entry[id];
        if (entry.contains(logo))
            group[logo] = entry[logo];
        songs[key] << entry;
    }
    QVariantList result;
    for (auto& [key, group] : groups) {
        group[u"songs"_s] = songs[key];
        result << group;
    }
    return result;
}

} // namespace

void LQLocalMusic::setupLocalMusic() {
    manager().setup();
}

LQLocalMusic::Song LQLocalMusic::localSongByAudioId(qint64 audioId) {
    // Most songs of the system's library are numbered from here on, which no database reaches.
    constexpr qint64 systemLibrary = 1 << 30;
    if (audioId <= 0)
        return nullptr;
    const Song song = audioId < systemLibrary ? manager().localSongByAudioId(audioId) : nullptr;
    return song ? song : LQITunesMusicManager::sharedInstance().iTunesSongByAudioId(audioId);
}

LQLocalMusic::Song LQLocalMusic::localSongBySongId(qint64 songId) {
    return manager().localSongBySongId(songId);
}

bool LQLocalMusic::isLocalSongBySongId(qint64 songId) {
    return manager().isLocalSongBySongId(songId);
}

bool LQLocalMusic::checkLocalSongExistBySongId(qint64 songId) {
    const Song song = localSongBySongId(songId);
    if (!song || QFile::exists(song->path))
        return song != nullptr;
    if (LQLocalSongFileManager::isGone(song->path))
        deleteAudioWithSong(song);
    return false;
}

QVariantList LQLocalMusic::localSongsGroupBy(const QString& key) {
    if (key == "album"_L1)
        return grouped(key, u"未知专辑"_s);
    if (key == "artist"_L1)
        return grouped(key, u"未知艺人"_s);
    QVariantList songs;
    if (key.isEmpty())
        for (const auto& song : manager().localSongs())
            songs << song->toH5Dictionary();
    return songs;
}

bool LQLocalMusic::importDownloadSong(const std::shared_ptr<LQSong>& song, const QString& sourcePath) {
    return manager().importDownloadSong(song, sourcePath);
}

void LQLocalMusic::deleteAudioWithSong(const Song& song) {
    if (song)
        manager().deleteAudioWithSongs({song});
}
