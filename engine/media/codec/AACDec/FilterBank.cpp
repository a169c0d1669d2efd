#include "FilterBank.h"

#include "CosineTransform.h"
#include "Simd.h"
#include "Windows.h"

namespace tonvale::aac {
namespace {

constexpr int half = frameLength / 2;

const CosineTransform& longTransform() {
    static const CosineTransform transform(frameLength, 1.0 / frameLength / spectrumUnit);
    return transform;
}

const CosineTransform& shortTransform() {
    static const CosineTransform transform(128, 1.0 / 128 / spectrumUnit);
    return transform;
}

} // namespace

// The inverse MDCT's 2N values are the N values d of the DCT-IV unfolded:
// d[N/2..], -d[..N/2] backwards, and then -d[N/2-1..0], -d[0..N/2-1].
void FilterBank::synthesise(const IcsInfo& ics, Frame& spectrum, Frame& samples) {
    if (ics.isShort()) {
        for (int window = 0; window < 8; ++window)
            shortTransform()(&spectrum[window * 128]);
        shortWindows(ics, spectrum, samples);
    } else {
        longTransform()(spectrum.data());
        longWindow(ics, spectrum, samples);
    }
    shape_ = ics.windowShape;
}

void FilterBank::longWindow(const IcsInfo& ics, const Frame& transformed, Frame& samples) {
    const float* rise = risingSlope(ics.sequence, shape_);
    const float* fall = fallingSlope(ics);
    for (int n = 0; n < half; n += 4) {
        const int mirrored = frameLength - 4 - n;
        const Float4 late = load(&transformed[half + n]);
        store(&samples[n], load(&tail_[n]) + load(rise + n) * late);
        store(&samples[mirrored], load(&tail_[mirrored]) - load(rise + mirrored) * reversed(late));
    }
    for (int n = 0; n < half; n += 4) {
        const Float4 early = load(&transformed[n]);
        store(&tail_[half + n], -early * reversed(load(fall + half - 4 - n)));
        store(&tail_[half - 4 - n], -reversed(early) * reversed(load(fall + half + n)));
    }
}

void FilterBank::shortWindows(const IcsInfo& ics, const Frame& transformed, Frame& samples) {
    constexpr int flat = 448; // before the first short window starts
    alignas(16) std::array<float, 9 * 128> sum{};
    const float* fall = shortSlope(ics.windowShape);
    for (int window = 0; window < 8; ++window) {
        const float* rise = shortSlope(window == 0 ? shape_ : ics.windowShape);
        const float* values = &transformed[window * 128];
        float* out = &sum[window * 128];
        for (int n = 0; n < 64; ++n) {
            out[n] += rise[n] * values[64 + n];
            out[127 - n] -= rise[127 - n] * values[64 + n];
            out[128 + 64 + n] -= fall[63 - n] * values[n];
            out[128 + 63 - n] -= fall[64 + n] * values[n];
        }
    }
    for (int n = 0; n < frameLength; ++n)
        samples[n] = tail_[n] + (n < flat ? 0 : sum[n - flat]);
    for (int n = 0; n < frameLength; ++n)
        tail_[n] = n < flat + 128 ? sum[frameLength - flat + n] : 0;
}

void analyse(std::span<const float, 2 * frameLength> windowed, FilterBank::Frame& spectrum) {
    // Folded as the synthesis unfolds.
    for (int n = 0; n < half; ++n) {
        spectrum[half + n] = windowed[n] - windowed[frameLength - 1 - n];
        spectrum[n] = -windowed[frameLength + half - 1 - n] - windowed[frameLength + half + n];
    }
    longTransform()(spectrum.data());
    constexpr float unscale = 2.f * frameLength * spectrumUnit * spectrumUnit;
    for (float& value : spectrum)
        value *= unscale;
}

} // namespace tonvale::aac
