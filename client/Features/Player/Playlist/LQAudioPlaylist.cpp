#include "LQAudioPlaylist.h"

PlayItemPtr LQAudioPlaylist::currenItem() {
    return playItems_.value(0);
}

qint64 LQAudioPlaylist::currentPosition() {
    return 0;
}

qint64 LQAudioPlaylist::indexOfPlayItem(const LQAudioPlayItem&) const {
    return notFound;
}

void LQAudioPlaylist::appendPlayItems(const PlayItems&) {}
void LQAudioPlaylist::appendPlayItems(const PlayItems&, qint64) {}
void LQAudioPlaylist::appendPlayItemsNextToPlay(const PlayItems&) {}
void LQAudioPlaylist::removePlayItems(const PlayItems&) {}
void LQAudioPlaylist::removePlayItemsInRange(qint64, qint64) {}
void LQAudioPlaylist::resetPlaylist() {}
void LQAudioPlaylist::movePlayItemFromPositon(qint64, qint64) {}
void LQAudioPlaylist::moveToPosition(qint64) {}
void LQAudioPlaylist::moveNext() {}
void LQAudioPlaylist::movePrevious() {}
void LQAudioPlaylist::automaticallyMoveNext() {}

void LQAudioPlaylist::setPlayMode(PlayMode mode) {
    playMode_ = mode;
    emit playModeChanged();
}

void LQAudioPlaylist::modifyInTransaction(const std::function<void()>& changes) {
    changes();
    emit modified();
}

bool LQAudioPlaylist::canPreparePlayItem(const LQAudioPlayItem&) const {
    return false;
}

void LQAudioPlaylist::preparePlayItemIfNeeded(const PlayItemPtr&) {}
