#pragma once

#include "AudioOutput.h"
#include "EffectChain.h"
#include "EffectStage.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

namespace tonvale {

// What happens at the output. Called with the sink's lock held: implementations
// only post.
class AudioSinkEvents {
public:
    virtual ~AudioSinkEvents() = default;
    virtual void onPlaying() = 0;               // sound begins after play() or a flush
    virtual void onStarved() = 0;               // the sound stops because no more arrived in time
    virtual void onPlayedOut(int32_t code) = 0; // the end is about to be heard; `code` as given to finish()
    virtual void onDeviceLost() = 0;            // goes on by itself when the output has been reopened
};

// Takes sound from the processing thread, puts it through the effects and keeps
// the output's ring full on the render thread, and starts and stops the output.
// Its state says how far the sound is:
//
//     paused      play()                      starting
//     starting    enough sound is there       playing, and onPlaying()
//     playing     no more came in time        refilling, and onStarved()
//                 the device is lost          refilling
//                 the end is about to sound   ended, and onPlayedOut()
//     refilling   enough sound is there       playing
//
// From everywhere pause() leads to paused, and close() to closed. flush() stays in paused and
// starting, and leads from all others to starting, or to refilling when nobody is to be told.
class AudioSink {
public:
    AudioSink(AudioOutput& output, OutputRing& ring, uint32_t sampleRate, AudioSinkEvents& events);
    ~AudioSink();

    // Interleaved stereo. Waits while enough is queued; false: the sound belongs
    // to a time before the last flush, or the sink closes.
    bool push(uint32_t epoch, std::vector<int16_t>& samples);
    void finish(uint32_t epoch, int32_t code); // the stream ends here

    struct Start {
        int64_t timeMs = 0;
        double tempo = 1;     // seconds of the song in a second of its sound
        bool announce = true; // onPlaying() when its sound begins
    };
    // Drops everything not heard yet; what follows starts here and is pushed
    // under the epoch returned.
    uint32_t flush(const Start& start);
    void play();
    void pause();
    void followVolume(); // it has changed
    void close();        // the last call: push() returns, nothing is heard any more

    int64_t positionMs() const;
    bool isPlayedOut() const;

private:
    enum State { paused, starting, playing, refilling, ended, closed };

    void render(std::stop_token stop);
    void fillRing(std::unique_lock<std::mutex>& lock);
    void followOutput();
    void startWhenReady();
    void noticeSilence();
    void followEffects(std::unique_lock<std::mutex>& lock);
    template <class Work>
    bool doUnlocked(std::unique_lock<std::mutex>& lock, Work work);

    AudioOutput& output_;
    OutputRing& ring_;
    const uint32_t sampleRate_;
    AudioSinkEvents& events_;
    EffectStage effects_;
    std::atomic<bool> effectsChanged_ = false;
    const EffectChain::Watch effectsWatch_;

    mutable std::mutex mutex_;
    std::condition_variable room_;
    std::deque<std::vector<int16_t>> queue_;
    size_t written_ = 0; // frames of queue_.front() that are in the ring
    std::optional<int32_t> end_;
    uint32_t epoch_ = 0;
    State state_ = paused;
    int64_t startMs_ = 0;
    double tempo_ = 1;
    std::chrono::steady_clock::time_point lookAgain_ = std::chrono::steady_clock::time_point::max();
    std::jthread thread_;
};

} // namespace tonvale
