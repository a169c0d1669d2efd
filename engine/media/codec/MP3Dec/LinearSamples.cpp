#include "LinearSamples.h"

#include "FilterBank.h"
#include "TableMath.h"

#include <array>
#include <bit>

namespace tonvale::mp3 {
namespace {

// 2^(1 - i / 3)
constexpr auto sf_table = [] {
    std::array<double, 64> factors{2, 1.5874010519681994, 1.2599210498948732};
    for (int i = 3; i < 64; ++i)
        factors[i] = factors[i - 3] / 2;
    return factors;
}();

} // namespace

// As many fraction bits as leave 32 bits for the largest scale factor.
SampleScale::SampleScale(int levels, int index)
    : levels_(levels), shift_(5 + std::bit_width(static_cast<unsigned>(levels))),
      factor_(fixedPoint(sf_table[index] / levels, fractionBits + shift_)) {}

int jointStereoBound(const FrameHeader& header) {
    return header.jointStereo ? 4 + 4 * header.modeExtension : bandCount;
}

} // namespace tonvale::mp3
