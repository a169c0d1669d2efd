/*
 * Two tone effects, each a single shelf filter whose gain grows with the strength. Parameter
 * checks, locking and limiting come from the base classes; prepare() turns the strength into
 * coefficients and apply() runs the filter in place.
 */
#include "Biquad.h"
#include "StrengthEffect.h"

namespace tonvale {
namespace {

class BassBoost final : public StrengthEffect {
    // Strength 500 of 1000 lifts the bass by 7.5 dB, full strength by 15.
    void prepare(float sampleRate) override { filter_.setLowShelf(sampleRate, 100, strength() * 15); }
    void apply(float* samples, size_t frames) override { filter_.process(samples, frames); }
    void clear() override { filter_.reset(); }

    Biquad filter_;
};

class TrebleBoost final : public StrengthEffect {
    // At 16000 Hz the corner lies at 4000 Hz; from 24000 Hz upwards it stays at 6000.
    void prepare(float sampleRate) override {
        // Narrow-band sound has its treble lower.
        filter_.setHighShelf(sampleRate, std::min(6000.0F, sampleRate / 4), strength() * 20);
    }
    void apply(float* samples, size_t frames) override { filter_.process(samples, frames); }
    void clear() override { filter_.reset(); }

    Biquad filter_;
};

} // namespace

std::unique_ptr<AudioEffect> makeBassBoost() {
    return std::make_unique<BassBoost>();
}
std::unique_ptr<AudioEffect> makeTrebleBoost() {
    return std::make_unique<TrebleBoost>();
}

} // namespace tonvale
