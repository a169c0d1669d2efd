/*
 * A ten-band equalizer made of peak filters in series. setParameter() stores whole decibels per
 * band, prepare() turns them into coefficients and chooses the bands worth running, and apply()
 * passes the block through those one after another.
 */
#include "AudioEffect.h"
#include "Biquad.h"

#include <algorithm>
#include <cmath>

namespace tonvale {
namespace {

constexpr int32_t bandCount = 10;
constexpr int32_t bandLevel = 2; // the parameter: then the band

class Equalizer final : public AudioEffect {
    int32_t setParameter(const std::vector<int32_t>& parameter, int16_t value) override {
        if (parameter.size() != 2 || parameter[0] != bandLevel || parameter[1] < 0 ||
            parameter[1] >= bandCount)
            return badArgument;
        constexpr float largest = 20; // decibels: beyond, the limiter is all that is heard
        // Value 250 becomes 3 dB, -250 becomes -3, and 49 becomes 0. Small values thus end at
        // exactly 0, which isNeutral() and prepare() compare with.
        const float gain = std::round(float(value) / 100); // whole ones, halves away from 0
        gains_[size_t(parameter[1])] = std::clamp(gain, -largest, largest);
        return 0;
    }

    bool isNeutral() const override {
        return std::ranges::all_of(gains_, [](float gain) { return gain == 0; });
    }

    void prepare(float sampleRate) override {
        constexpr float lowest = 31.25F; // Hz; each band is an octave above the last
        constexpr float quality = 1.41F; // one octave wide
        for (size_t band = 0; band < bandCount; ++band) {
            // Band 0 is at 31.25 Hz, band 5 at 1000 and band 9 at 16000.
            const float frequency = lowest * float(1 << band);
            // The filters need frequencies below half the sample rate. At 22050 Hz the limit is
            // 9922.5, so band 9 is left out and band 8, at 8000 Hz, stays. A band left out is
            // reset, so old state isn't heard when it comes back.
            used_[band] = gains_[band] != 0 && frequency < sampleRate * 0.45F;
            if (used_[band])
                filters_[band].setPeak(sampleRate, frequency, gains_[band], quality);
            else
                filters_[band].reset();
        }
    }

    void apply(float* samples, size_t frames) override {
        for (size_t band = 0; band < bandCount; ++band) {
            if (used_[band])
                filters_[band].process(samples, frames);
        }
    }

    void clear() override {
        for (Biquad& filter : filters_)
            filter.reset();
    }

    std::array<float, bandCount> gains_ = {}; // decibels
    std::array<bool, bandCount> used_ = {};
    std::array<Biquad, bandCount> filters_;
};

} // namespace

std::unique_ptr<AudioEffect> makeEqualizer() {
    return std::make_unique<Equalizer>();
}

} // namespace tonvale
