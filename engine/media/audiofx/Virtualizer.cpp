#include "DelayLine.h"
#include "StrengthEffect.h"

namespace tonvale {
namespace {

// Widens the stereo image: more of the difference between the channels, and a
// late copy of their middle added to one and taken from the other, which gives
// width to mono sound too. Played over one loudspeaker nothing of it is left.
class Virtualizer final : public StrengthEffect {
    void prepare(float sampleRate) override {
        const auto length = size_t(0.012F * sampleRate);
        if (length != length_)
            middle_.resize(length);
        length_ = length;
        // The strength counts in steps of 1/32767.
        const float amount = float(int32_t(strength() * 32767)) / 32767;
        widening_ = 1 + 0.8F * amount;
        crossing_ = 0.35F * amount;
    }

    void apply(float* samples, size_t frames) override {
        for (size_t i = 0; i < frames; ++i) {
            const float middle = (samples[2 * i] + samples[2 * i + 1]) / 2;
            float side = (samples[2 * i] - samples[2 * i + 1]) / 2;
            side = side * widening_ + middle_.oldest() * crossing_;
            middle_.push(middle);
            samples[2 * i] = middle + side;
            samples[2 * i + 1] = middle - side;
        }
    }

    void clear() override { middle_.clear(); }

    DelayLine middle_;
    size_t length_ = 0;
    float widening_ = 1;
    float crossing_ = 0;
};

} // namespace

std::unique_ptr<AudioEffect> makeVirtualizer() {
    return std::make_unique<Virtualizer>();
}

} // namespace tonvale
