#include "Requantizer.h"

#include "FilterBank.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace tonvale::mp3 {
namespace {

constexpr int largestValue = 15 + (1 << 13) - 1;
constexpr int mantissaBits = 27;

// x^(4/3) as a mantissa of 27 bits below an exponent of 5: mantissa * 2^(exponent - 28).
const auto kwMP3DecRqTab = [] {
    std::array<uint32_t, largestValue + 1> table{};
    for (int x = 1; x <= largestValue; ++x) {
        int exponent;
        const double mantissa = std::frexp(x * std::cbrt(x), &exponent);
        const auto scaled = static_cast<uint32_t>(std::llround(std::ldexp(mantissa, mantissaBits)));
        table[x] = std::min(scaled, (1u << mantissaBits) - 1) | static_cast<uint32_t>(exponent + 1)
                                                                    << mantissaBits;
    }
    return table;
}();

// 2^(k/4) with 30 fraction bits.
constexpr uint64_t root_table[4] = {0x40000000, 0x4c1bf829, 0x5a82799a, 0x6ba27e65};

// Below the first all small values come out alike; the global gain goes no higher than the last.
constexpr int lowestExponent = -136, highestExponent = 45;

} // namespace

// Even the faintest line counts one: intensity stereo asks where the lines end.
int32_t requantized(int x, int exponent) {
    if (x == 0)
        return 0;
    const uint32_t entry = kwMP3DecRqTab[x];
    const int shift = 30 + 28 - lineFractionBits - static_cast<int>(entry >> mantissaBits) - (exponent >> 2);
    if (shift >= 60)
        return 1;
    if (shift <= 0)
        return lineLimit;
    const uint64_t product = (entry & ((1u << mantissaBits) - 1)) * root_table[exponent & 3];
    const uint64_t line = (product + (uint64_t{1} << (shift - 1))) >> shift;
    return static_cast<int32_t>(std::clamp<uint64_t>(line, 1, lineLimit));
}

const int32_t* requantizedSmall(int exponent) {
    static const auto rows = [] {
        std::array<std::array<int32_t, 16>, highestExponent - lowestExponent + 1> all{};
        for (int e = lowestExponent; e <= highestExponent; ++e) {
            for (int x = 0; x < 16; ++x)
                all[e - lowestExponent][x] = requantized(x, e);
        }
        return all;
    }();
    return rows[std::clamp(exponent, lowestExponent, highestExponent) - lowestExponent].data();
}

} // namespace tonvale::mp3
