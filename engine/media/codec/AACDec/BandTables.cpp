/*
 * Holds the edges of the scale-factor bands for long and short windows and hands them out by
 * sampling-rate index. Neighbouring rates share edge lists, and the rows of `tables` join a long
 * list and a short list with the limits of prediction and TNS. Edges count spectral lines: band b
 * covers the lines from edge b up to, but not including, edge b + 1. The lists are constants,
 * checked while compiling, so that a lookup is plain indexing.
 */
#include "BandTables.h"

#include <algorithm>
#include <array>

namespace tonvale::aac {
namespace {

// ISO/IEC 14496-3, tables 4.129 to 4.147, named after the (highest) rate in kHz.
constexpr uint16_t long96[]{0,   4,   8,   12,  16,  20,  24,  28,  32,  36,  40,  44,  48,  52,
                            56,  64,  72,  80,  88,  96,  108, 120, 132, 144, 156, 172, 188, 212,
                            240, 276, 320, 384, 448, 512, 576, 640, 704, 768, 832, 896, 960, 1024};
constexpr uint16_t long64[]{0,   4,   8,   12,  16,  20,  24,  28,  32,  36,  40,  44,  48,  52,  56,  64,
                            72,  80,  88,  100, 112, 124, 140, 156, 172, 192, 216, 240, 268, 304, 344, 384,
                            424, 464, 504, 544, 584, 624, 664, 704, 744, 784, 824, 864, 904, 944, 984, 1024};
// The last band is 96 lines wide, from 928 to 1024. long32 has the same edges but splits that
// stretch in three, which gives it 51 bands instead of 49.
constexpr uint16_t long48[]{0,   4,   8,   12,  16,  20,  24,  28,  32,  36,  40,  48,  56,
                            64,  72,  80,  88,  96,  108, 120, 132, 144, 160, 176, 196, 216,
                            240, 264, 292, 320, 352, 384, 416, 448, 480, 512, 544, 576, 608,
                            640, 672, 704, 736, 768, 800, 832, 864, 896, 928, 1024};
constexpr uint16_t long32[]{0,   4,   8,   12,  16,  20,  24,  28,  32,  36,  40,  48,  56,
                            64,  72,  80,  88,  96,  108, 120, 132, 144, 160, 176, 196, 216,
                            240, 264, 292, 320, 352, 384, 416, 448, 480, 512, 544, 576, 608,
                            640, 672, 704, 736, 768, 800, 832, 864, 896, 928, 960, 992, 1024};
constexpr uint16_t long24[]{0,   4,   8,   12,  16,  20,  24,  28,  32,  36,  40,  44,  52,  60,  68,  76,
                            84,  92,  100, 108, 116, 124, 136, 148, 160, 172, 188, 204, 220, 240, 260, 284,
                            308, 336, 364, 396, 432, 468, 508, 552, 600, 652, 704, 768, 832, 896, 960, 1024};
constexpr uint16_t long16[]{0,   8,   16,  24,  32,  40,  48,  56,  64,  72,  80,  88,  100, 112, 124,
                            136, 148, 160, 172, 184, 196, 212, 228, 244, 260, 280, 300, 320, 344, 368,
                            396, 424, 456, 492, 532, 572, 616, 664, 716, 772, 832, 896, 960, 1024};
// At 8 kHz a line spans only about 4 Hz, against 47 Hz at 96 kHz, so even the lowest bands take 12
// lines here.
constexpr uint16_t long8[]{0,   12,  24,  36,  48,  60,  72,  84,  96,  108, 120, 132, 144, 156,
                           172, 188, 204, 220, 236, 252, 268, 288, 308, 328, 348, 372, 396, 420,
                           448, 476, 508, 544, 580, 620, 664, 712, 764, 820, 880, 944, 1024};

// Edges within one short window of 128 lines; eight such windows make up a frame of 1024.
constexpr uint16_t short96[]{0, 4, 8, 12, 16, 20, 24, 32, 40, 48, 64, 92, 128};
constexpr uint16_t short48[]{0, 4, 8, 12, 16, 20, 28, 36, 44, 56, 68, 80, 96, 112, 128};
constexpr uint16_t short24[]{0, 4, 8, 12, 16, 20, 24, 28, 36, 44, 52, 64, 76, 92, 108, 128};
constexpr uint16_t short16[]{0, 4, 8, 12, 16, 20, 24, 28, 32, 40, 48, 60, 72, 88, 108, 128};
constexpr uint16_t short8[]{0, 4, 8, 12, 16, 20, 24, 28, 36, 44, 52, 60, 72, 88, 108, 128};

constexpr std::array<BandTable, 12> tables{{
    {long96, short96, 33, 31, 9},
    {long96, short96, 33, 31, 9},
    {long64, short96, 38, 34, 10},
    {long48, short48, 40, 40, 14},
    {long48, short48, 40, 42, 14},
    {long32, short48, 40, 51, 14},
    {long24, short24, 41, 46, 14},
    {long24, short24, 41, 46, 14},
    {long16, short16, 37, 42, 14},
    {long16, short16, 37, 42, 14},
    {long16, short16, 37, 42, 14},
    {long8, short8, 34, 39, 14},
}};

// The spectral decoder reads four values at a time.
constexpr bool inFours(std::span<const uint16_t> edges, int end) {
    // Edges that start at 0, end at the window's length and don't fall let the bands cover the
    // window without gaps or overlaps.
    return edges.front() == 0 && edges.back() == end && std::ranges::is_sorted(edges) &&
           std::ranges::all_of(edges, [](int edge) { return edge % 4 == 0; });
}
// A mistyped edge that breaks these rules stops the build. The band limits for prediction and TNS
// aren't part of the check.
static_assert(std::ranges::all_of(tables, [](const BandTable& table) {
    return inFours(table.longEdges, 1024) && inFours(table.shortEdges, 128);
}));

} // namespace

// The index must be 0 to 11 and isn't checked here. The negative result of sampleRateIndex for an
// unknown rate must be caught before this call, since the cast would make it a huge index.
const BandTable& bandTable(int rateIndex) {
    return tables[static_cast<size_t>(rateIndex)];
}

} // namespace tonvale::aac
