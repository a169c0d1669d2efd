/*
 * Rebuilds left and right from the two stereo codings that a pair may choose band by band. Both
 * functions work in place and go by the right channel's codebooks, which keep mid/side off the
 * intensity bands. decodeMidSide has to run first, because intensity copies the finished left
 * channel.
 */
#include "StereoTools.h"

#include "Simd.h"

#include <algorithm>
#include <cmath>

namespace tonvale::aac {

void decodeMidSide(const BandTable& table, ChannelElement& element) {
    if (!element.commonWindow || element.msMode == 0)
        return;
    auto& left = element.channel[0].spectrum;
    auto& right = element.channel[1].spectrum;
    const ChannelStream& second = element.channel[1];
    forEachBand(second.ics, table, [&](int index, int, size_t start, size_t end) {
        if (second.codebooks[index] >= codebook::noise || !element.midSide(index))
            return;
        for (size_t i = start; i < end; i += 4) {
            // Both are loaded before either is stored, since each result needs both: 5 and 2
            // become 7 and 3.
            const Float4 middle = load(&left[i]);
            const Float4 side = load(&right[i]);
            store(&left[i], middle + side);
            store(&right[i], middle - side);
        }
    });
}

void decodeIntensity(const BandTable& table, ChannelElement& element) {
    if (!element.commonWindow)
        return;
    const auto& left = element.channel[0].spectrum;
    auto& right = element.channel[1].spectrum;
    const ChannelStream& second = element.channel[1];
    forEachBand(second.ics, table, [&](int index, int, size_t start, size_t end) {
        const int book = second.codebooks[index];
        if (!isIntensity(book))
            return;
        constexpr float largest = 2147483647.f;
        // In a band marked for mid/side, msMode 1 turns the sign round, so an out-of-phase band
        // then comes out positive.
        const bool negative =
            (book == codebook::intensityOutOfPhase) != (element.msMode == 1 && element.msUsed[index]);
        // Positions beyond ±124 only come from damaged streams; they saturate.
        const int position = std::clamp<int>(second.scales[index], -124, 124);
        // Four steps halve the copy: position 8 gives 1/4, -4 gives 2.
        const float gain = (negative ? -1.f : 1.f) * std::exp2(static_cast<float>(-position) / 4);
        for (size_t i = start; i < end; ++i)
            right[i] = std::clamp(left[i] * gain, -largest, largest);
    });
}

} // namespace tonvale::aac
