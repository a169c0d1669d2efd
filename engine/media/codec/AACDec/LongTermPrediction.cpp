/*
 * Adds a scaled copy of earlier sound, from `lag` samples back, to a long frame's spectrum.
 * apply() windows and transforms that copy, then adds only the bands in use; update() shifts the
 * finished frame into the history. apply() needs the filter bank before the frame's synthesis,
 * update() after it, because it takes the new overlap.
 */
#include "LongTermPrediction.h"

#include "TemporalNoiseShaping.h"
#include "Windows.h"

#include <algorithm>

namespace tonvale::aac {

void LongTermPrediction::apply(const BandTable& table, int objectType, const FilterBank& bank,
                               ChannelStream& channel) const {
    static constexpr std::array coefficients{0.570829f, 0.696616f, 0.813004f, 0.911304f,
                                             0.984900f, 1.067894f, 1.194601f, 1.369533f};
    const LtpData& ltp = channel.ltp;
    if (!ltp.present || channel.ics.isShort())
        return;

    std::array<float, 2 * frameLength> estimate;
    const float coefficient = coefficients[ltp.coefficient];
    // The lag must lie between 0 and 2 * frameLength to stay inside the history. With lag =
    // frameLength / 2, values from n = 1.5 * frameLength on come from the silent last quarter.
    const float* past = &history_[2 * frameLength - ltp.lag];
    const float* rise = risingSlope(channel.ics.sequence, bank.previousShape());
    const float* fall = fallingSlope(channel.ics);
    for (int n = 0; n < frameLength; ++n) {
        estimate[n] = coefficient * past[n] * rise[n];
        estimate[frameLength + n] = coefficient * past[frameLength + n] * fall[frameLength - 1 - n];
    }
    alignas(32) FilterBank::Frame spectrum;
    analyse(estimate, spectrum);
    unshapeNoise(table, objectType, channel, spectrum);
    for (int band = 0; band < std::min(channel.ics.bands, LtpData::maxBands); ++band)
        if (ltp.used[band])
            for (size_t line = table.longEdges[band]; line < table.longEdges[band + 1]; ++line)
                channel.spectrum[line] += spectrum[line];
}

void LongTermPrediction::update(const FilterBank::Frame& samples, const FilterBank& bank) {
    // Sound out of the 16-bit range only comes from damaged streams; it must not grow here.
    const auto limited = [](float sample) { return std::clamp(sample, -32768.f, 32767.f); };
    // The newer frame moves down before its place is overwritten. The last quarter is never
    // written and stays zero.
    std::copy_n(history_.begin() + frameLength, frameLength, history_.begin());
    std::ranges::transform(samples, history_.begin() + frameLength, limited);
    std::ranges::transform(bank.overlap(), history_.begin() + 2 * frameLength, limited);
}

} // namespace tonvale::aac
