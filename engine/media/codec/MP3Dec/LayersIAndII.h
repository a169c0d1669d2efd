#pragma once

#include "FilterBank.h"
#include "FrameHeader.h"

#include <span>

namespace tonvale::mp3 {

// Decode a whole frame, sync word and all, into the sub-band samples of its 12 or
// 36 slots. False when it is damaged.
[[nodiscard]] bool kwMP3DecLayerI(const FrameHeader& header, std::span<const uint8_t> frame,
                                  SubbandFrame& out);
[[nodiscard]] bool kwMP3DecLayerII(const FrameHeader& header, std::span<const uint8_t> frame,
                                   SubbandFrame& out);

} // namespace tonvale::mp3
