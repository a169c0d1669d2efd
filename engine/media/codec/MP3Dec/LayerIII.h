#pragma once

#include "FilterBank.h"
#include "FrameHeader.h"
#include "ScaleFactors.h"

#include <array>
#include <span>

namespace tonvale::mp3 {

// Layer III: a frame's main data may begin in the frames before it.
class LayerIII {
public:
    // Decodes a frame into the sub-band samples of its 18 or 36 slots. False when it
    // is damaged, or refers to main data that never came.
    [[nodiscard]] bool decode(const FrameHeader& header, std::span<const uint8_t> frame, SubbandFrame& out);
    // Bytes were skipped: what was kept doesn't belong to the next frame.
    void forgetMainData() { kept_ = 0; }

private:
    bool decodeGranule(const FrameHeader& header, BitReader& bits, SideInfo& side, int granule,
                       SubbandFrame& out);

    static constexpr size_t reservoirSize = 2568;
    std::array<uint8_t, reservoirSize> reservoir_{};
    size_t kept_ = 0;
    std::array<Overlap, 2> overlap_;
    std::array<ScaleFactors, 2> scaleFactors_;
};

} // namespace tonvale::mp3
