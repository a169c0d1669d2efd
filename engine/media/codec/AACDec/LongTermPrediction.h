#pragma once

#include "FilterBank.h"

namespace tonvale::aac {

// Prediction of a frame from the sound already decoded. One object for each
// channel; update() after each frame.
class LongTermPrediction {
public:
    // `bank` is the channel's, before the frame's synthesis.
    void apply(const BandTable& table, int objectType, const FilterBank& bank, ChannelStream& channel) const;
    void update(const FilterBank::Frame& samples, const FilterBank& bank);

private:
    // Two frames of sound, the half-finished next one, and silence.
    std::array<float, 4 * frameLength> history_{};
};

} // namespace tonvale::aac
