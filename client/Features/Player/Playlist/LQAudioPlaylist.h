#pragma once

#include "Player/AudioPlayer/LQAudioListPlayer.h"

#include <QRandomGenerator>

#include <functional>
#include <limits>

// A list in a random order: each turn exchanges one item with a later one.
PlayItems shuffleItems(PlayItems items, const std::function<quint32()>& random);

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
    // Without a choice so far, the first to play becomes current.
    PlayItemPtr currenItem() override; // null: the list is empty
    qint64 currentPosition();
    PlayItemPtr nextItem() { return neighbour(1); }        // that moveNext() goes to; null: there is no other
    qint64 indexOfPlayItem(const PlayItemPtr& item) const; // of an equal one, or notFound

    // What the list has of these items moves to the new place.
    void appendPlayItems(const PlayItems& items) { appendPlayItems(items, playItems_.size()); }
    void appendPlayItems(const PlayItems& items, qint64 position);
    // Right after the current item, in random order too. That one stays where it is.
    void appendPlayItemsNextToPlay(const PlayItems& items);
    // If the current item goes, the next one that stays becomes current.
    void removePlayItems(const PlayItems& items);
    void removePlayItemsInRange(qint64 location, qint64 length);
    void resetPlaylist();
    // `to` counts the gaps between items before the move: 0 is before the first one.
    void movePlayItemFromPositon(qint64 from, qint64 to);

    void moveToPosition(qint64 position);
    void moveNext() override { move(1); }
    void movePrevious() override { move(-1); }
    void automaticallyMoveNext() override;

    PlayMode playMode() const { return playMode_; }
    void setPlayMode(PlayMode mode);

    // modified() is sent once for all changes within, and if there were none.
    void modifyInTransaction(const std::function<void()>& changes);

    // The moves pass over items for which `rule` answers true.
    void setShouldSkipItem(std::function<bool(const LQAudioPlayItem&)> rule) {
        shouldSkipItem_ = std::move(rule);
    }
    void setRandom(std::function<quint32()> random) { random_ = std::move(random); }

    void setDetailProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider) {
        detailProvider_ = std::move(provider);
    }
    bool canPreparePlayItem(const LQAudioPlayItem& item) const override;
    void preparePlayItemIfNeeded(const PlayItemPtr& item) override;

signals:
    void modified();
    void playModeChanged(); // on every set
    void indexChanged();    // on every set
    void hasSkipRound();    // a move found no other item to play

private:
    void setIndex(qint64 index);
    void setItems(const PlayItems& items, const PlayItemPtr& current);
    void tellModified();
    void shuffle();
    void keepOrder(const PlayItemPtr& current);
    PlayItemPtr neighbour(int direction);
    void move(int direction);
    // The items in the order in which they play.
    const PlayItems& playOrder() const { return playMode_ == Random ? shuffledItem_ : playItems_; }

    PlayItems playItems_;
    PlayItems shuffledItem_; // in random mode the same objects in another order
    qint64 index_ = notFound;
    PlayMode playMode_ = RepeatAll;
    int modifying_ = 0;
    std::function<quint32()> random_ = [] { return QRandomGenerator::global()->generate(); };
    std::function<bool(const LQAudioPlayItem&)> shouldSkipItem_;
    std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> detailProvider_;
};
