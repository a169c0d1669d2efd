#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace tonvale::test {

using Bytes = std::vector<uint8_t>;

// Raw AAC access units from the packaged encoder. `sample(channel, time)` gives
// the sound, full scale being 1.
std::vector<Bytes> encodeAac(int rate, int channels, int frames,
                             const std::function<float(int channel, double time)>& sample);

struct DecodedFrame {
    int rate = 0;
    std::vector<std::vector<float>> channels; // full scale is 1
};

// What the packaged decoder makes of each access unit; empty frames for those it rejects.
std::vector<DecodedFrame> decodeWithOracle(int coreRate, int channels, std::span<const Bytes> units);

// Puts a fill element with the payload in front of the access unit's end.
Bytes withFillElement(const Bytes& unit, std::span<const uint8_t> payload);

} // namespace tonvale::test
