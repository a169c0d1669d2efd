#include "LQAudioPlayer.h"

void LQAudioPlayer::setPlayItem(const PlayItemPtr& item) {
    playItem_ = item;
}

void LQAudioPlayer::play() {}
void LQAudioPlayer::pause() {}
void LQAudioPlayer::stop() {}
void LQAudioPlayer::seek(double) {}

double LQAudioPlayer::duration() const {
    return playItem_ ? playItem_->duration : 0;
}

double LQAudioPlayer::currentTime() const {
    return 0;
}

void LQAudioPlayer::setVolume(double volume) {
    volume_ = volume > 0 ? std::min(volume, 1.0) : 0;
}
