#pragma once

#include "LQAudioPlayItem.h"

// Plays one item at a time. Main thread only.
//
// Every signal is sent from within the call or the engine's message that causes
// it; who hears it may call the player again.
class LQAudioPlayer : public QObject {
    Q_OBJECT

public:
    enum State { Playing, Paused, Stopped };

    PlayItemPtr currentPlayItem() const { return playItem_; }
    // An equal item changes nothing. Another one ends what plays, and is prepared; play() starts it.
    void setPlayItem(const PlayItemPtr& item);
    void setProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider) { provider_ = provider; }

    void play(); // also: goes on after a pause, and waits for an item that is being prepared
    void pause();
    void stop();                // the next play() begins anew
    void seek(double ratio);    // 0 to 1 of the duration; kept for the next play when nothing is open
    double duration() const;    // seconds; 0: not known
    double currentTime() const; // seconds; a seek's target until the engine is there
    State state() const { return state_; }
    double volume() const { return volume_; }
    void setVolume(double volume); // 0 to 1

signals:
    void stateChanged(LQAudioPlayer::State state); // every report, also of the same state
    // Before the player takes `to`: its address may still be chosen.
    void itemWillChange(const PlayItemPtr& from, const PlayItemPtr& to);
    // There is another item, or this one's preparation has ended.
    void playItemChanged(const PlayItemPtr& item);
    // The last moment to set item->cachePath.
    void willBeginPlayItem(const PlayItemPtr& item);
    void enginePrepared(const PlayItemPtr& item, double seconds); // that it took to open
    void playCompleteWithPlayItem(const PlayItemPtr& item);
    void playException(const PlayItemPtr& item, const LQError& error); // the state is Stopped by then
    void cacheComplete(const PlayItemPtr& item); // the whole stream is at item->cachePath

private:
    PlayItemPtr playItem_;
    std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider_;
    State state_ = Stopped;
    double volume_ = 1;
};
