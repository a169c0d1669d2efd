#pragma once

#include "../Simd.h"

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

} // namespace tonvale::aac
