#include "LQAudioListPlayer.h"

LQAudioListPlayer::LQAudioListPlayer(std::unique_ptr<LQAudioPlayer> player) : player_(std::move(player)) {
    using Player = LQAudioPlayer;
    connect(player_.get(), &Player::stateChanged, this, &LQAudioListPlayer::stateChanged);
    connect(player_.get(), &Player::itemWillChange, this, &LQAudioListPlayer::itemWillChange);
    connect(player_.get(), &Player::playItemChanged, this, &LQAudioListPlayer::playItemChanged);
    connect(player_.get(), &Player::willBeginPlayItem, this, &LQAudioListPlayer::willBeginPlayItem);
    connect(player_.get(), &Player::enginePrepared, this, &LQAudioListPlayer::enginePrepared);
    connect(player_.get(), &Player::playException, this, &LQAudioListPlayer::playException);
    connect(player_.get(), &Player::cacheComplete, this, &LQAudioListPlayer::cacheComplete);
    connect(player_.get(), &Player::playCompleteWithPlayItem, this, [this](const PlayItemPtr& item) {
        emit playCompleteWithPlayItem(item);
        moveAndPlay(&LQAudioListPlayerDataSource::automaticallyMoveNext);
    });
}

void LQAudioListPlayer::setDetailProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider) {
    provider_ = provider;
    player_->setProvider(provider);
}

void LQAudioListPlayer::reloadData() {
    const auto source = dataSource_.lock();
    player_->setPlayItem(source ? source->currenItem() : nullptr);
}

void LQAudioListPlayer::playNext() {
    moveAndPlay(&LQAudioListPlayerDataSource::moveNext);
}

void LQAudioListPlayer::playPrevious() {
    moveAndPlay(&LQAudioListPlayerDataSource::movePrevious);
}

void LQAudioListPlayer::moveAndPlay(void (LQAudioListPlayerDataSource::*move)()) {
    player_->stop();
    if (const auto source = dataSource_.lock())
        (*source.*move)();
    reloadData();
    player_->play();
}

void LQAudioListPlayer::setVolume(double volume) {
    player_->setVolume(volume);
    emit volumeChanged(player_->volume());
}
