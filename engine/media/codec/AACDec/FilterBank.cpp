/*
 * Turns one channel's spectrum into samples by an inverse transform whose first half is overlapped
 * with the tail of the frame before. The tail and the last window shape are kept between calls, so
 * frames have to come in order. `analyse` goes the opposite way and leaves that state alone.
 */
#include "FilterBank.h"

#include "Mdct.h"
#include "Windows.h"

#include <algorithm>

namespace tonvale::aac {

void FilterBank::synthesise(const IcsInfo& ics, Frame& spectrum, Frame& samples) {
    if (ics.isShort())
        addShortWindows(ics, spectrum, samples);
    else
        mdct().ofLong(spectrum.data(), risingSlope(ics.sequence, shape_), fallingSlope(ics), tail_.data(),
                      samples.data());
    // Set last, because the rising slope has to match the shape with which the previous frame
    // fell.
    shape_ = ics.windowShape;
}

void FilterBank::addShortWindows(const IcsInfo& ics, Frame& spectrum, Frame& samples) {
    constexpr int length = 128, flat = 448;                    // before the first window starts
    alignas(32) std::array<float, frameLength + length> sum{}; // and behind it the tail
    const float* rise = shortSlope(shape_);
    const float* fall = shortSlope(ics.windowShape);
    for (int start = 0; start < frameLength; start += length) {
        mdct().ofShort(&spectrum[start], rise, fall, &sum[frameLength], &sum[start]);
        // Only the first short window rises with the previous frame's shape.
        rise = fall;
    }
    std::copy_n(tail_.begin(), flat, samples.begin());
    for (int n = flat; n < frameLength; ++n)
        samples[n] = tail_[n] + sum[n - flat];
    // The 576 values from sum[576] on become the new tail and 448 zeros fill it up to 1,024. This
    // must follow the loop above, which still reads the old tail.
    std::fill(std::copy(sum.begin() + frameLength - flat, sum.end(), tail_.begin()), tail_.end(), 0.f);
}

void analyse(std::span<const float, 2 * frameLength> windowed, FilterBank::Frame& spectrum) {
    constexpr int half = frameLength / 2;
    // Folded as the synthesis unfolds.
    for (int n = 0; n < half; ++n) {
        spectrum[half + n] = windowed[n] - windowed[frameLength - 1 - n];
        spectrum[n] = -windowed[frameLength + half - 1 - n] - windowed[frameLength + half + n];
    }
    mdct().transform(spectrum.data());
    constexpr float unscale = 2.f * frameLength * spectrumUnit * spectrumUnit;
    for (float& value : spectrum)
        value *= unscale;
}

} // namespace tonvale::aac
