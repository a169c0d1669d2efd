#pragma once

namespace tonvale::aac {

template <int Size>
struct alignas(32) ComplexArray {
    float re[Size], im[Size];
};

// What the DCT-IV of `Size` values multiplies with; see MdctKernels.h.
template <int Size>
struct MdctFactors {
    static constexpr int points = Size / 2;

    MdctFactors();

    ComplexArray<points> before, after;
    ComplexArray<points / 8> twiddles[8]; // e^(-2πi kp / points) at [k][p]
};

template <int Size>
const MdctFactors<Size>& mdctFactors();

} // namespace tonvale::aac
