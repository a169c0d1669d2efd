#pragma once

#include "LQAudioPlayItem.h"
#include "Player/SoundEffect/LQPlayerSoundEffectManager.h"
#include "PlayerEngine.h"

#include <QTimer>

#include <chrono>

// Plays one item at a time. Main thread only.
//
// Every signal is sent from within the call or the engine's message that causes
// it; who hears it may call the player again.
class LQAudioPlayer : public QObject {
    Q_OBJECT

public:
    enum State { Playing, Paused, Stopped };

    // The error of a play that hasn't begun within the player's patience. It still may.
    static constexpr qint64 notPreparedInTime = 400010000;

    using Clock = std::function<double()>; // in seconds
    static double steadySeconds();

    // `effects` has to outlive the player. `patience` is longer than an
    // address takes that leads anywhere; whoever hears of its end may still let the song come.
    explicit LQAudioPlayer(std::unique_ptr<PlayerEngine> engine = makePlayerEngine(),
                           LQPlayerSoundEffectManager& effects = LQPlayerSoundEffectManager::sharedInstance(),
                           Clock clock = steadySeconds,
                           std::chrono::milliseconds patience = std::chrono::seconds(3));
    ~LQAudioPlayer() override;

    PlayItemPtr currentPlayItem() const { return playItem_; }
    // An equal item changes nothing. Another one ends what plays, and is prepared; play() starts it.
    void setPlayItem(const PlayItemPtr& item);
    void setDetailProvider(std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider) {
        provider_ = provider;
    }
    std::shared_ptr<LQAudioPlayerPlayItemDetailProvider> detailProvider() const { return provider_.lock(); }

    // Also goes on after a pause, and waits for an item that is being prepared.
    void play();
    void pause();
    void stop(); // the next play() begins anew
    // 0 to 1 of the duration. When nothing is open, the next play() begins there.
    void seek(double ratio);
    double duration() const;    // seconds; 0: not known
    double currentTime() const; // seconds; a seek's target until the engine is there
    State state() const { return state_; }
    // It was told to play, and neither a pause, another item nor a failure came since: it
    // does, or will as soon as it can.
    bool isWanted() const { return isWanted_; }
    double volume() const { return volume_; }
    void setVolume(double volume); // 0 to 1

signals:
    void volumeChanged(double volume);
    void stateChanged(LQAudioPlayer::State state); // every report, also of the same state
    // Before the player takes `to`: its address and state may still be set.
    void itemWillChange(const PlayItemPtr& from, const PlayItemPtr& to);
    // There is another item, or this one's preparation has ended.
    void playItemChanged(const PlayItemPtr& item);
    // The last moment to set item->cachePath.
    void willBeginPlayItem(const PlayItemPtr& item);
    void enginePrepared(const PlayItemPtr& item, double seconds); // that it took to open
    void playCompleteWithPlayItem(const PlayItemPtr& item);
    // The state is Stopped, and item->metric.playedDuration tells how far it came. The next
    // play() goes on there.
    void playException(const PlayItemPtr& item, const LQError& error);
    void cacheComplete(const PlayItemPtr& item); // the whole stream is at item->cachePath

protected:
    // After everybody has heard of it.
    virtual void itemEnded(bool /*isMoreWanted*/) {}

private:
    struct Events;

    bool isOpen() const; // the engine has the item, or is about to
    void itemPrepared(LQAudioPlayItem::PrepareState state);
    void open();
    void start();
    void close();
    void applySeek();
    void notePosition();
    void handle(const tonvale::KWMsgObject& event);
    void handlePrepared();
    void setState(State state);
    void report(const LQError& error);

    const std::unique_ptr<PlayerEngine> engine_;
    LQPlayerSoundEffectManager& effects_;
    const Clock clock_;
    const std::shared_ptr<Events> events_;
    std::weak_ptr<LQAudioPlayerPlayItemDetailProvider> provider_;
    PlayItemPtr playItem_;
    State state_ = Stopped;
    double volume_ = 1;
    std::optional<double> seekTarget_; // a ratio, until the engine is there
    bool isWanted_ = false;
    QTimer prepareTimeout_;
};
