/*
 * Fills noise bands with pseudo-random values, scaled to the level that the stream gives. Channels
 * go in order, as the second may copy the first one's finished noise. The generator's state runs
 * on from band to band, so the order of the draws decides the values.
 */
#include "NoiseSubstitution.h"

#include <algorithm>
#include <cmath>

namespace tonvale::aac {
namespace {

// The level of a noise band; energies beyond the limits only come from damaged streams.
float level(int energy) {
    // Four steps double the level: an energy of 8 gives 4 * spectrumUnit.
    return spectrumUnit * std::exp2(static_cast<float>(std::clamp(energy, -120, 100)) / 4);
}

} // namespace

void NoiseSubstitution::apply(const BandTable& table, ChannelElement& element) {
    for (int c = 0; c < element.channels; ++c) {
        ChannelStream& channel = element.channel[c];
        const ChannelStream& first = element.channel[0];
        forEachBand(channel.ics, table, [&](int index, int band, size_t start, size_t end) {
            if (channel.codebooks[index] != codebook::noise)
                return;
            // Nothing may be predicted on top of made-up values. MainPrediction and
            // LongTermPrediction read this flag and the next, so they have to run after this.
            if (band < static_cast<int>(channel.ics.predictionUsed.size()))
                channel.ics.predictionUsed[band] = false;
            if (band < LtpData::maxBands)
                channel.ltp.used[band] = false;

            float* values = &channel.spectrum[start];
            const size_t width = end - start;
            const bool sameAsFirst = c == 1 && element.commonWindow &&
                                     first.codebooks[index] == codebook::noise && element.midSide(index);
            if (sameAsFirst) {
                // The unit cancels out: scales of 12 and 8 give 2^((12 - 8) / 4) = 2.
                const float ratio = level(channel.scales[index]) / level(first.scales[index]);
                std::transform(&first.spectrum[start], &first.spectrum[start] + width, values,
                               [&](float value) { return value * ratio; });
                return;
            }
            double energy = 0;
            for (size_t i = 0; i < width; ++i) {
                values[i] = static_cast<float>(next());
                energy += static_cast<double>(values[i]) * values[i];
            }
            // Makes the root of the band's summed squares equal to the level, whatever the band's
            // width.
            const float gain = level(channel.scales[index]) / static_cast<float>(std::sqrt(energy));
            for (size_t i = 0; i < width; ++i)
                values[i] *= gain;
        });
    }
}

} // namespace tonvale::aac
