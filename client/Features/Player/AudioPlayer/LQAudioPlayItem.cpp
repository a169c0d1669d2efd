#include "LQAudioPlayItem.h"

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
