/*
 * Predicts spectral lines from their own past with a two-stage adaptive filter and adds the result
 * where the stream asks for it. In long frames the filters adapt even where prediction is off, so
 * that they stay in step with the encoder's. Group and noise resets come after the lines are done
 * and so count from the next frame on; a short frame resets everything.
 */
#include "MainPrediction.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace tonvale::aac {
namespace {

// The encoder's predictors keep the upper 16 bits of their numbers. Ours must
// do the same or they drift apart.
float truncated(float value) {
    return std::bit_cast<float>(std::bit_cast<uint32_t>(value) & 0xFFFF0000u);
}
float rounded(float value) {
    return std::bit_cast<float>((std::bit_cast<uint32_t>(value) + 0x8000u) & 0xFFFF0000u);
}
float roundedToEven(float value) {
    const uint32_t bits = std::bit_cast<uint32_t>(value);
    // A tie goes to the even neighbour: 0x3F808000 becomes 0x3F800000, but 0x3F818000 becomes
    // 0x3F820000.
    return std::bit_cast<float>((bits + 0x7FFFu + (bits >> 16 & 1)) & 0xFFFF0000u);
}

constexpr float decay = 0.90625f;
constexpr float attenuation = 0.953125f;

} // namespace

float MainPrediction::Predictor::step(float value, bool predict) {
    // The variances start at 1, so a fresh predictor has gains of 0 and predicts nothing.
    const float k1 = var0 > 1 ? cor0 * roundedToEven(attenuation / var0) : 0;
    const float k2 = var1 > 1 ? cor1 * roundedToEven(attenuation / var1) : 0;
    if (predict)
        value += rounded(k1 * r0 + k2 * r1);

    const float e0 = value;
    const float e1 = e0 - k1 * r0;
    // All these updates need the old r0 and r1, so r1 is replaced only after the sums, and r0
    // last.
    cor1 = truncated(decay * cor1 + r1 * e1);
    var1 = truncated(decay * var1 + 0.5f * (r1 * r1 + e1 * e1));
    cor0 = truncated(decay * cor0 + r0 * e0);
    var0 = truncated(decay * var0 + 0.5f * (r0 * r0 + e0 * e0));
    r1 = truncated(attenuation * (r0 - k1 * e0));
    r0 = truncated(attenuation * e0);
    return value;
}

void MainPrediction::apply(const BandTable& table, ChannelStream& channel) {
    const IcsInfo& ics = channel.ics;
    if (ics.isShort()) {
        predictors_.fill({});
        return;
    }
    for (int band = 0; band < table.predictionBands; ++band) {
        const bool predict = ics.predictionPresent && ics.predictionUsed[band];
        for (size_t line = table.longEdges[band]; line < table.longEdges[band + 1]; ++line)
            channel.spectrum[line] =
                predictors_[line].step(channel.spectrum[line] / spectrumUnit, predict) * spectrumUnit;
    }
    if (ics.predictorResetGroup > 0)
        for (size_t line = ics.predictorResetGroup - 1; line < predictors_.size(); line += 30)
            predictors_[line] = {};
    forEachBand(ics, table, [&](int index, int, size_t start, size_t end) {
        // The lines of a noise band are made up by the decoder, so nothing may be learnt from
        // them.
        if (channel.codebooks[index] == codebook::noise)
            std::fill(predictors_.begin() + start, predictors_.begin() + end, Predictor{});
    });
}

} // namespace tonvale::aac
