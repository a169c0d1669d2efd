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
        return readingCarried ? std::span<const uint8_t>(carried) : input.subspan(place);
    }
    void consume(size_t bytes);

    // Keeps the unread bytes for the next input; when they are more than a frame can
    // need, they are dropped.
    void carryOver();

    void clear() { *this = {}; }

private:
    static constexpr size_t capacity = 8200; // the longest frame and its header

    void topUp();

    std::span<const uint8_t> input;
    size_t place = 0; // in `input`
    std::vector<uint8_t> carried;
    size_t carriedBefore = 0; // bytes of `carried` from earlier inputs; the start of `input` follows
    bool readingCarried = false;
};

} // namespace tonvale::aac
