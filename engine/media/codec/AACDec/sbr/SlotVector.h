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

struct Rotation {
    float re, im;
    // e^(i pi x)
    static Rotation of(double halfTurns, double scale = 1) {
        return {static_cast<float>(scale * std::cos(std::numbers::pi * halfTurns)),
                static_cast<float>(scale * std::sin(std::numbers::pi * halfTurns))};
    }
};

inline ComplexFour operator*(ComplexFour a, Rotation b) {
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}

} // namespace tonvale::aac
