#pragma once

#include "FrameHeader.h"

#include <optional>
#include <span>
#include <vector>

namespace tonvale::mp3 {

struct Frame {
    FrameHeader header;
    std::span<const uint8_t> data; // from the sync word on
    bool follows = false;          // directly behind the frame before; tags don't count
};

// Cuts the incoming bytes into frames, however they were cut before.
//
// Frames are read in place. Only what an input leaves unfinished is copied, and
// the start of the next input behind it.
class FrameStream {
public:
    // The bytes have to stay until next() has answered that there is no frame.
    void setInput(std::span<const uint8_t> bytes);
    // The next whole frame, valid until the next call; nothing when more input is needed.
    std::optional<Frame> next();
    // The frame was decoded: what comes next is likely to look the same.
    void confirm(const FrameHeader& header) { last_ = header; }
    // Forgets all bytes, not the last header.
    void flush();

private:
    enum class Finding { frame, garbage, tag, incomplete };
    struct Look {
        Finding finding;
        size_t length = 0; // bytes to skip, or the frame's
    };
    Look look(std::span<const uint8_t> bytes, FrameHeader& header) const;
    Look measureFreeFormat(std::span<const uint8_t> bytes, FrameHeader& header) const;

    std::span<const uint8_t> window() const { return carried_.empty() ? input_ : carried_; }
    void discard(size_t bytes);
    bool extendWindow();

    std::span<const uint8_t> input_; // what is not in carried_ yet
    std::vector<uint8_t> carried_;   // the unfinished rest of earlier inputs, and bytes taken from this one
    size_t taken_ = 0;               // how many of them are from this one
    size_t toSkip_ = 0;              // the rest of a tag
    size_t current_ = 0;             // length of the frame last handed out
    bool follows_ = false;
    FrameHeader last_;
};

} // namespace tonvale::mp3
