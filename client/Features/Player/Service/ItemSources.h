#pragma once

#include "Player/AudioPlayer/LQAudioListPlayer.h"
#include "StreamKeeper.h"

class LQSong;

// Gives each item of the player what it plays: the copy on this machine, the
// played-song cache or the service's address in the right quality; keeps what
// was streamed whole; and finds a way on when an item fails.
class ItemSources : public QObject {
    Q_OBJECT
public:
    explicit ItemSources(LQAudioListPlayer& player);

    // Of what plays now: 2 standard, 3 high, 4 lossless.
    qint64 playQuality() const { return playQuality_; }
    // Asks the service for the song again and goes on at the same place. Of a
    // song that can't change, and of none, the next ones have it.
    void changePlayQuality(qint64 quality);

    // For an item that plays from its beginning now, or next: one whose address is
    // missing or too old is prepared once more.
    void refresh(const PlayItemPtr& item);

signals:
    void playQualityChanged(qint64 quality);
    // It won't play, and nothing took its place.
    void itemSkipped(const PlayItemPtr& item, const LQError& error);
    // It is to leave its list.
    void itemVanished(const PlayItemPtr& item);

private:
    std::optional<qint64> choose(const PlayItemPtr& item); // the quality of a song of the service
    void prepare(const PlayItemPtr& item);
    void itemChanged(const PlayItemPtr& item);
    void recover(const PlayItemPtr& item, const LQError& error);
    void setPlayQuality(qint64 quality);

    LQAudioListPlayer& player_;
    StreamKeeper streams_;
    qint64 playQuality_ = LQQualityHigh;
    int qualityWish_ = 0;                          // the latest choice's number
    std::weak_ptr<LQAudioPlayItem> preparedAgain_; // after an error, and hasn't played since
};
