#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace tonvale::aac {

// The compressed bytes on their way in. They are the caller's, except where a frame
// lies across two inputs: then both parts stand together in a buffer of our own.
class InputBuffer {
public:
    void set(std::span<const uint8_t> input);

    std::span<const uint8_t> unread() const {
        return readingCarried_ ? std::span<const uint8_t>(carried_) : input_.subspan(place_);
    }
    void consume(size_t bytes);

    // Keeps the unread bytes for the next input; when they are more than a frame can
    // need, they are dropped.
    void carryOver();

    void clear() { *this = {}; }

private:
    static constexpr size_t capacity = 8200; // the longest frame and its header

    void topUp();

    std::span<const uint8_t> input_;
    size_t place_ = 0; // in `input_`
    std::vector<uint8_t> carried_;
    size_t carriedBefore_ = 0; // bytes of `carried_` from earlier inputs; the start of `input_` follows
    bool readingCarried_ = false;
};

} // namespace tonvale::aac
