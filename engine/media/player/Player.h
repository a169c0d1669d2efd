#pragma once

#include "EventDelivery.h"
#include "PlaySession.h"

#include <chrono>

namespace tonvale {

// What a player stands on; tests put their own here before they make one.
struct PlayerSetup {
    std::function<std::unique_ptr<AudioOutput>()> makeOutput = makePulseOutput;
    // Pictures of songs with video; nobody needs them yet.
    PictureReceiver showPicture;
    // A server may forget an idle connection: after a pause of this length the
    // stream is sought anew.
    std::chrono::milliseconds longPause = std::chrono::seconds(100);
    // How long music waits for a sound device after it has lost its own: a sound
    // server takes a second or two to start again.
    std::chrono::milliseconds devicePatience = std::chrono::seconds(5);
};
PlayerSetup& playerSetup();

// The player behind the facade: the states, and what may follow on what. Calls
// come from the main thread and return at once; opening and closing happen on
// the command thread, events come back through the message thread.
class Player {
public:
    enum State : int32_t { opening = 1, playing, paused, stopped, prepared };

    Player();
    ~Player();

    EventDelivery& events() { return events_; }
    void setSpeedInterval(std::chrono::seconds interval);
    void setVolume(float volume);
    void setCachePath(std::string path) { cachePath_ = std::move(path); }

    void open(const std::string& address, bool useCacheFile);
    [[nodiscard]] int32_t start();
    [[nodiscard]] int32_t pause();
    [[nodiscard]] int32_t resume();
    void stop();
    [[nodiscard]] int32_t seek(int64_t timeMs);
    void setTempo(double tempo);

    State state() const;
    int64_t positionMs() const;
    int64_t durationMs() const;
    bool isDurationGuessed() const;
    int64_t fileSize() const; // -18 without a source

private:
    class SessionEvents;

    // On the command thread.
    void openSession(const MediaRequest& request, uint32_t opening, const std::stop_token& stop);
    void closeSession();
    void reopenOutput(uint32_t opening, std::chrono::steady_clock::time_point deadline);
    void sessionFailed(uint32_t opening, int32_t code, int32_t httpStatus);

    void reportSpeed(uint32_t opening, std::chrono::seconds interval); // on the message thread

    std::atomic<float> volume_ = 1;
    const PlayerSetup setup_ = playerSetup();
    std::string cachePath_;
    std::atomic<std::chrono::seconds> speedInterval_ = std::chrono::seconds(0);
    std::atomic<int64_t> received_ = 0; // bytes since the last speed event
    EventDelivery events_;

    mutable std::mutex mutex_; // guards the next five
    State state_ = stopped;
    PlaySession* session_ = nullptr; // while prepared, playing or paused
    double tempo_ = 1;
    std::stop_source stopSource_;
    std::chrono::steady_clock::time_point pausedAt_;

    // The command thread's own.
    std::unique_ptr<OutputRing> ring_;
    std::unique_ptr<AudioOutput> output_;
    std::shared_ptr<SessionEvents> sessionEvents_;
    std::unique_ptr<PlaySession> openSession_;

    TimedQueue commands_{"tv-command"};
};

} // namespace tonvale
