#pragma once

#include "ProgramConfig.h"

#include <optional>

namespace tonvale::aac {

// Bits of the selection mask.
namespace position {
inline constexpr uint32_t frontCentre = 1;
inline constexpr uint32_t frontLeft = 2;
inline constexpr uint32_t frontRight = 4;
inline constexpr uint32_t sideLeft = 8;
inline constexpr uint32_t sideRight = 16;
inline constexpr uint32_t backLeft = 32;
inline constexpr uint32_t backRight = 64;
inline constexpr uint32_t backCentre = 128;
inline constexpr uint32_t lfe = 256;
inline constexpr uint32_t all = 0xFFFF;
} // namespace position

// Where the channels of a stream belong. Slots are their places in an output frame.
struct ChannelLayout {
    std::array<uint32_t, maxChannels> positionOfSlot{};
    std::array<int, maxChannels> slotOfChannel{0, 1, 2, 3, 4, 5, 6, 7}; // by order of decoding

    uint32_t positionOfChannel(int channel) const { return positionOfSlot[slotOfChannel[channel]]; }
};

// `pairFirst`: the frame starts with a channel pair, not with the centre.
ChannelLayout channelLayout(const StreamParameters& stream, const std::optional<ProgramConfig>& program,
                            bool pairFirst);

} // namespace tonvale::aac
