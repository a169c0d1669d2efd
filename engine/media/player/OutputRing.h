#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <semaphore>

namespace tonvale {

// Interleaved 16-bit stereo between the render thread, which fills it, and the
// output's callback, which drains it. Neither waits for the other: the callback
// takes no lock and only ever wakes the render thread.
class OutputRing {
public:
    static constexpr size_t bytesPerFrame = 4;
    static constexpr size_t slotFrames = 81920 / bytesPerFrame;
    static constexpr size_t slotCount = 6;
    static constexpr size_t slotsToStart = 4; // 1.86 s at 44.1 kHz
    static constexpr size_t capacity = slotCount * slotFrames;

    // The volume, 0 to 1, is read at every callback.
    explicit OutputRing(const std::atomic<float>& volume);

    // --- Render thread ---
    size_t write(const int16_t* samples, size_t frames); // the frames that found room
    size_t room() const { return capacity - size_t(written_.load() - taken_.load()); }
    // Frames written and taken since the last clear().
    uint64_t written() const { return written_.load(); }
    uint64_t taken() const { return taken_.load(); }
    // Other samples for the last `frames` written, the first of which was number
    // `start`. Those about to be taken stay; a short blend leads over.
    void replace(uint64_t start, const int16_t* samples, size_t frames);
    void endStream(); // nothing follows what was written
    bool readyToStart() const;
    void release(); // lets the callback take samples; it holds itself again when they run out
    bool isHeld() const { return held_.load(); }
    void waitForNews() { news_.acquire(); }
    bool takeStarved() { return starved_.exchange(false); } // ran out before the end of the stream
    // The output has taken the last frame: the next song may follow at once, while that is still heard.
    bool isPlayedOut() const { return playedOut_.load(); }
    bool isLost() const { return lost_.load(); }
    bool takeLoss() { return lossUntold_.exchange(false); } // once for each reportLost()
    // Any thread: makes waitForNews() return.
    void notify() { news_.release(); }

    // --- Output, never two calls at a time ---
    // Fills `samples`, with silence where there is nothing. `pending` is how many
    // frames given earlier have not been heard yet.
    void read(int16_t* samples, size_t frames, int64_t pending);
    // The same, but the sound dies away until the end of `samples` and comes back with the next read().
    void readFading(int16_t* samples, size_t frames, int64_t pending);
    void clear();                // forgets everything; held afterwards
    void fadeIn() { gain_ = 0; } // over the next read()
    void reportLost();           // the device is gone
    void reportFound();          // or another has taken its place

    // Frames heard since the last clear().
    int64_t heardFrames() const { return heard_.load(); }

private:
    const std::atomic<float>& volume_;
    std::unique_ptr<int16_t[]> samples_;
    std::atomic<uint64_t> written_ = 0;
    std::atomic<uint64_t> taken_ = 0;
    std::atomic<int64_t> heard_ = 0;
    std::atomic<bool> held_ = true;
    std::atomic<bool> ended_ = false;
    std::atomic<bool> starved_ = false;
    std::atomic<bool> playedOut_ = false;
    std::atomic<bool> lost_ = false;
    std::atomic<bool> lossUntold_ = false;
    std::counting_semaphore<> news_{0};

    void readAt(float gain, int16_t* samples, size_t frames, int64_t pending);

    // The callback's own.
    int64_t given_ = 0; // frames handed out since clear(), silence behind them included
    float gain_ = -1;   // at the end of the last callback; below 0: none yet
};

} // namespace tonvale
