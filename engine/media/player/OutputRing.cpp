#include "OutputRing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tonvale {

// Faster from silence to full volume would click.
static constexpr size_t volumeTurn = 882;

float OutputRing::Ramp::at(uint64_t frame) const {
    if (frame >= start + frames)
        return to;
    return frame <= start ? from : from + (to - from) * float(frame - start) / float(frames);
}

OutputRing::OutputRing(const std::atomic<float>& volume)
    : volume_(volume), samples_(std::make_unique<int16_t[]>(capacity * 2)) {
    sem_init(&news_, 0, 0);
}

size_t OutputRing::write(const int16_t* samples, size_t frames) {
    const uint64_t written = written_.load(std::memory_order_relaxed);
    frames = std::min(frames, room());
    const size_t start = written % capacity;
    const size_t first = std::min(frames, capacity - start);
    std::memcpy(&samples_[start * 2], samples, first * bytesPerFrame);
    std::memcpy(&samples_[0], samples + first * 2, (frames - first) * bytesPerFrame);
    written_.store(written + frames);
    return frames;
}

void OutputRing::endStream() {
    ended_ = true;
}

bool OutputRing::readyToStart() const {
    return ended_ || written_.load() - taken_.load() >= slotsToStart * slotFrames;
}

void OutputRing::release() {
    heldFrom_ = nowhere;
}

void OutputRing::waitForNews(std::chrono::steady_clock::time_point deadline) {
    // The standard library's semaphore naps until a deadline, and hears of news up to 64 ms late.
    const auto seconds = std::chrono::floor<std::chrono::seconds>(deadline.time_since_epoch());
    const timespec time{seconds.count(), (deadline.time_since_epoch() - seconds).count()};
    sem_clockwait(&news_, CLOCK_MONOTONIC, &time);
}

bool OutputRing::takeLoss() {
    Device lost = Device::justLost;
    return device_.compare_exchange_strong(lost, Device::gone);
}

void OutputRing::turnTo(float gain, size_t frames) {
    const uint64_t start = taken_.load(std::memory_order_relaxed);
    ramp_ = ramp_ ? Ramp{start, frames, ramp_->at(start), gain} : Ramp{start, 0, gain, gain};
}

size_t OutputRing::read(int16_t* samples, size_t frames) {
    const float volume = std::clamp(volume_.load(), 0.0F, 1.0F);
    if (!ramp_ || ramp_->to != volume)
        turnTo(volume, volumeTurn);
    return take(samples, frames);
}

size_t OutputRing::readFading(int16_t* samples, size_t frames) {
    turnTo(0, frames);
    return take(samples, frames);
}

size_t OutputRing::take(int16_t* samples, size_t frames) {
    const uint64_t taken = taken_.load(std::memory_order_relaxed);
    const uint64_t heldFrom = heldFrom_.load();
    const uint64_t end = std::min(heldFrom, written_.load());
    const size_t count = std::min(frames, size_t(end - taken));

    const size_t start = taken % capacity;
    const size_t first = std::min(count, capacity - start);
    std::memcpy(samples, &samples_[start * 2], first * bytesPerFrame);
    std::memcpy(samples + first * 2, &samples_[0], (count - first) * bytesPerFrame);
    std::memset(samples + count * 2, 0, (frames - count) * bytesPerFrame);
    if (ramp_->at(taken) != 1 || ramp_->to != 1)
        for (size_t i = 0; i < count; ++i) {
            const float gain = ramp_->at(taken + i + 1);
            samples[2 * i] = int16_t(std::lrintf(float(samples[2 * i]) * gain));
            samples[2 * i + 1] = int16_t(std::lrintf(float(samples[2 * i + 1]) * gain));
        }
    taken_.store(taken + count);

    // Whether the stream has ended is not asked here: the answer may change before the news is told.
    if (count < frames && heldFrom == nowhere) {
        heldFrom_ = end;
        notify();
    }
    return count;
}

void OutputRing::takeBack(size_t frames) {
    taken_ -= frames;
}

uint64_t OutputRing::setUnheard(size_t frames) {
    const uint64_t taken = taken_.load(std::memory_order_relaxed);
    const uint64_t before = heard_.load(std::memory_order_relaxed);
    const uint64_t heard = std::max(before, taken - std::min<uint64_t>(frames, taken));
    heard_ = heard;
    if (before / slotFrames != heard / slotFrames) // a slot came free
        notify();
    return heard;
}

void OutputRing::replace(uint64_t start, const int16_t* samples, size_t frames) {
    constexpr uint64_t blend = 1024;
    const uint64_t end = start + frames;
    const uint64_t first = std::max(start, taken_.load());
    for (uint64_t at = first; at < end; ++at) {
        const int16_t* from = samples + (at - start) * 2;
        int16_t* to = &samples_[at % capacity * 2];
        const float part = std::min(1.0F, float(at - first + 1) / blend);
        for (int channel = 0; channel < 2; ++channel)
            to[channel] =
                part == 1
                    ? from[channel]
                    : int16_t(std::lrintf(float(to[channel]) * (1 - part) + float(from[channel]) * part));
    }
}

void OutputRing::clear(bool followsSound) {
    followsSound_ = followsSound;
    written_ = 0;
    taken_ = 0;
    heard_ = 0;
    heldFrom_ = 0;
    ended_ = false;
    ramp_.reset();
}

void OutputRing::fadeIn() {
    ramp_ = Ramp{0, 0, 0, 0};
}

void OutputRing::reportLost() {
    device_ = Device::justLost;
    notify();
}

void OutputRing::reportFound() {
    device_ = Device::there;
    notify();
}

} // namespace tonvale
