#pragma once

#include "Mdct.h"
#include "MdctFactors.h"
#include "Simd.h"

// The transforms, written once for vectors of four and of eight.
//
// The file that uses vector instructions includes this, so nothing here may call an
// inline function that others call too, of the standard library or our own: the linker
// could hand that file's copy to everybody. Templates of `Lanes` are its own.
namespace tonvale::aac {

template <class Lanes, int Size>
inline Complex<Lanes> load(const ComplexArray<Size>& from, int place) {
    return {load<Lanes>(from.re + place), load<Lanes>(from.im + place)};
}
template <class Lanes, int Size>
inline void store(ComplexArray<Size>& to, int place, Complex<Lanes> value) {
    store(to.re + place, value.re);
    store(to.im + place, value.im);
}

// The eight-point Fourier transform of points that lie an eighth of all apart.
template <class Lanes, int Points>
inline void butterfly(const ComplexArray<Points>& in, int place, Complex<Lanes> (&out)[8]) {
    constexpr float root = std::numbers::sqrt2_v<float> / 2;
    const auto at = [&](int k) { return load<Lanes>(in, place + k * Points / 8); };
    const auto sum = [&](int k) { return at(k) + at(k + 4); };
    const auto difference = [&](int k) { return at(k) - at(k + 4); };
    {
        const Complex<Lanes> s0 = sum(0), s2 = sum(2), s1 = sum(1), s3 = sum(3);
        const Complex<Lanes> a = s0 + s2, b = s0 - s2, c = s1 + s3, d = (s1 - s3).timesMinusI();
        out[0] = a + c;
        out[4] = a - c;
        out[2] = b + d;
        out[6] = b - d;
    }
    const Complex<Lanes> d0 = difference(0), d1 = difference(1), d2 = difference(2).timesMinusI(),
                         d3 = difference(3);
    const Complex<Lanes> r1{(d1.re + d1.im) * root, (d1.im - d1.re) * root};
    const Complex<Lanes> r3{(d3.im - d3.re) * root, (d3.re + d3.im) * -root};
    const Complex<Lanes> a = d0 + d2, b = d0 - d2, c = r1 + r3, d = (r1 - r3).timesMinusI();
    out[1] = a + c;
    out[5] = a - c;
    out[3] = b + d;
    out[7] = b - d;
}

// Lane i of row k goes to to[8 * i + k].
template <class Lanes>
inline void storeTransposed(Lanes (&rows)[8], float* to) {
    transpose(rows);
    transpose(rows + 4);
    for (int i = 0; i < 4; ++i) {
        if constexpr (laneCount<Lanes> == 4) {
            store(to + 8 * i, rows[i]);
            store(to + 8 * i + 4, rows[i + 4]);
        } else {
            static_assert(laneCount<Lanes> == 8);
            store(to + 8 * i, shuffled<[](int lane) { return lane + lane / 4 * 4; }>(rows[i], rows[i + 4]));
            store(to + 8 * i + 32,
                  shuffled<[](int lane) { return lane + lane / 4 * 4 + 4; }>(rows[i], rows[i + 4]));
        }
    }
}

// The Fourier transform of 64 or 512 points: two or three passes of radix 8. Each pass writes
// its results in the order that the next one reads, so that nothing has to be put in order
// at the end.
template <class Lanes, int Points>
inline void firstPass(const ComplexArray<Points>& in, ComplexArray<Points>& out) {
    const auto& twiddles = mdctFactors<2 * Points>().twiddles;
    for (int p = 0; p < Points / 8; p += laneCount<Lanes>) {
        Complex<Lanes> y[8];
        butterfly(in, p, y);
        Lanes re[8]{y[0].re}, im[8]{y[0].im};
        for (int k = 1; k < 8; ++k) {
            const Complex<Lanes> turned = y[k] * load<Lanes>(twiddles[k], p);
            re[k] = turned.re;
            im[k] = turned.im;
        }
        storeTransposed(re, out.re + 8 * p);
        storeTransposed(im, out.im + 8 * p);
    }
}

template <class Lanes>
inline void middlePass(const ComplexArray<512>& in, ComplexArray<512>& out) {
    const auto& twiddles = mdctFactors<128>().twiddles;
    for (int p = 0; p < 8; ++p)
        for (int q = 0; q < 8; q += laneCount<Lanes>) {
            Complex<Lanes> y[8];
            butterfly(in, 8 * p + q, y);
            store(out, 64 * p + q, y[0]);
            for (int k = 1; k < 8; ++k)
                store(out, 64 * p + 8 * k + q, y[k] * Rotation{twiddles[k].re[p], twiddles[k].im[p]});
        }
}

template <class Lanes, int Points>
inline void lastPass(const ComplexArray<Points>& in, ComplexArray<Points>& out) {
    for (int q = 0; q < Points / 8; q += laneCount<Lanes>) {
        Complex<Lanes> y[8];
        butterfly(in, q, y);
        for (int k = 0; k < 8; ++k)
            store(out, q + k * Points / 8, y[k]);
    }
}

// The DCT-IV: X[k] = scale × Σ x[n] cos(π/N (n + ½)(k + ½)).
//
// With M = N/2 complex points z[n] = (x[2n] + i x[N-1-2n]) e^(-iπ(4n+1)/4N) and
// their Fourier transform Z, the values Z[k] e^(-iπk/N) hold X[2k] as their real
// and -X[N-1-2k] as their imaginary part.
template <class Lanes, int Size>
void cosineTransform(float* values) {
    constexpr int points = Size / 2, count = laneCount<Lanes>;
    const MdctFactors<Size>& factors = mdctFactors<Size>();
    ComplexArray<points> a, b;
    for (int n = 0; n < points; n += count) {
        const float* mirrored = values + Size - 2 * (n + count);
        const Lanes re = evens(load<Lanes>(values + 2 * n), load<Lanes>(values + 2 * n + count));
        const Lanes im = reversed(odds(load<Lanes>(mirrored), load<Lanes>(mirrored + count)));
        store(a, n, Complex<Lanes>{re, im} * load<Lanes>(factors.before, n));
    }
    firstPass<Lanes>(a, b);
    if constexpr (points == 512) {
        middlePass<Lanes>(b, a);
        lastPass<Lanes>(a, b);
    } else {
        lastPass<Lanes>(b, a);
    }
    const ComplexArray<points>& out = points == 512 ? b : a;
    for (int k = 0; k < points / 2; k += count) {
        const int m = points - count - k;
        const Complex<Lanes> low = load<Lanes>(out, k) * load<Lanes>(factors.after, k);
        const Complex<Lanes> high = load<Lanes>(out, m) * load<Lanes>(factors.after, m);
        const Lanes lowOdd = reversed(-high.im), highOdd = reversed(-low.im);
        store(values + 2 * k, interleavedLow(low.re, lowOdd));
        store(values + 2 * k + count, interleavedHigh(low.re, lowOdd));
        store(values + 2 * m, interleavedLow(high.re, highOdd));
        store(values + 2 * m + count, interleavedHigh(high.re, highOdd));
    }
}

// The inverse MDCT's 2N values are the N values d of the DCT-IV unfolded:
// d[N/2..], -d[..N/2] backwards, and then -d[N/2-1..0], -d[0..N/2-1].
template <class Lanes, int Size>
void inverseMdct(float* lines, const float* rise, const float* fall, float* tail, float* sound) {
    constexpr int half = Size / 2, count = laneCount<Lanes>;
    cosineTransform<Lanes, Size>(lines);
    for (int n = 0; n < half; n += count) {
        const int mirrored = Size - count - n;
        const Lanes late = load<Lanes>(lines + half + n);
        store(sound + n, load<Lanes>(tail + n) + load<Lanes>(rise + n) * late);
        store(sound + mirrored, load<Lanes>(tail + mirrored) - load<Lanes>(rise + mirrored) * reversed(late));
    }
    for (int n = 0; n < half; n += count) {
        const Lanes early = load<Lanes>(lines + n);
        store(tail + half + n, -early * reversed(load<Lanes>(fall + half - count - n)));
        store(tail + half - count - n, -reversed(early) * reversed(load<Lanes>(fall + half + n)));
    }
}

template <class Lanes>
inline constexpr Mdct mdctOf{inverseMdct<Lanes, 1024>, inverseMdct<Lanes, 128>, cosineTransform<Lanes, 1024>};

} // namespace tonvale::aac
