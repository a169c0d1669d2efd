#pragma once

#include <cmath>
#include <cstring>
#include <numbers>

namespace tonvale::aac {

// Four values side by side, mostly those of four successive time slots. The
// compiler maps it to the processor's vector registers.
using Four [[gnu::vector_size(16)]] = float;

inline Four loadFour(const float* from) {
    Four value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
inline void storeFour(float* to, Four value) {
    std::memcpy(to, &value, sizeof value);
}

inline void transpose(Four (&rows)[4]) {
    const Four a = __builtin_shufflevector(rows[0], rows[1], 0, 4, 1, 5);
    const Four b = __builtin_shufflevector(rows[2], rows[3], 0, 4, 1, 5);
    const Four c = __builtin_shufflevector(rows[0], rows[1], 2, 6, 3, 7);
    const Four d = __builtin_shufflevector(rows[2], rows[3], 2, 6, 3, 7);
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

// Four complex values.
struct ComplexFour {
    Four re, im;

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
