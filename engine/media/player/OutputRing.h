#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <semaphore.h>

namespace tonvale {

// Interleaved 16-bit stereo between the render thread, which fills it, and the
// output, which drains it. Neither waits for the other: the output's callback takes
// no lock and only ever wakes the render thread. What the output has taken stays here
// until it is heard: a large device buffer is made anew when the volume changes.
class OutputRing {
public:
    static constexpr size_t bytesPerFrame = 4;
    static constexpr size_t slotFrames = 81920 / bytesPerFrame;
    // 5.6 s at 44.1 kHz. A network speaker has 2.7 s of that under way: if hardly more fits in,
    // songs play in pieces.
    static constexpr size_t slotCount = 12;
    static constexpr size_t slotsToStart = 4; // 1.86 s at 44.1 kHz
    static constexpr size_t capacity = slotCount * slotFrames;

    // The volume, 0 to 1.
    explicit OutputRing(const std::atomic<float>& volume);
    ~OutputRing() { sem_destroy(&news_); }

    // --- Render thread ---
    size_t write(const int16_t* samples, size_t frames); // the frames that found room
    size_t room() const { return capacity - size_t(written_.load() - heard_.load()); }
    // Frames written, taken and surely heard since the last clear().
    uint64_t written() const { return written_.load(); }
    uint64_t taken() const { return taken_.load(); }
    uint64_t heard() const { return heard_.load(); }
    // What is written first will be heard right behind the last song's end.
    bool followsSound() const { return followsSound_.load(); }
    void endStream(); // nothing follows what was written
    bool readyToStart() const;
    void release(); // lets the output take samples; it holds itself again when they run out
    bool isHeld() const { return heldFrom_.load() != nowhere; }
    // For news, but no longer than until `deadline`.
    void waitForNews(std::chrono::steady_clock::time_point deadline);
    // It holds itself, and the stream has ended: nothing more comes.
    bool isPlayedOut() const { return ended_.load() && heldFrom_.load() == written_.load(); }
    bool isLost() const { return device_.load() != Device::there; }
    bool takeLoss(); // true once for each reportLost()
    // Any thread: makes waitForNews() return.
    void notify() { sem_post(&news_); }

    // --- Output, never two calls at a time ---
    // Fills `samples`, with silence behind the frames of sound that it returns.
    size_t read(int16_t* samples, size_t frames);
    // The same, but the sound dies away until the end of `samples` and comes back with the next read().
    size_t readFading(int16_t* samples, size_t frames);
    // The last frames read come again with the next read(): they are not heard yet.
    void takeBack(size_t frames);
    // Of the frames read, so many are still to be heard. Returns how many were.
    uint64_t setUnheard(size_t frames);
    // Other samples for the last `frames` written, the first of which was number
    // `start`. Those taken stay; a short blend leads over.
    void replace(uint64_t start, const int16_t* samples, size_t frames);
    void clear(bool followsSound = false); // forgets everything; held afterwards
    void fadeIn();                         // with the next read()
    void reportLost();                     // the device is gone
    void reportFound();                    // or another has taken its place

private:
    enum class Device { there, justLost, gone };
    static constexpr uint64_t nowhere = UINT64_MAX;

    // Over some frames from one gain to another, which then stays.
    struct Ramp {
        uint64_t start = 0;
        size_t frames = 0;
        float from = 1, to = 1;
        float at(uint64_t frame) const;
    };
    void turnTo(float gain, size_t frames);
    size_t take(int16_t* samples, size_t frames);

    const std::atomic<float>& volume_;
    std::unique_ptr<int16_t[]> samples_;
    std::atomic<uint64_t> written_ = 0;
    std::atomic<uint64_t> taken_ = 0;
    std::atomic<uint64_t> heard_ = 0;
    std::atomic<bool> followsSound_ = false;
    std::atomic<uint64_t> heldFrom_ = 0; // the first frame that the output may not take
    std::atomic<bool> ended_ = false;
    std::atomic<Device> device_ = Device::there;
    sem_t news_;

    std::optional<Ramp> ramp_; // the output's own
};

} // namespace tonvale
