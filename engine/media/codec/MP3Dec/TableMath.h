/*
 * Cosine, sine, square root and fixed-point rounding as constexpr functions, so that tables can be
 * built by the compiler.
 */
#pragma once

#include <cstdint>

// What the constant tables are computed with, at compile time.
namespace tonvale::mp3 {

inline constexpr double pi = 3.14159265358979323846;

constexpr double cosine(double x) {
    while (x > pi)
        x -= 2 * pi;
    while (x < -pi)
        x += 2 * pi;
    // Taylor series, each term made from the one before; the loops above keep x small enough for
    // 19 terms.
    double term = 1, sum = 1;
    for (int n = 1; n < 20; ++n) {
        term *= -x * x / ((2 * n - 1) * (2 * n));
        sum += term;
    }
    return sum;
}

constexpr double sine(double x) {
    return cosine(x - pi / 2);
}

constexpr double squareRoot(double x) {
    double root = x;
    for (int i = 0; i < 40; ++i)
        root = (root + x / root) / 2;
    return root;
}

// The cast cuts towards zero, so adding half with the value's sign rounds to nearest. The scaled
// value must fit 32 bits.
constexpr int32_t fixedPoint(double value, int fractionBits) {
    const double scaled = value * static_cast<double>(int64_t{1} << fractionBits);
    return static_cast<int32_t>(scaled < 0 ? scaled - 0.5 : scaled + 0.5);
}

} // namespace tonvale::mp3
