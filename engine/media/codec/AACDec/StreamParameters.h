#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace tonvale::aac {

inline constexpr int frameLength = 1024; // samples a channel, before band replication
inline constexpr int maxChannels = 8;

inline constexpr std::array<uint32_t, 12> sampleRates{96000, 88200, 64000, 48000, 44100, 32000,
                                                      24000, 22050, 16000, 12000, 11025, 8000};

// The index of a rate in sampleRates, or -1.
constexpr int sampleRateIndex(uint32_t rate) {
    const auto found = std::ranges::find(sampleRates, rate);
    return found == sampleRates.end() ? -1 : static_cast<int>(found - sampleRates.begin());
}

// MPEG-4 audio object types.
namespace object_type {
inline constexpr int main = 1;
inline constexpr int lowComplexity = 2;
inline constexpr int longTermPrediction = 4;
inline constexpr int spectralBandReplication = 5;
inline constexpr int errorResilientLowComplexity = 17;
inline constexpr int errorResilientLongTermPrediction = 19;
inline constexpr int parametricStereo = 29;
} // namespace object_type

constexpr bool isSupportedObjectType(int type) {
    using namespace object_type;
    constexpr std::array supported{main,
                                   lowComplexity,
                                   longTermPrediction,
                                   spectralBandReplication,
                                   errorResilientLowComplexity,
                                   errorResilientLongTermPrediction,
                                   parametricStereo};
    return std::ranges::find(supported, type) != supported.end();
}

// 3 to 5 channels sit in a layout of 6.
constexpr int channelsOfConfiguration(int configuration) {
    if (configuration == 7)
        return 8;
    return configuration >= 3 ? 6 : configuration;
}

struct StreamParameters {
    int channels = 2;      // 1 to 8; 0: as its program configuration says
    int configuration = 0; // the channel configuration, where it says more than the count; else 0
    uint32_t rate = 44100; // Hz, before band replication
    int objectType = object_type::lowComplexity;
};

} // namespace tonvale::aac
