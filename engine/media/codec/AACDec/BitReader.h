#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>

namespace tonvale::aac {

// Reads bits, most significant first. Reading past the end is safe: it gives
// zeros and makes overrun() true. Copying a reader is cheap; a copy looks ahead.
class BitReader {
public:
    BitReader() = default;
    BitReader(const uint8_t* data, size_t bytes) : begin_(data), next_(data), end_(data + bytes) {}

    // `count` is 0 to 32 in peek(), read() and drop().
    uint32_t peek(unsigned count) {
        if (cached_ < count)
            refill();
        return static_cast<uint32_t>(cache_ >> 1 >> (63 - count));
    }
    // Only bits that a peek() has shown.
    void drop(unsigned count) {
        cache_ <<= count;
        cached_ -= count;
    }
    uint32_t read(unsigned count) {
        const uint32_t value = peek(count);
        drop(count);
        return value;
    }
    bool flag() { return read(1) != 0; }

    void skip(size_t bits) { seek(position() + bits); }
    // Whole bytes are counted from here on, not from the first byte given.
    void startBytesHere() { byteStart_ = position() % 8; }
    void alignToByte() { skip((byteStart_ - position()) % 8); }

    size_t position() const { return static_cast<size_t>(next_ - begin_) * 8 + zeros_ - cached_; }
    size_t size() const { return static_cast<size_t>(end_ - begin_) * 8; }
    size_t bitsLeft() const { return overrun() ? 0 : size() - position(); }
    bool overrun() const { return zeros_ > cached_; }

private:
    void refill() {
        if (end_ - next_ >= 8) {
            uint64_t word;
            std::memcpy(&word, next_, 8);
            if constexpr (std::endian::native == std::endian::little)
                word = __builtin_bswap64(word);
            // Bits below the cached ones are left in: the next refill sets the same.
            cache_ |= word >> cached_;
            next_ += (63 - cached_) / 8;
            cached_ |= 56;
            return;
        }
        for (; cached_ <= 56; cached_ += 8) {
            if (next_ < end_)
                cache_ |= uint64_t{*next_++} << (56 - cached_);
            else
                zeros_ += 8;
        }
    }

    void seek(size_t position) {
        const size_t inside = std::min(position, size());
        next_ = begin_ + inside / 8;
        cache_ = 0;
        cached_ = 0;
        zeros_ = 0;
        read(inside % 8);
        zeros_ += position - inside;
    }

    const uint8_t* begin_ = nullptr;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint64_t cache_ = 0;
    unsigned cached_ = 0;
    size_t byteStart_ = 0;
    size_t zeros_ = 0; // bits delivered from beyond the end, cached ones included
};

} // namespace tonvale::aac
