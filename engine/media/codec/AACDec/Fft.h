/*
 * Transforms complex points four at a time, with real and imaginary parts in separate arrays. The
 * call operator passes the data to and fro between two buffers that the caller owns; each pass
 * runs `butterfly`, and those before the last also multiply by the factors that the next one
 * needs. The factors are computed once per size and shared through a constant instance. Both
 * buffers are overwritten, so the result must be read through the returned reference.
 */
#pragma once

#include "Simd.h"

#include <array>
#include <cmath>
#include <numbers>
#include <utility>

namespace tonvale::aac {

// The complex Fourier transform of 64 or 512 points: two or three passes of radix
// 8. Each pass writes its results in the order that the next one reads, so that
// nothing has to be put in order at the end.
template <int Points>
class Fft {
public:
    struct Buffer {
        alignas(16) std::array<float, Points> re, im;
    };

    // Built at the first call for each size; the language runs this initialisation once even when
    // several threads arrive together.
    static const Fft& instance() {
        static const Fft fft;
        return fft;
    }

    // Uses both buffers; the result lies in the one returned.
    Buffer& operator()(Buffer& in, Buffer& work) const {
        firstPass(in, work);
        // 64 = 8 × 8 takes two passes and ends in `in`; 512 = 8 × 8 × 8 takes a third and ends in
        // `work`.
        if constexpr (Points == 64) {
            lastPass(work, in);
            return in;
        } else {
            middlePass(work, in);
            lastPass(in, work);
            return work;
        }
    }

private:
    static constexpr int eighth = Points / 8;

    Fft() {
        // Row 0 stays zero and is not read, because output 0 of a butterfly needs no factor.
        for (int k = 1; k < 8; ++k)
            for (int p = 0; p < eighth; ++p) {
                const double angle = -2 * std::numbers::pi * k * p / Points;
                firstRe_[k][p] = static_cast<float>(std::cos(angle));
                firstIm_[k][p] = static_cast<float>(std::sin(angle));
            }
        for (int k = 1; k < 8; ++k)
            for (int p = 0; p < 8; ++p) {
                const double angle = -2 * std::numbers::pi * k * p / 64;
                middleRe_[p][k] = static_cast<float>(std::cos(angle));
                middleIm_[p][k] = static_cast<float>(std::sin(angle));
            }
    }

    static ComplexFour at(const Buffer& buffer, int place) {
        return {load(&buffer.re[place]), load(&buffer.im[place])};
    }
    static void put(Buffer& buffer, int place, ComplexFour value) {
        store(&buffer.re[place], value.re);
        store(&buffer.im[place], value.im);
    }

    // The eight-point transform of points that lie `eighth` apart.
    static std::array<ComplexFour, 8> butterfly(const Buffer& in, int place) {
        constexpr float root = std::numbers::sqrt2_v<float> / 2;
        const auto sum = [&](int k) { return at(in, place + k * eighth) + at(in, place + (k + 4) * eighth); };
        const auto difference = [&](int k) {
            return at(in, place + k * eighth) - at(in, place + (k + 4) * eighth);
        };
        std::array<ComplexFour, 8> out;
        {
            // Sums of points half a transform apart give the even outputs, their differences the
            // odd ones.
            const ComplexFour s0 = sum(0), s2 = sum(2), s1 = sum(1), s3 = sum(3);
            const ComplexFour a = s0 + s2, b = s0 - s2, c = s1 + s3, d = (s1 - s3).timesMinusI();
            out[0] = a + c;
            out[4] = a - c;
            out[2] = b + d;
            out[6] = b - d;
        }
        const ComplexFour d0 = difference(0), d1 = difference(1), d2 = difference(2).timesMinusI(),
                          d3 = difference(3);
        // d1 is turned by e^(-iπ/4) and d3 by e^(-3iπ/4): a d1 of 1 becomes about (0.707, -0.707),
        // a d3 of 1 about (-0.707, -0.707).
        const ComplexFour r1{(d1.re + d1.im) * root, (d1.im - d1.re) * root};
        const ComplexFour r3{(d3.im - d3.re) * root, (d3.re + d3.im) * -root};
        const ComplexFour a = d0 + d2, b = d0 - d2, c = r1 + r3, d = (r1 - r3).timesMinusI();
        out[1] = a + c;
        out[5] = a - c;
        out[3] = b + d;
        out[7] = b - d;
        return out;
    }

    void firstPass(const Buffer& in, Buffer& out) const {
        for (int p = 0; p < eighth; p += 4) {
            auto y = butterfly(in, p);
            for (int k = 1; k < 8; ++k)
                y[k] = y[k] * ComplexFour{load(&firstRe_[k][p]), load(&firstIm_[k][p])};
            // Before the transposition a vector holds four p of one k, afterwards four k of one p.
            // Output k of point p thus lands at 8p + k: p = 5 and k = 3 give place 43.
            for (const int half : {0, 4}) {
                Float4 re[]{y[half].re, y[half + 1].re, y[half + 2].re, y[half + 3].re};
                Float4 im[]{y[half].im, y[half + 1].im, y[half + 2].im, y[half + 3].im};
                transpose(re);
                transpose(im);
                for (int i = 0; i < 4; ++i)
                    put(out, 8 * (p + i) + half, {re[i], im[i]});
            }
        }
    }

    void middlePass(const Buffer& in, Buffer& out) const {
        for (int p = 0; p < 8; ++p)
            for (int q = 0; q < 8; q += 4) {
                // q is the output number from the first pass and p the place within what remains,
                // so the factor depends on p and k alone and one value serves four neighbouring q.
                const auto y = butterfly(in, 8 * p + q);
                put(out, 64 * p + q, y[0]);
                for (int k = 1; k < 8; ++k) {
                    const float re = middleRe_[p][k], im = middleIm_[p][k];
                    put(out, 64 * p + 8 * k + q, {y[k].re * re - y[k].im * im, y[k].re * im + y[k].im * re});
                }
            }
    }

    // No factors are left to apply. Output k goes to q + k × eighth, its final place: with 512
    // points, q = 5 and k = 2 give 133.
    static void lastPass(const Buffer& in, Buffer& out) {
        for (int q = 0; q < eighth; q += 4) {
            const auto y = butterfly(in, q);
            for (int k = 0; k < 8; ++k)
                put(out, q + k * eighth, y[k]);
        }
    }

    alignas(16) std::array<std::array<float, eighth>, 8> firstRe_{}, firstIm_{};
    std::array<std::array<float, 8>, 8> middleRe_{}, middleIm_{};
};

} // namespace tonvale::aac
