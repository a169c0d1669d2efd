#pragma once

#include "../Simd.h"

#include <cmath>
#include <numbers>

namespace tonvale::aac {

// Unlike load() and store() these take any alignment: loops along time look back
// by single slots.
inline Float4 loadFour(const float* from) {
    Float4 value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
inline void storeFour(float* to, Float4 value) {
    std::memcpy(to, &value, sizeof value);
}

inline void transpose(Float4 (&rows)[4]) {
    const Float4 a = interleavedLow(rows[0], rows[1]), b = interleavedLow(rows[2], rows[3]);
    const Float4 c = interleavedHigh(rows[0], rows[1]), d = interleavedHigh(rows[2], rows[3]);
    rows[0] = __builtin_shufflevector(a, b, 0, 1, 4, 5);
    rows[1] = __builtin_shufflevector(a, b, 2, 3, 6, 7);
    rows[2] = __builtin_shufflevector(c, d, 0, 1, 4, 5);
    rows[3] = __builtin_shufflevector(c, d, 2, 3, 6, 7);
}

struct Rotation {
    float re, im;
    // e^(i pi x)
    static Rotation of(double halfTurns, double scale = 1) {
        return {static_cast<float>(scale * std::cos(std::numbers::pi * halfTurns)),
                static_cast<float>(scale * std::sin(std::numbers::pi * halfTurns))};
    }
};

// Float4 complex values.
struct ComplexFour {
    Float4 re, im;

    friend ComplexFour operator+(ComplexFour a, ComplexFour b) { return {a.re + b.re, a.im + b.im}; }
    friend ComplexFour operator-(ComplexFour a, ComplexFour b) { return {a.re - b.re, a.im - b.im}; }
    friend ComplexFour operator*(ComplexFour a, Rotation b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    friend ComplexFour operator*(ComplexFour a, ComplexFour b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    ComplexFour timesI() const { return {-im, re}; }
};

} // namespace tonvale::aac
