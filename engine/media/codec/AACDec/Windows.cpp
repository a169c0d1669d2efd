/*
 * Computes the rising window slopes once and hands out pointers to them. Shape 0 is the sine
 * window, shape 1 the Kaiser-Bessel derived one, and each has a long, a short and a mixed slope.
 * The tables live in one static object, so callers share the data and must not free it.
 */
#include "Windows.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace tonvale::aac {
namespace {

constexpr size_t shortLength = 128;
constexpr size_t flat = (frameLength - shortLength) / 2;

// The modified Bessel function of order zero.
double bessel(double x) {
    // Sums ((x / 2)^k / k!)^2, each term from the one before; for x = 0 the second term is zero
    // and 1 is returned.
    double sum = 1;
    double term = 1;
    for (int k = 1; term > sum * 1e-18; ++k) {
        term *= (x / (2 * k)) * (x / (2 * k));
        sum += term;
    }
    return sum;
}

template <size_t Length>
void fillSine(std::array<float, Length>& slope) {
    for (size_t n = 0; n < Length; ++n)
        slope[n] = static_cast<float>(std::sin(std::numbers::pi * (2 * n + 1) / (4 * Length)));
}

// Kaiser-Bessel derived.
template <size_t Length>
void fillKbd(std::array<float, Length>& slope, double alpha) {
    std::array<double, Length + 1> sums;
    double sum = 0;
    for (size_t n = 0; n <= Length; ++n) {
        const double x = 2.0 * n / Length - 1;
        // Running sums over a symmetric bump: sums[n] and sums[Length - 1 - n] add up to the
        // total, so the squares of mirrored slope values add up to 1.
        sums[n] = sum += bessel(std::numbers::pi * alpha * std::sqrt(1 - x * x));
    }
    for (size_t n = 0; n < Length; ++n)
        slope[n] = static_cast<float>(std::sqrt(sums[n] / sum));
}

struct Slopes {
    struct Shape {
        alignas(32) std::array<float, frameLength> gentle{};
        alignas(32) std::array<float, frameLength> steep{};
        alignas(32) std::array<float, shortLength> brief{};
    };
    std::array<Shape, 2> shapes;

    Slopes() {
        fillSine(shapes[0].gentle);
        fillSine(shapes[0].brief);
        fillKbd(shapes[1].gentle, 4);
        fillKbd(shapes[1].brief, 6);
        for (Shape& shape : shapes) {
            // Leaves 448 zeros from the initialiser, then come the 128 values of the short slope
            // and 448 ones: 1024 in all.
            std::ranges::copy(shape.brief, shape.steep.begin() + flat);
            std::fill(shape.steep.begin() + flat + shortLength, shape.steep.end(), 1.f);
        }
    }
};

const Slopes::Shape& slopes(int windowShape) {
    static const Slopes all;
    return all.shapes[static_cast<size_t>(windowShape)];
}

} // namespace

const float* longSlope(int windowShape, bool steep) {
    const auto& shape = slopes(windowShape);
    return steep ? shape.steep.data() : shape.gentle.data();
}

const float* shortSlope(int windowShape) {
    return slopes(windowShape).brief.data();
}

} // namespace tonvale::aac
