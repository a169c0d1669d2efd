/*
 * Computes the constant factors of the DCT-IV, one set for each transform size, built at the first
 * call of mdctFactors() and shared from then on.
 */
#include "MdctFactors.h"

#include "ChannelStream.h"
#include "Simd.h"

namespace tonvale::aac {
namespace {

// scale × e^(-2πi × turns)
template <int Size>
void set(ComplexArray<Size>& factors, int place, double turns, double scale = 1) {
    const Rotation rotation = Rotation::of(-2 * turns, scale);
    factors.re[place] = rotation.re;
    factors.im[place] = rotation.im;
}

} // namespace

template <int Size>
MdctFactors<Size>::MdctFactors() {
    // `before` also carries the whole scale, 1 / Size / spectrumUnit, so that no later pass has to
    // scale.
    for (int n = 0; n < points; ++n) {
        set(before, n, (4 * n + 1) / (8.0 * Size), 1.0 / Size / spectrumUnit);
        set(after, n, n / (2.0 * Size));
    }
    for (int k = 0; k < 8; ++k)
        for (int p = 0; p < points / 8; ++p)
            set(twiddles[k], p, static_cast<double>(k * p) / points);
}

template <int Size>
const MdctFactors<Size>& mdctFactors() {
    static const MdctFactors<Size> factors;
    return factors;
}
// The template's body stands only here, so both sizes must be instantiated for the files that use
// them.
template const MdctFactors<1024>& mdctFactors<1024>();
template const MdctFactors<128>& mdctFactors<128>();

} // namespace tonvale::aac
