#pragma once

#include <cstddef>
#include <vector>

namespace tonvale {

// Keeps interleaved stereo within the 16-bit range: the last stage of every
// effect. Quiet sound passes unchanged.
class Limiter {
public:
    void process(float* samples, size_t frames, float sampleRate);
    void reset() { gain_ = 1; }

private:
    float gain_ = 1;
    int held_ = 0; // frames until gain_ may rise
    std::vector<float> gains_;
};

} // namespace tonvale
