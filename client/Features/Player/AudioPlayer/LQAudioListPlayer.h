#pragma once

#include "LQAudioPlayer.h"

// Where the list player gets its items from.
class LQAudioListPlayerDataSource {
public:
    virtual ~LQAudioListPlayerDataSource() = default;
    virtual PlayItemPtr currenItem() = 0; // null: none
    virtual void moveNext() = 0;
    virtual void movePrevious() = 0;
    virtual void automaticallyMoveNext() = 0; // an item has ended
};

// Plays a list: the audio player with an order to follow. Sends the audio
// player's signals on, and acts on the end of an item only after that.
class LQAudioListPlayer : public QObject {
    Q_OBJECT

public:
    explicit LQAudioListPlayer(std::unique_ptr<LQAudioPlayer> player = std::make_unique<LQAudioPlayer>());

    void setDataSource(std::weak_ptr<LQAudioListPlayerDataSource> source) { dataSource_ = source; }
    void setDetailProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider);
    std::shared_ptr<LQAudioPlayerPlayItemDetailProvider> detailProvider() const { return provider_.lock(); }

    // Takes the data source's current item; one that is there already plays on.
    void reloadData();
    void playNext();
    void playPrevious();

    PlayItemPtr currentPlayItem() const { return player_->currentPlayItem(); }
    void play() { player_->play(); }
    void pause() { player_->pause(); }
    void stop() { player_->stop(); }
    void seek(double ratio) { player_->seek(ratio); }
    double duration() const { return player_->duration(); }
    double currentTime() const { return player_->currentTime(); }
    LQAudioPlayer::State state() const { return player_->state(); }
    bool isStarting() const { return player_->isStarting(); }
    double volume() const { return player_->volume(); }
    void setVolume(double volume);

signals:
    void volumeChanged(double volume);
    // As the audio player sends them:
    void stateChanged(LQAudioPlayer::State state);
    void itemWillChange(const PlayItemPtr& from, const PlayItemPtr& to);
    void playItemChanged(const PlayItemPtr& item);
    void willBeginPlayItem(const PlayItemPtr& item);
    void enginePrepared(const PlayItemPtr& item, double seconds);
    void playCompleteWithPlayItem(const PlayItemPtr& item);
    void playException(const PlayItemPtr& item, const LQError& error);
    void cacheComplete(const PlayItemPtr& item);

private:
    void moveAndPlay(void (LQAudioListPlayerDataSource::*move)());

    const std::unique_ptr<LQAudioPlayer> player_;
    std::weak_ptr<LQAudioListPlayerDataSource> dataSource_;
    std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider_;
};
