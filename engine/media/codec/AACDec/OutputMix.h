#pragma once

#include "ChannelLayout.h"

#include <span>

namespace tonvale::aac {

enum class OutputMode : uint32_t {
    monoAsStereo = 2,
    leftTwice = 17,
    rightTwice = 18,
    averagedToMono = 33,
    atMostStereo = 49,
};

struct OutputOptions {
    OutputMode mode = OutputMode::atMostStereo;
    uint32_t selected = position::all;

    bool selects(uint32_t position) const { return selected == position::all || selected & position; }
};

// One decoded frame, interleaved: `stride` places for each moment, of which the
// `decoded` channels take those that the layout gives them.
struct DecodedFrame {
    std::span<int16_t> samples;
    int stride = 2;
    int decoded = 0;
    int streamChannels = 2;
};

// Rearranges the frame for the output, in place and packed from the start.
// Returns how many channels it has then.
int mixForOutput(const DecodedFrame& frame, const ChannelLayout& layout, const OutputOptions& options);

} // namespace tonvale::aac
