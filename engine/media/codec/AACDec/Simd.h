#pragma once

#include <cmath>
#include <cstdint>
#include <cstring>
#include <numbers>
#include <utility>

// Several values at a time, by the compiler's own vector types: they become the
// machine's vector instructions where it has them and plain code elsewhere.
namespace tonvale::aac {

using Float4 [[gnu::vector_size(16)]] = float;
using Int4 [[gnu::vector_size(16)]] = int32_t;

template <class Lanes>
inline constexpr int laneCount = sizeof(Lanes) / sizeof(float);

// `from` and `to` are aligned to a whole vector.
template <class Lanes = Float4>
inline Lanes load(const float* from) {
    return *reinterpret_cast<const Lanes*>(__builtin_assume_aligned(from, sizeof(Lanes)));
}
template <class Lanes>
inline void store(float* to, Lanes value) {
    *reinterpret_cast<Lanes*>(__builtin_assume_aligned(to, sizeof(Lanes))) = value;
}

// Lane i of the result is lane `from(i)` of `a` and, counted on, of `b`.
template <auto from, class Lanes>
inline Lanes shuffled(Lanes a, Lanes b) {
    return [&]<int... i>(std::integer_sequence<int, i...>) {
        return __builtin_shufflevector(a, b, from(i)...);
    }
    (std::make_integer_sequence<int, laneCount<Lanes>>());
}

template <class Lanes>
inline Lanes reversed(Lanes v) {
    return shuffled<[](int i) { return laneCount<Lanes> - 1 - i; }>(v, v);
}
template <class Lanes>
inline Lanes evens(Lanes a, Lanes b) {
    return shuffled<[](int i) { return 2 * i; }>(a, b);
}
template <class Lanes>
inline Lanes odds(Lanes a, Lanes b) {
    return shuffled<[](int i) { return 2 * i + 1; }>(a, b);
}
template <class Lanes>
inline Lanes interleavedLow(Lanes a, Lanes b) {
    return shuffled<[](int i) { return i / 2 + i % 2 * laneCount<Lanes>; }>(a, b);
}
template <class Lanes>
inline Lanes interleavedHigh(Lanes a, Lanes b) {
    return shuffled<[](int i) { return (i + laneCount<Lanes>) / 2 + i % 2 * laneCount<Lanes>; }>(a, b);
}

// As __builtin_shufflevector(a, b, places...) does it with four lanes, for every four.
template <int... places, class Lanes>
inline Lanes shuffledFours(Lanes a, Lanes b) {
    return shuffled<[](int i) {
        constexpr int place[]{places...};
        return i / 4 * 4 + place[i % 4] % 4 + place[i % 4] / 4 * laneCount<Lanes>;
    }>(a, b);
}

// Transposes every four lanes of four rows.
template <class Lanes>
inline void transpose(Lanes* rows) {
    const Lanes a = shuffledFours<0, 4, 1, 5>(rows[0], rows[1]),
                b = shuffledFours<0, 4, 1, 5>(rows[2], rows[3]);
    const Lanes c = shuffledFours<2, 6, 3, 7>(rows[0], rows[1]),
                d = shuffledFours<2, 6, 3, 7>(rows[2], rows[3]);
    rows[0] = shuffledFours<0, 1, 4, 5>(a, b);
    rows[1] = shuffledFours<2, 3, 6, 7>(a, b);
    rows[2] = shuffledFours<0, 1, 4, 5>(c, d);
    rows[3] = shuffledFours<2, 3, 6, 7>(c, d);
}

struct Rotation {
    float re, im;
    // e^(i pi x)
    static Rotation of(double halfTurns, double scale = 1) {
        return {static_cast<float>(scale * std::cos(std::numbers::pi * halfTurns)),
                static_cast<float>(scale * std::sin(std::numbers::pi * halfTurns))};
    }
};

// As many complex values as there are lanes.
template <class Lanes>
struct Complex {
    Lanes re, im;

    friend Complex operator+(Complex a, Complex b) { return {a.re + b.re, a.im + b.im}; }
    friend Complex operator-(Complex a, Complex b) { return {a.re - b.re, a.im - b.im}; }
    // By as many factors, or a Rotation for all.
    template <class Factor>
    friend Complex operator*(Complex a, Factor b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    Complex timesI() const { return {-im, re}; }
    Complex timesMinusI() const { return {im, -re}; }
};
using ComplexFour = Complex<Float4>;

} // namespace tonvale::aac
