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

} // namespace tonvale::aac
