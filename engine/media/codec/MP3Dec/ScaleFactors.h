#pragma once

#include "BitReader.h"
#include "SideInfo.h"

namespace tonvale::mp3 {

// Of one granule of one channel, in the order of BandLayout::bands. The topmost
// band of each kind has none and stays 0.
struct ScaleFactors {
    static constexpr int maxBands = 39;
    uint8_t value[maxBands] = {};
    // Low sampling frequencies: the intensity position that means "not intensity coded"; 255 when none does.
    uint8_t illegal[maxBands] = {};
};

// `shared`: the groups that keep what `factors` holds from granule 0.
void readScaleFactors(BitReader& bits, const GranuleInfo& info, uint8_t shared, ScaleFactors& factors);

// Low sampling frequencies (MPEG-2 and 2.5). `intensity`: the right channel of an
// intensity-coded frame. May set the preflag.
void readLowScaleFactors(BitReader& bits, GranuleInfo& info, bool intensity, ScaleFactors& factors);

} // namespace tonvale::mp3
