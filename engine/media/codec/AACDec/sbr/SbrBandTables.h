#pragma once

#include "SbrRecords.h"

#include <optional>
#include <span>

namespace tonvale::aac {

// As many copies as the headers of common encoders need.
inline constexpr int maxPatches = 6;

// Where the replicated range lies and how it is divided; edges are QMF bands.
struct SbrBandTables {
    int coreEnd = 0; // k0: patches are copied from below it
    int start = 0;   // k_x
    int width = 0;   // M, at most 47
    int highBands = 0, lowBands = 0, noiseBands = 0, limiterBands = 0, patches = 0;
    std::array<uint8_t, maxSbrBands + 1> high{};
    std::array<uint8_t, maxSbrBands / 2 + 1> low{};
    std::array<uint8_t, maxNoiseBands + 1> noise{};
    std::array<uint8_t, maxSbrBands / 2 + maxPatches> limiter{}; // low edges and inner patch borders

    struct Patch {
        uint8_t width;
        uint8_t source; // first band copied
    };
    std::array<Patch, maxPatches> patch{};

    int end() const { return start + width; }
    // Edges of the bands of one resolution.
    std::span<const uint8_t> edges(bool highResolution) const {
        return highResolution ? std::span(high).first(highBands + 1) : std::span(low).first(lowBands + 1);
    }
};

// 0 for 96,000 Hz to 11 for 8,000 Hz; -1 for rates outside the standard's table.
int sampleRateIndex(int rate);

// `rateIndex` is that of the doubled rate, 0 to 8. Nothing for headers that no
// tables can be built from.
std::optional<SbrBandTables> makeBandTables(const SbrHeaderParams& header, int rateIndex);

} // namespace tonvale::aac
