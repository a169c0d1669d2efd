#pragma once

#include "Player/AudioPlayer/LQAudioListPlayer.h"

#include <functional>
#include <limits>

// The items of a play queue, which of them is current, and the order in which
// they follow each other. Main thread only.
class LQAudioPlaylist : public QObject,
                        public LQAudioListPlayerDataSource,
                        public LQAudioPlayerPlayItemDetailProvider {
    Q_OBJECT

public:
    enum PlayMode { RepeatAll, RepeatOne, Random };
    static constexpr qint64 notFound = std::numeric_limits<qint64>::max();

    QString identifier;

    qint64 numberOfPlayItems() const { return playItems_.size(); }
    const PlayItems& items() const { return playItems_; }
    PlayItemPtr currenItem() override;
    qint64 currentPosition(); // that of the first item to play when none is current yet
    qint64 indexOfPlayItem(const LQAudioPlayItem& item) const; // or notFound

    // Items that the list has already move to the new place.
    void appendPlayItems(const PlayItems& items);
    void appendPlayItems(const PlayItems& items, qint64 position);
    void appendPlayItemsNextToPlay(const PlayItems& items);
    // Of a removed current item, the next one that stays takes the place.
    void removePlayItems(const PlayItems& items);
    void removePlayItemsInRange(qint64 location, qint64 length);
    void resetPlaylist();
    // `position` counts gaps as they are before the move: 0 is before the first item.
    void movePlayItemFromPositon(qint64 from, qint64 position);

    void moveToPosition(qint64 position);
    void moveNext() override;
    void movePrevious() override;
    void automaticallyMoveNext() override;

    PlayMode playMode() const { return playMode_; }
    void setPlayMode(PlayMode mode);

    // All changes within are told as one.
    void modifyInTransaction(const std::function<void()>& changes);

    // Items for which it answers true are passed over by the moves.
    void setShouldSkipItem(std::function<bool(const LQAudioPlayItem&)> rule) { shouldSkipItem_ = rule; }

    void setDetailProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider) {
        detailProvider_ = provider;
    }
    bool canPreparePlayItem(const LQAudioPlayItem& item) const override;
    void preparePlayItemIfNeeded(const PlayItemPtr& item) override;

signals:
    void modified();        // the items or their order
    void playModeChanged(); // on every set
    void indexChanged();    // on every set
    void hasSkipRound();    // a move found no other item to play

private:
    PlayItems playItems_;
    PlayMode playMode_ = RepeatAll;
    std::function<bool(const LQAudioPlayItem&)> shouldSkipItem_;
    std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> detailProvider_;
};
