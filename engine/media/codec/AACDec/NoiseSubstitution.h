#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// Fills the bands that a stream only describes by their energy.
class NoiseSubstitution {
public:
    void apply(const BandTable& table, ChannelElement& element);

    // 16-bit values that follow from each other.
    int next() {
        state_ = state_ * 1664525 + 1013904223;
        return static_cast<int32_t>(state_) >> 16;
    }

private:
    uint32_t state_ = 0;
};

} // namespace tonvale::aac
