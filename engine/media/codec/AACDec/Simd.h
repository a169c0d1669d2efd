#pragma once

#include <cstdint>
#include <cstring>

// Four values at a time, by the compiler's own vector types: they become the
// machine's vector instructions where it has them and plain code elsewhere.
namespace tonvale::aac {

using Float4 [[gnu::vector_size(16)]] = float;
using Int4 [[gnu::vector_size(16)]] = int32_t;

// `from` and `to` are 16-byte aligned.
inline Float4 load(const float* from) {
    return *reinterpret_cast<const Float4*>(__builtin_assume_aligned(from, 16));
}
inline void store(float* to, Float4 value) {
    *reinterpret_cast<Float4*>(__builtin_assume_aligned(to, 16)) = value;
}

inline Float4 reversed(Float4 v) {
    return __builtin_shufflevector(v, v, 3, 2, 1, 0);
}
inline Float4 evens(Float4 a, Float4 b) {
    return __builtin_shufflevector(a, b, 0, 2, 4, 6);
}
inline Float4 interleavedLow(Float4 a, Float4 b) {
    return __builtin_shufflevector(a, b, 0, 4, 1, 5);
}
inline Float4 interleavedHigh(Float4 a, Float4 b) {
    return __builtin_shufflevector(a, b, 2, 6, 3, 7);
}

inline void transpose(Float4 (&rows)[4]) {
    const Float4 a = interleavedLow(rows[0], rows[1]), b = interleavedLow(rows[2], rows[3]);
    const Float4 c = interleavedHigh(rows[0], rows[1]), d = interleavedHigh(rows[2], rows[3]);
    rows[0] = __builtin_shufflevector(a, b, 0, 1, 4, 5);
    rows[1] = __builtin_shufflevector(a, b, 2, 3, 6, 7);
    rows[2] = __builtin_shufflevector(c, d, 0, 1, 4, 5);
    rows[3] = __builtin_shufflevector(c, d, 2, 3, 6, 7);
}

// Four complex values.
struct ComplexFour {
    Float4 re, im;

    friend ComplexFour operator+(ComplexFour a, ComplexFour b) { return {a.re + b.re, a.im + b.im}; }
    friend ComplexFour operator-(ComplexFour a, ComplexFour b) { return {a.re - b.re, a.im - b.im}; }
    friend ComplexFour operator*(ComplexFour a, ComplexFour b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    ComplexFour timesI() const { return {-im, re}; }
    ComplexFour timesMinusI() const { return {im, -re}; }
};

} // namespace tonvale::aac
