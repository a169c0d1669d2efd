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

// An audio player with an order to follow.
class LQAudioListPlayer : public LQAudioPlayer {
    Q_OBJECT

public:
    using LQAudioPlayer::LQAudioPlayer;

    void setDataSource(std::weak_ptr<LQAudioListPlayerDataSource> source) { dataSource_ = source; }

    // Takes the data source's current item; one that is there already plays on.
    void reloadData();
    void playNext();
    void playPrevious();

private:
    void itemEnded(bool isMoreWanted) override;
    void move(void (LQAudioListPlayerDataSource::*step)());

    std::weak_ptr<LQAudioListPlayerDataSource> dataSource_;
};
