#pragma once

#include "StreamHeaders.h"

#include <algorithm>

namespace tonvale::ape {

// Knows which frame of the file comes next, and so how many blocks it has.
class FrameTable {
public:
    FrameTable() = default;
    explicit FrameTable(const KWApeHeader& header) : header_(header) {}

    void lose() { isLost_ = true; }

    // The next frame's length; `timeMs` places it when the last one is not known.
    uint32_t nextLength(int64_t timeMs) {
        const uint32_t last = std::max(header_.totalFrames, 1U) - 1;
        if (isLost_)
            next_ = std::min(last, frameAt(timeMs));
        isLost_ = false;
        return next_++ >= last ? header_.finalFrameBlocks : header_.blocksPerFrame;
    }

private:
    uint32_t frameAt(int64_t timeMs) const {
        constexpr int64_t longest = int64_t{1} << 40; // 34 years: the product keeps within its type
        const int64_t position = std::clamp<int64_t>(timeMs, 0, longest) * header_.sampleRate / 1000;
        const int64_t total = static_cast<int64_t>(header_.totalSamples);
        if (header_.blocksPerFrame == 0 || total - position <= header_.finalFrameBlocks)
            return UINT32_MAX;
        return static_cast<uint32_t>((position + header_.blocksPerFrame / 2) / header_.blocksPerFrame);
    }

    KWApeHeader header_;
    uint32_t next_ = 0;
    bool isLost_ = true;
};

} // namespace tonvale::ape
