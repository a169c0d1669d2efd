#include "NullOutput.h"

#include <algorithm>
#include <chrono>

namespace test {

NullOutput::NullOutput(std::shared_ptr<Device> device)
    : device_(std::move(device)), thread_([this](std::stop_token stop) { play(std::move(stop)); }) {}

NullOutput::~NullOutput() {
    thread_.request_stop();
    device_->changed.notify_all();
    thread_.join();
}

int32_t NullOutput::open(uint32_t sampleRate, tonvale::OutputRing& ring, std::stop_token) {
    std::lock_guard lock(device_->mutex);
    if (device_->absent)
        return tonvale::noSoundDevice;
    device_->ring = &ring;
    device_->sampleRate = sampleRate;
    device_->samples.clear();
    device_->running = false;
    ring.clear();
    ring.reportFound();
    return 0;
}

int32_t NullOutput::reopen(std::stop_token) {
    std::lock_guard lock(device_->mutex);
    if (device_->absent)
        return tonvale::noSoundDevice;
    device_->ring->reportFound();
    return 0;
}

void NullOutput::run(bool on) {
    std::lock_guard lock(device_->mutex);
    device_->running = on;
    device_->changed.notify_all();
}

// It holds nothing.
void NullOutput::renew(const std::function<void()>& change) {
    std::lock_guard lock(device_->mutex);
    if (change)
        change();
}

uint64_t NullOutput::heardFrames() {
    std::lock_guard lock(device_->mutex);
    return device_->ring->setUnheard(0);
}

void NullOutput::clear() {
    std::lock_guard lock(device_->mutex);
    device_->samples.clear();
    ++device_->clears;
    device_->ring->clear();
}

void NullOutput::play(std::stop_token stop) {
    using Clock = std::chrono::steady_clock;
    std::unique_lock lock(device_->mutex);
    auto due = Clock::now();
    while (!stop.stop_requested()) {
        if (!device_->running || device_->hangs || device_->ring->isHeld()) {
            device_->changed.wait(lock);
            due = Clock::now();
            continue;
        }
        const auto& ring = *device_->ring;
        if (device_->patient && !ring.readyToStart() && ring.written() - ring.taken() < device_->burst) {
            device_->changed.wait_for(lock, std::chrono::milliseconds(1));
            continue;
        }
        if (!device_->keeps)
            device_->samples.clear();
        const size_t start = device_->samples.size();
        device_->samples.resize(start + device_->burst * 2);
        device_->ring->read(&device_->samples[start], device_->burst);
        device_->ring->setUnheard(0);
        device_->soundingSamples +=
            device_->burst * 2 - size_t(std::count(&device_->samples[start],
                                                   device_->samples.data() + device_->samples.size(), 0));
        due += std::chrono::nanoseconds(
            int64_t(1e9 * double(device_->burst) / (device_->sampleRate * device_->speed)));
        device_->changed.wait_until(lock, due, [&] { return stop.stop_requested() || !device_->running; });
    }
}

} // namespace test
