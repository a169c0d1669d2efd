/*
 * Computes the DCT-IV through a complex transform of half its size: the values are paired and
 * rotated, run through Fft, rotated again and unpacked. The constructor tabulates both rotations,
 * which the call operator then only reads. The scale sits in the first table alone, so it is
 * applied once.
 */
#include "CosineTransform.h"

#include "Fft.h"

namespace tonvale::aac {

// With M = N/2 complex points z[n] = (x[2n] + i x[N-1-2n]) e^(-iπ(4n+1)/4N) and
// their Fourier transform Z, the values Z[k] e^(-iπk/N) hold X[2k] as their real
// and -X[N-1-2k] as their imaginary part.
CosineTransform::CosineTransform(int size, double scale) : size_(size) {
    for (int n = 0; n < size / 2; ++n) {
        const double first = -std::numbers::pi * (4 * n + 1) / (4 * size);
        before_.re.push_back(static_cast<float>(scale * std::cos(first)));
        before_.im.push_back(static_cast<float>(scale * std::sin(first)));
        const double second = -std::numbers::pi * n / size;
        after_.re.push_back(static_cast<float>(std::cos(second)));
        after_.im.push_back(static_cast<float>(std::sin(second)));
    }
}

// A size other than 1,024 takes the 64-point path, which reads 64 entries from each table, so 128
// is the one other size that fits.
void CosineTransform::operator()(float* values) const {
    if (size_ == 1024)
        transform<512>(values);
    else
        transform<64>(values);
}

template <int Points>
void CosineTransform::transform(float* values) const {
    typename Fft<Points>::Buffer in, work;
    for (int n = 0; n < Points; n += 4) {
        // Walks back from the end: at n = 0 with 1,024 values, x[1023], x[1021], x[1019] and
        // x[1017] become the partners of x[0], x[2], x[4] and x[6].
        const float* mirrored = values + 2 * Points - 8 - 2 * n;
        const Float4 re = evens(load(values + 2 * n), load(values + 2 * n + 4));
        const Float4 im = __builtin_shufflevector(load(mirrored + 4), load(mirrored), 3, 1, 7, 5);
        const Float4 c = load(&before_.re[n]), s = load(&before_.im[n]);
        store(&in.re[n], re * c - im * s);
        store(&in.im[n], re * s + im * c);
    }
    // `values` may be overwritten from here on, since the loop above has read it to the end.
    const auto& out = Fft<Points>::instance()(in, work);
    for (int k = 0; k < Points / 2; k += 4) {
        // One Z serves both ends of the output: Z[511] yields X[1022] and X[1]. Hence a block from
        // either end is taken together, and the odd values are reversed.
        const int m = Points - 4 - k;
        const Float4 lowRe = load(&out.re[k]), lowIm = load(&out.im[k]);
        const Float4 highRe = load(&out.re[m]), highIm = load(&out.im[m]);
        const Float4 lowC = load(&after_.re[k]), lowS = load(&after_.im[k]);
        const Float4 highC = load(&after_.re[m]), highS = load(&after_.im[m]);
        const Float4 lowEven = lowRe * lowC - lowIm * lowS;
        const Float4 highEven = highRe * highC - highIm * highS;
        const Float4 lowOdd = reversed(-(highRe * highS + highIm * highC));
        const Float4 highOdd = reversed(-(lowRe * lowS + lowIm * lowC));
        store(values + 2 * k, interleavedLow(lowEven, lowOdd));
        store(values + 2 * k + 4, interleavedHigh(lowEven, lowOdd));
        store(values + 2 * m, interleavedLow(highEven, highOdd));
        store(values + 2 * m + 4, interleavedHigh(highEven, highOdd));
    }
}

} // namespace tonvale::aac
