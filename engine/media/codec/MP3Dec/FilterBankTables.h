#pragma once

#include "FilterBank.h"
#include "TableMath.h"

namespace tonvale::mp3 {

inline constexpr int cosineBits = 30; // for factors up to 1
inline constexpr int secantBits = 27; // for factors up to 16
inline constexpr int windowBits = 27;
inline constexpr int polyCoefBits = 16;

// The first half and the middle of the low-pass behind the standard's synthesis
// window, times 65,536. The window D[i] is this, symmetric around 256, with the
// sign changed in every other run of 64.
inline constexpr int32_t prototype[257] = {
    0,     -1,    -1,    -1,    -1,    -1,    -1,    -2,    -2,    -2,    -2,    -3,    -3,    -4,    -4,
    -5,    -5,    -6,    -7,    -7,    -8,    -9,    -10,   -11,   -13,   -14,   -16,   -17,   -19,   -21,
    -24,   -26,   -29,   -31,   -35,   -38,   -41,   -45,   -49,   -53,   -58,   -63,   -68,   -73,   -79,
    -85,   -91,   -97,   -104,  -111,  -117,  -125,  -132,  -139,  -147,  -154,  -161,  -169,  -176,  -183,
    -190,  -196,  -202,  -208,  -213,  -218,  -222,  -225,  -227,  -228,  -228,  -227,  -224,  -221,  -215,
    -208,  -200,  -189,  -177,  -163,  -146,  -127,  -106,  -83,   -57,   -29,   2,     36,    72,    111,
    153,   197,   244,   294,   347,   401,   459,   519,   581,   645,   711,   779,   848,   919,   991,
    1064,  1137,  1210,  1283,  1356,  1428,  1498,  1567,  1634,  1698,  1759,  1817,  1870,  1919,  1962,
    2001,  2032,  2057,  2075,  2085,  2087,  2080,  2063,  2037,  2000,  1952,  1893,  1822,  1739,  1644,
    1535,  1414,  1280,  1131,  970,   794,   605,   402,   185,   -45,   -288,  -545,  -814,  -1095, -1388,
    -1692, -2006, -2330, -2663, -3004, -3351, -3705, -4063, -4425, -4788, -5153, -5517, -5879, -6237, -6589,
    -6935, -7271, -7597, -7910, -8209, -8491, -8755, -8998, -9219, -9416, -9585, -9727, -9838, -9916, -9959,
    -9966, -9935, -9863, -9750, -9592, -9389, -9139, -8840, -8492, -8092, -7640, -7134, -6574, -5959, -5288,
    -4561, -3776, -2935, -2037, -1082, -70,   998,   2122,  3300,  4533,  5818,  7154,  8540,  9975,  11455,
    12980, 14548, 16155, 17799, 19478, 21189, 22929, 24694, 26482, 28289, 30112, 31947, 33791, 35640, 37489,
    39336, 41176, 43006, 44821, 46617, 48390, 50137, 51853, 53534, 55178, 56778, 58333, 59838, 61289, 62684,
    64019, 65290, 66494, 67629, 68692, 69679, 70590, 71420, 72169, 72835, 73415, 73908, 74313, 74630, 74856,
    74992, 75038,
};

constexpr int32_t synthesisWindow(int i) {
    const int32_t value = prototype[i <= 256 ? i : 512 - i];
    return i / 64 % 2 ? -value : value;
}

constexpr double secant(double angle) {
    return 1 / (2 * cosine(angle));
}

// Where the 2n samples of an inverse MDCT are found among the n outputs of its kernel.
// Static, as the kernels call it: see the note in FilterBankKernels.h.
static constexpr int kernelOutput(int n, int sample) {
    return sample < n / 2 ? sample + n / 2 : sample < 3 * n / 2 ? 3 * n / 2 - 1 - sample : sample - 3 * n / 2;
}

// Plain arrays: see the note in FilterBankKernels.h.
struct FilterBankTables {
    // Per pair of outputs j and 32 - j the 16 taps of each, newest slot first. The signs
    // are those with which the transformed rows stand in the standard's V vector.
    int32_t polyCoef[17][2][16];
    int32_t secant18[9];
    // The factors of the 2, 4, 8, 16 and 32-point steps, those of 2n points from index n on.
    int32_t secant32[bandCount];
    // The standard's windows by block type, times the signs and factors that the
    // transforms leave out. The row of short blocks has 12 entries.
    int32_t imdctWin[4][36];
    // The standard's butterflies.
    int32_t aliasCs[8], aliasCa[8];
    // Read from bandCount - n on: all bits set for the sub-bands below n.
    int32_t laneMask[2 * bandCount + 8];
    // All bits set for every odd sub-band.
    int32_t oddBands[bandCount];
};

constexpr FilterBankTables makeFilterBankTables() {
    FilterBankTables t{};
    for (int j = 0; j <= 16; ++j) {
        for (int i = 0; i < 8; ++i) {
            t.polyCoef[j][0][2 * i] = j < 16 ? synthesisWindow(j + 64 * i) : 0;
            t.polyCoef[j][0][2 * i + 1] = -synthesisWindow(j + 32 + 64 * i);
            if (j > 0 && j < 16) {
                t.polyCoef[j][1][2 * i] = -synthesisWindow(32 - j + 64 * i);
                t.polyCoef[j][1][2 * i + 1] = -synthesisWindow(64 - j + 64 * i);
            }
        }
    }
    for (int n = 0; n < 9; ++n)
        t.secant18[n] = fixedPoint(secant((2 * n + 1) * pi / 36), secantBits);
    for (int half = 1; half < bandCount; half *= 2) {
        for (int k = 0; k < half; ++k)
            t.secant32[half + k] = fixedPoint(secant((2 * k + 1) * pi / (4 * half)), secantBits);
    }
    const auto leftOut = [](int n, int sample) {
        return (sample < n / 2 ? 1 : -1) * secant((2 * kernelOutput(n, sample) + 1) * pi / (4 * n));
    };
    for (int i = 0; i < 36; ++i) {
        const double wide = sine((2 * i + 1) * pi / 72);
        const double rise = i < 6 ? 0 : i < 12 ? sine((2 * (i - 6) + 1) * pi / 24) : 1;
        const double fall = i < 24 ? 1 : i < 30 ? sine((2 * (i - 18) + 1) * pi / 24) : 0;
        t.imdctWin[longBlock][i] = fixedPoint(wide * leftOut(18, i), windowBits);
        t.imdctWin[startBlock][i] = fixedPoint((i < 18 ? wide : fall) * leftOut(18, i), windowBits);
        t.imdctWin[stopBlock][i] = fixedPoint((i < 18 ? rise : wide) * leftOut(18, i), windowBits);
    }
    for (int i = 0; i < 12; ++i)
        t.imdctWin[shortBlock][i] = fixedPoint(sine((2 * i + 1) * pi / 24) * leftOut(6, i), windowBits);

    constexpr double c[8] = {-0.6, -0.535, -0.33, -0.185, -0.095, -0.041, -0.0142, -0.0037};
    for (int i = 0; i < 8; ++i) {
        const double length = squareRoot(1 + c[i] * c[i]);
        t.aliasCs[i] = fixedPoint(1 / length, cosineBits);
        t.aliasCa[i] = fixedPoint(c[i] / length, cosineBits);
    }
    for (int i = 0; i < bandCount; ++i) {
        t.laneMask[i] = -1;
        t.oddBands[i] = -(i % 2);
    }
    return t;
}

inline constexpr FilterBankTables tables = makeFilterBankTables();

} // namespace tonvale::mp3
