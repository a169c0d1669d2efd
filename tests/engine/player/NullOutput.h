#pragma once

#include "AudioOutput.h"

#include <atomic>
#include <condition_variable>
#include <thread>
#include <vector>

namespace test {

// A sound device without sound: takes samples at the pace of the clock, keeps
// them for the test, and misbehaves when asked to.
class NullOutput final : public tonvale::AudioOutput {
public:
    // Shared by the test and the outputs that a player makes.
    struct Device {
        std::mutex mutex;
        std::condition_variable changed;
        // Set by the test.
        double speed = 1;                  // times the clock
        bool absent = false;               // open() fails
        bool hangs = false;                // never asks for samples
        std::atomic<bool> patient = false; // runs dry only at the end: for songs played faster than decoded
        bool keeps = true;                 // what it got, in `samples`
        size_t burst = 441;                // frames asked for at a time
        // What the device got since it was opened or cleared, and how it ran.
        std::vector<int16_t> samples;
        uint32_t sampleRate = 0;
        bool running = false;
        int clears = 0;
        size_t soundingSamples = 0; // ever
        tonvale::OutputRing* ring = nullptr;

        std::vector<int16_t> captured() {
            std::lock_guard lock(mutex);
            return samples;
        }
        void lose() {
            std::lock_guard lock(mutex);
            running = false;
            ring->reportLost();
        }
    };

    explicit NullOutput(std::shared_ptr<Device> device);
    ~NullOutput() override;

    int32_t open(uint32_t sampleRate, tonvale::OutputRing& ring, std::stop_token stop) override;
    int32_t reopen(std::stop_token stop) override;
    void run(bool on) override;
    void renew(const std::function<void()>& change) override;
    void clear() override;
    std::chrono::microseconds reactionTime() override { return {}; }
    uint64_t heardFrames() override;

private:
    void play(std::stop_token stop);

    std::shared_ptr<Device> device_;
    std::jthread thread_;
};

} // namespace test
