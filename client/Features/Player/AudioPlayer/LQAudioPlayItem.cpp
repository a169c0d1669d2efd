#include "LQAudioPlayItem.h"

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
    const PrepareState before = std::exchange(prepareState_, state);
    emit prepareStateChanged(before, state);
}

void LQAudioPlayItem::updateWithRemoteSong(const std::shared_ptr<LQRemoteSong>& song) {
    prepareType = Remote;
    prepareId = song->songId;
    song_ = song;
}

void LQAudioPlayItem::updateWithLocalSong(const LQLocalSong& song) {
    prepareType = Local;
    prepareId = song.audioId;
    url = song.path;
}

std::shared_ptr<LQSong> LQAudioPlayItem::song() const {
    return song_;
}
