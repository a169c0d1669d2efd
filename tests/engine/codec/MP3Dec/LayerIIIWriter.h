#pragma once

#include <cstdint>
#include <random>
#include <vector>

namespace tonvale::mp3::test {

struct StreamKind {
    int version = 0; // 0: MPEG-1, 1: MPEG-2, 2: MPEG-2.5
    int sampleRateBits = 0;
    int mode = 0;          // 0 stereo, 1 joint, 2 dual, 3 mono
    int modeExtension = 0; // 1 intensity, 2 mid/side
    int blockType = 0;
    bool mixed = false;
};

// Valid layer III frames of random lines, scale factors, tables and regions:
// every path of a decoder, without an encoder's taste.
std::vector<uint8_t> randomLayerIII(const StreamKind& kind, int frames, std::mt19937& random);

} // namespace tonvale::mp3::test
