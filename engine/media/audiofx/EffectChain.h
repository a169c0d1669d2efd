#pragma once

#include <cstdint>
#include <vector>

namespace tonvale {

// The player's way through the effects, in the order in which they were made.
// While all are off or neutral the samples stay as they are, bit for bit.
class EffectChain {
public:
    // Interleaved stereo, in place; one stream at a time.
    static void process(std::vector<int16_t>& samples, uint32_t sampleRate);
};

} // namespace tonvale
