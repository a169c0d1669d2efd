#include "LQAudioPlayItem.h"

#include "Library/LocalMusic/LQLocalMusic.h"
#include "Player/Service/SongAuthorization.h"
#include "Settings/LQGlobalConfiguration.h"

using namespace Qt::StringLiterals;

namespace {

QVariantMap displayFields(const LQSong& song) {
    const auto orUnknown = [](const QString& text, const QString& unknown) {
        return text.isEmpty() ? unknown : text;
    };
    return {{u"songId"_s, song.songId},
            {u"songName"_s, orUnknown(song.songName, u"未知歌曲"_s)},
            {u"artistName"_s, orUnknown(song.artistName, u"未知艺人"_s)},
            {u"albumLogo"_s, orUnknown(song.albumLogo, u""_s)},
            {u"albumName"_s, orUnknown(song.albumName, u"未知专辑"_s)},
            {u"length"_s, song.length}};
}

} // namespace

void LQAudioPlayerTransactionMetric::addSpeed(qint64 kilobytes) {
    if (kilobytes <= 0 || (downloadSpeed > 0 && cacheCompleteTime > 0))
        return;
    ++speedReadings;
    downloadSpeed = (downloadSpeed * (speedReadings - 1) + kilobytes) / speedReadings;
}

void LQAudioPlayerTransactionMetric::addBlock(double now) {
    constexpr double begin = 3; // seconds in which a stream may still gather data
    if (now - startToPlayTime > begin)
        ++blockTimes;
}

void LQAudioPlayItem::setPrepareState(PrepareState state) {
    prepareState_ = state;
    emit prepareStateChanged(state);
}

void LQAudioPlayItem::updateWithRemoteSong(const std::shared_ptr<LQRemoteSong>& song) {
    prepareType = Remote;
    prepareId = song->songId;
    url = SongAuthorization::playableListenUrl(*song, LQGlobalConfiguration::songListeningQuality());
    duration = double(song->length);
    setDetails(song);
}

void LQAudioPlayItem::setDetails(const std::shared_ptr<LQRemoteSong>& song) {
    userInfo = displayFields(*song);
    song_ = song;
}

void LQAudioPlayItem::updateWithLocalSong(const LQLocalSong& song) {
    prepareType = Local;
    prepareId = song.audioId;
    url = song.path;
    duration = double(song.length);
    userInfo = displayFields(song);
    userInfo.insert(u"audioId"_s, song.audioId);
}

std::shared_ptr<LQSong> LQAudioPlayItem::song() const {
    if (prepareType == Remote && song_)
        return song_;
    if (prepareType == Local) {
        if (const auto song = LQLocalMusic::localSongByAudioId(prepareId))
            return song;
        if (userInfo.isEmpty())
            return nullptr;
    }
    // From what was last known.
    std::shared_ptr<LQSong> song;
    if (prepareType == Remote) {
        song = std::make_shared<LQRemoteSong>(userInfo);
        song->songId = prepareId;
    } else {
        const auto removed = std::make_shared<LQLocalSong>(userInfo);
        removed->path = url;
        removed->isRemoved = true;
        song = removed;
    }
    song->length = quint64(duration > 0 ? duration : userInfo.value(u"length"_s).toDouble());
    return song;
}

qint64 LQAudioPlayItem::songId() const {
    return prepareType == Remote ? prepareId : userInfo.value(u"songId"_s).toLongLong();
}
