/*
 * Works out where each coded line of a granule belongs in the spectrum and which scale-factor band
 * it falls in. The band starts of each sampling rate are expanded once, on first use, into layouts
 * for long, short and mixed blocks; after that a layout is only looked up. The region limits come
 * straight from the starts.
 */
#include "ScaleFactorBands.h"

namespace tonvale::mp3 {
namespace {

struct Starts {
    // 22 bands and the end of the last, so that a width is the next start less its own.
    std::array<uint16_t, 23> longBlocks;
    std::array<uint16_t, 14> shortBlocks; // lines of one window
};

// 22,050, 16,000, 11,025 and 12,000 Hz share one division.
constexpr Starts sfband_22050{
    {0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 116, 140, 168, 200, 238, 284, 336, 396, 464, 522, 576},
    {0, 4, 8, 12, 18, 24, 32, 42, 56, 74, 100, 132, 174, 192}};
constexpr Starts sfband_16000{sfband_22050.longBlocks,
                              {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 134, 174, 192}};

// In the order of sampleRateIndex; makeLayout() and the look-ups below rely on it.
constexpr std::array<Starts, 9> starts{{
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 52, 62, 74, 90, 110, 134, 162, 196, 238, 288, 342, 418, 576},
     {0, 4, 8, 12, 16, 22, 30, 40, 52, 66, 84, 106, 136, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 42, 50, 60, 72, 88, 106, 128, 156, 190, 230, 276, 330, 384, 576},
     {0, 4, 8, 12, 16, 22, 28, 38, 50, 64, 80, 100, 126, 192}},
    {{0, 4, 8, 12, 16, 20, 24, 30, 36, 44, 54, 66, 82, 102, 126, 156, 194, 240, 296, 364, 448, 550, 576},
     {0, 4, 8, 12, 16, 22, 30, 42, 58, 78, 104, 138, 180, 192}},
    sfband_22050,
    {{0, 6, 12, 18, 24, 30, 36, 44, 54, 66, 80, 96, 114, 136, 162, 194, 232, 278, 332, 394, 464, 540, 576},
     {0, 4, 8, 12, 18, 26, 36, 48, 62, 80, 104, 136, 180, 192}},
    sfband_16000,
    sfband_16000,
    sfband_16000,
    {{0,   12,  24,  36,  48,  60,  72,  88,  108, 132, 160, 192,
      232, 280, 336, 400, 476, 566, 568, 570, 572, 574, 576},
     {0, 8, 16, 24, 36, 52, 72, 96, 124, 160, 162, 164, 166, 192}},
}};

// The values count as offsets in bandLayout(), so they must match the order in which the layouts
// are built.
enum Kind { longKind, shortKind, mixedKind };

BandLayout makeLayout(int sampleRateIndex, Kind kind) {
    const Starts& start = starts[sampleRateIndex];
    BandLayout layout;
    // The long part of a mixed block ends where its third short band begins.
    const int longEnd = kind == longKind ? lineCount : kind == mixedKind ? 3 * start.shortBlocks[3] : 0;
    // In a mixed block at the first rate the long part ends at 3 * 12 = 36, which makes 8 long
    // bands. In rows that start with 0, 6, 12 it makes 6.
    for (int band = 0; band < 22 && start.longBlocks[band] < longEnd; ++band)
        layout.bands.push_back(
            {start.longBlocks[band], start.longBlocks[band + 1] - start.longBlocks[band], band, -1});
    layout.longBands = static_cast<int>(layout.bands.size());
    for (int band = 0; band < 13; ++band) {
        const int first = start.shortBlocks[band], width = start.shortBlocks[band + 1] - first;
        // A mixed block skips the short bands 0 to 2, whose lines the long part covers.
        for (int window = 0; window < 3 && 3 * first >= longEnd; ++window)
            layout.bands.push_back({3 * first + window * width, width, band, window});
    }

    for (std::size_t index = 0; index < layout.bands.size(); ++index) {
        const auto& band = layout.bands[index];
        for (int i = 0; i < band.width; ++i) {
            const int coded = band.start + i;
            // The three windows of a short block lie interleaved.
            const int line = band.window < 0 ? coded : 3 * (start.shortBlocks[band.scale] + i) + band.window;
            layout.position[coded] =
                static_cast<uint16_t>(line % linesPerBand * Spectrum::stride + line / linesPerBand);
            layout.bandOfPair[coded / 2] = static_cast<uint8_t>(index);
        }
    }
    return layout;
}

} // namespace

// The reference stays good, as the layouts are built once and not changed. `mixed` counts only for
// short blocks; other types get the long layout.
const BandLayout& bandLayout(int sampleRateIndex, BlockType type, bool mixed) {
    static const auto layouts = [] {
        std::vector<BandLayout> all;
        for (int rate = 0; rate < 9; ++rate) {
            for (const Kind kind : {longKind, shortKind, mixedKind})
                all.push_back(makeLayout(rate, kind));
        }
        return all;
    }();
    return layouts[sampleRateIndex * 3 + (type != shortBlock ? longKind : mixed ? mixedKind : shortKind)];
}

// Bands beyond 22 give 576 too, so a region that reaches too far ends with the spectrum.
int longBandStart(int sampleRateIndex, int band) {
    return starts[sampleRateIndex].longBlocks[band < 22 ? band : 22];
}

// Both cases give 36 at the first three rates, but they differ at others: the last row has 72 for
// short blocks and 108 for the rest.
int switchedRegionEnd(int sampleRateIndex, BlockType type) {
    const Starts& start = starts[sampleRateIndex];
    return type == shortBlock ? 3 * start.shortBlocks[3] : start.longBlocks[8];
}

} // namespace tonvale::mp3
