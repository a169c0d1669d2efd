#include "OutputRing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace tonvale {
namespace {

// From one volume to the next over the whole buffer, so that no step is heard.
void applyGain(int16_t* samples, size_t frames, float from, float to) {
    if (from == 1.0F && to == 1.0F)
        return;
    const float step = (to - from) / float(std::max<size_t>(frames, 1));
    for (size_t i = 0; i < frames; ++i) {
        const float gain = from + step * float(i + 1);
        samples[2 * i] = int16_t(std::lrintf(float(samples[2 * i]) * gain));
        samples[2 * i + 1] = int16_t(std::lrintf(float(samples[2 * i + 1]) * gain));
    }
}

} // namespace

OutputRing::OutputRing(const std::atomic<float>& volume)
    : volume_(volume), samples_(std::make_unique<int16_t[]>(capacity * 2)) {}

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

void OutputRing::replace(uint64_t start, const int16_t* samples, size_t frames) {
    // More than any output asks for at a time: 85 ms, and nothing it reads changes under it.
    constexpr uint64_t outputReach = 4096;
    constexpr uint64_t blend = 1024;
    const uint64_t end = start + frames;
    const uint64_t first = std::max(start, taken_.load() + outputReach);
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
    written_.store(end); // unchanged: publishes the samples
}

void OutputRing::endStream() {
    ended_ = true;
}

bool OutputRing::readyToStart() const {
    return ended_ || written_.load() - taken_.load() >= slotsToStart * slotFrames;
}

void OutputRing::release() {
    held_ = false;
}

void OutputRing::read(int16_t* samples, size_t frames, int64_t pending) {
    // Outputs ask for any number of frames: from silence to full volume in less than 10 ms clicks.
    constexpr float steepest = 1 / 441.0F;
    const float volume = std::clamp(volume_.load(), 0.0F, 1.0F);
    const float reach = float(frames) * steepest;
    readAt(gain_ < 0 ? volume : std::clamp(volume, gain_ - reach, gain_ + reach), samples, frames, pending);
}

void OutputRing::readFading(int16_t* samples, size_t frames, int64_t pending) {
    readAt(0, samples, frames, pending);
}

void OutputRing::readAt(float gain, int16_t* samples, size_t frames, int64_t pending) {
    const bool ended = ended_.load(); // before written_: then the end is really the end
    const uint64_t taken = taken_.load(std::memory_order_relaxed);
    const size_t available = size_t(written_.load() - taken);
    const size_t count = held_ ? 0 : std::min(frames, available);

    const size_t start = taken % capacity;
    const size_t first = std::min(count, capacity - start);
    std::memcpy(samples, &samples_[start * 2], first * bytesPerFrame);
    std::memcpy(samples + first * 2, &samples_[0], (count - first) * bytesPerFrame);
    std::memset(samples + count * 2, 0, (frames - count) * bytesPerFrame);
    applyGain(samples, count, gain_ < 0 ? gain : gain_, gain);
    gain_ = gain;

    const auto sound = int64_t(taken); // clear() starts both counts at 0
    const int64_t heard = std::clamp(given_ - pending, heard_.load(), sound);
    heard_ = heard;
    if (count > 0 && given_ > sound)
        given_ = sound; // the silence of a stall does not count as sound
    given_ += int64_t(frames);
    taken_.store(taken + count);

    bool news = taken / slotFrames != (taken + count) / slotFrames; // a slot came free
    if (!held_ && count < frames) {
        if (!ended) {
            held_ = true;
            starved_ = true;
            news = true;
        } else if (!playedOut_) {
            playedOut_ = true;
            news = true;
        }
    }
    if (news)
        news_.release();
}

void OutputRing::clear() {
    written_ = 0;
    taken_ = 0;
    heard_ = 0;
    held_ = true;
    ended_ = false;
    starved_ = false;
    playedOut_ = false;
    given_ = 0;
    gain_ = -1;
}

void OutputRing::reportLost() {
    lossUntold_ = true;
    lost_ = true;
    news_.release();
}

void OutputRing::reportFound() {
    lossUntold_ = false;
    lost_ = false;
    news_.release();
}

} // namespace tonvale
