#include "ScaleFactors.h"

#include <array>

namespace tonvale::mp3 {
namespace {

// Bits of a scale factor in the lower and the upper bands.
constexpr uint8_t sflen_table[16][2] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {3, 0}, {1, 1}, {1, 2}, {1, 3},
                                        {2, 1}, {2, 2}, {2, 3}, {3, 1}, {3, 2}, {3, 3}, {4, 2}, {4, 3}};

// Low sampling frequencies: how many scale factors each of the four lengths
// counts for, by way of splitting and by long, short and mixed blocks.
constexpr uint8_t nsfb_table[6][3][4] = {
    {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}},       {{6, 5, 7, 3}, {9, 9, 12, 6}, {6, 9, 12, 6}},
    {{11, 10, 0, 0}, {18, 18, 0, 0}, {15, 18, 0, 0}}, {{7, 7, 7, 0}, {12, 12, 12, 0}, {6, 15, 12, 0}},
    {{6, 6, 6, 3}, {12, 9, 9, 6}, {6, 12, 9, 6}},     {{8, 8, 5, 0}, {15, 12, 9, 0}, {6, 18, 9, 0}}};

struct Split {
    int way;
    std::array<int, 4> lengths;
};

Split split(int compress, bool intensity) {
    if (intensity) {
        const int c = compress / 2;
        if (c < 180)
            return {3, {c / 36, c % 36 / 6, c % 6, 0}};
        if (c < 244)
            return {4, {(c - 180) / 16, (c - 180) / 4 % 4, (c - 180) % 4, 0}};
        return {5, {(c - 244) / 3, (c - 244) % 3, 0, 0}};
    }
    const int c = compress;
    if (c < 400)
        return {0, {c / 80, c / 16 % 5, c / 4 % 4, c % 4}};
    if (c < 500)
        return {1, {(c - 400) / 20, (c - 400) / 4 % 5, (c - 400) % 4, 0}};
    return {2, {(c - 500) / 3, (c - 500) % 3, 0, 0}};
}

} // namespace

void readScaleFactors(BitReader& bits, const GranuleInfo& info, uint8_t shared, ScaleFactors& factors) {
    const uint8_t* lengths = sflen_table[info.scaleFactorCompress];
    const auto read = [&](int from, int to, int length) {
        for (int i = from; i < to; ++i)
            factors.value[i] = static_cast<uint8_t>(bits.read(length));
    };
    if (info.blockType == shortBlock) {
        // Six short bands and six more; the long part of a mixed block replaces three of the first.
        const int lower = info.mixed ? 17 : 18;
        read(0, lower, lengths[0]);
        read(lower, lower + 18, lengths[1]);
        read(lower + 18, ScaleFactors::maxBands, 0);
        return;
    }
    constexpr int groups[5] = {0, 6, 11, 16, 21};
    for (int group = 0; group < 4; ++group) {
        if (!(shared & (8 >> group)))
            read(groups[group], groups[group + 1], lengths[group / 2]);
    }
    read(21, ScaleFactors::maxBands, 0);
}

void readLowScaleFactors(BitReader& bits, GranuleInfo& info, bool intensity, ScaleFactors& factors) {
    const Split lengths = split(info.scaleFactorCompress, intensity);
    info.preflag = lengths.way == 2;
    const int kind = info.blockType != shortBlock ? 0 : info.mixed ? 2 : 1;
    factors = {};
    int band = 0;
    for (int part = 0; part < 4; ++part) {
        const int length = lengths.lengths[part];
        for (int i = 0; i < nsfb_table[lengths.way][kind][part]; ++i, ++band) {
            factors.value[band] = static_cast<uint8_t>(bits.read(length));
            factors.illegal[band] = static_cast<uint8_t>(length > 0 ? (1 << length) - 1 : 255);
        }
    }
}

} // namespace tonvale::mp3
