#include "Limiter.h"

#include <algorithm>
#include <cmath>

namespace tonvale {
namespace {

constexpr float ceiling = 32767;
// Down before a peak in 1.5 ms and up after it in 100 ms: faster distorts bass,
// slower leaves holes behind single beats.
constexpr float attackSeconds = 0.0015F;
constexpr float releaseSeconds = 0.1F;
// Between the peaks of a 20 Hz tone the gain stands still: moving, it would buzz.
constexpr float holdSeconds = 0.025F;

} // namespace

void Limiter::process(float* samples, size_t frames, float sampleRate) {
    float peak = 0;
    for (size_t i = 0; i < frames * 2; ++i)
        peak = std::max(peak, std::abs(samples[i]));
    if (peak <= ceiling && gain_ == 1)
        return;

    gains_.resize(frames);
    const float release = 1 - std::exp(-1 / (releaseSeconds * sampleRate));
    const auto hold = int(holdSeconds * sampleRate);
    for (size_t i = 0; i < frames; ++i) {
        const float level = std::max(std::abs(samples[2 * i]), std::abs(samples[2 * i + 1]));
        constexpr float sameHeight = 0.99F; // the peaks of one tone, as the samples meet them
        if (level > ceiling && level * gain_ >= ceiling * sameHeight) {
            gain_ = std::min(gain_, ceiling / level);
            held_ = hold;
        } else if (held_ > 0) {
            --held_;
        } else {
            gain_ += (1 - gain_) * release;
        }
        gains_[i] = gain_;
    }
    if (gain_ > 0.9999F)
        gain_ = 1;
    // Looking back from each peak needs no delay: the whole block is at hand.
    const float attack = 1 / (attackSeconds * sampleRate);
    for (size_t i = frames; i-- > 1;)
        gains_[i - 1] = std::min(gains_[i - 1], gains_[i] + attack);
    for (size_t i = 0; i < frames; ++i) {
        samples[2 * i] = std::clamp(samples[2 * i] * gains_[i], -ceiling, ceiling);
        samples[2 * i + 1] = std::clamp(samples[2 * i + 1] * gains_[i], -ceiling, ceiling);
    }
}

} // namespace tonvale
