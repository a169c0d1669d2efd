#pragma once

#include <cstdint>
#include <span>

namespace tonvale::aac {

// The scale-factor bands of one sampling rate, and how far tools reach in them.
struct BandTable {
    std::span<const uint16_t> longEdges; // one more than there are bands
    std::span<const uint16_t> shortEdges;
    int predictionBands;
    int tnsLongBands;
    int tnsShortBands;

    int longBands() const { return static_cast<int>(longEdges.size()) - 1; }
    int shortBands() const { return static_cast<int>(shortEdges.size()) - 1; }
};

// By the index of sampleRates.
const BandTable& bandTable(int rateIndex);

} // namespace tonvale::aac
