#pragma once

#include "FilterBank.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace tonvale::mp3 {

inline constexpr int lineCount = bandCount * linesPerBand;

// The order in which one kind of granule codes its 576 lines. Short blocks come
// band by band, within a band window by window.
struct BandLayout {
    struct Band {
        int start; // in coded order
        int width;
        int scale;  // which of the scale-factor bands of its kind this is
        int window; // 0 to 2; -1 in long blocks
    };
    std::vector<Band> bands;
    int longBands = 0; // how many of them are long

    std::array<uint16_t, lineCount> position{};      // where a coded line belongs in Spectrum::line
    std::array<uint8_t, lineCount / 2> bandOfPair{}; // no band has an odd width

    int32_t* line(Spectrum& spectrum, int coded) const { return &spectrum.line[0][0] + position[coded]; }
};

// `sampleRateIndex` as in FrameHeader.
const BandLayout& bandLayout(int sampleRateIndex, BlockType type, bool mixed);

// The first line of a long scale-factor band; band 22 ends the spectrum.
int longBandStart(int sampleRateIndex, int band);
// Where the first of the fixed regions of a granule with switched windows ends.
int switchedRegionEnd(int sampleRateIndex, BlockType type);

} // namespace tonvale::mp3
