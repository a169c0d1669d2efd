#include "LQAudioListPlayer.h"

void LQAudioListPlayer::reloadData() {
    const auto source = dataSource_.lock();
    setPlayItem(source ? source->currenItem() : nullptr);
}

void LQAudioListPlayer::playNext() {
    move(&LQAudioListPlayerDataSource::moveNext);
    play();
}

void LQAudioListPlayer::playPrevious() {
    move(&LQAudioListPlayerDataSource::movePrevious);
    play();
}

void LQAudioListPlayer::itemEnded(bool isMoreWanted) {
    move(&LQAudioListPlayerDataSource::automaticallyMoveNext);
    if (isMoreWanted)
        play();
}

void LQAudioListPlayer::move(void (LQAudioListPlayerDataSource::*step)()) {
    stop(); // also to hear the same item anew
    if (const auto source = dataSource_.lock())
        (*source.*step)();
    reloadData();
}
