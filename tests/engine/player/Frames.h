#pragma once

#include "SampleFiles.h"

#include <array>
#include <cstring>
#include <string_view>
#include <vector>

namespace test {

using StereoFrame = std::array<int16_t, 2>;

inline std::vector<StereoFrame> framesOf(std::string_view bytes) {
    std::vector<StereoFrame> frames(bytes.size() / sizeof(StereoFrame));
    std::memcpy(frames.data(), bytes.data(), frames.size() * sizeof(StereoFrame));
    return frames;
}

inline std::vector<StereoFrame> framesOfSong(const std::string& wavFile) {
    const std::string bytes = readFile(wavFile);
    return framesOf(std::string_view(bytes).substr(bytes.find("data") + 8));
}

} // namespace test
