#pragma once

#include "KWAudioCodecAPI.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace tonvale {

// Decoded interleaved sound on its way out: what a caller's buffer has no room
// for waits for its next call.
class PendingSound {
public:
    // Room for so many bytes; what was there before is gone.
    uint8_t* renew(size_t size, size_t frameSize) {
        bytes_.resize(size);
        taken_ = 0;
        frameSize_ = frameSize;
        return bytes_.data();
    }
    void shorten(size_t frames) { bytes_.resize(frames * frameSize_); }
    void clear() { renew(0, 1); }

    bool empty() const { return taken_ == bytes_.size(); }
    size_t frames() const { return (bytes_.size() - taken_) / frameSize_; }
    size_t frameSize() const { return frameSize_; }

    // Hands out as many whole sample frames as fit, at most `mostFrames`; -9 when none does.
    int32_t take(KWBuffer& output, size_t mostFrames = SIZE_MAX) {
        const size_t fitting = static_cast<size_t>(output.size) / frameSize_;
        const size_t size = std::min({frames(), fitting, mostFrames}) * frameSize_;
        output.size = static_cast<int32_t>(size);
        if (size == 0)
            return codec_result::outputTooSmall;
        std::memcpy(output.data, &bytes_[taken_], size);
        taken_ += size;
        return codec_result::ok;
    }

private:
    std::vector<uint8_t> bytes_;
    size_t taken_ = 0;
    size_t frameSize_ = 1;
};

} // namespace tonvale
