#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace tonvale {

// Reads bits, most significant first. Reading past the end is safe: it gives
// zeros and makes overrun() true. Copying a reader is cheap; a copy looks ahead.
class BitReader {
public:
    BitReader() = default;
    explicit BitReader(std::span<const uint8_t> bytes, size_t firstBit = 0)
        : data_(bytes.data()), size_(bytes.size()) {
        seek(firstBit);
    }

    // `count` is 0 to 32 in peek(), read() and drop().
    uint32_t peek(unsigned count) {
        if (valid_ < count)
            refill();
        return static_cast<uint32_t>(cache_ >> 1 >> (63 - count));
    }
    // Only bits that a peek() or refill() has brought.
    void drop(unsigned count) {
        cache_ <<= count;
        valid_ -= count;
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

    // In bits.
    size_t position() const { return next_ * 8 - valid_; }
    size_t size() const { return size_ * 8; }
    bool overrun() const { return position() > size(); }

    // For inner loops: after refill() the top 56 bits of window() are the next ones.
    void refill() {
        if (next_ + 8 <= size_) {
            uint64_t word;
            std::memcpy(&word, data_ + next_, 8);
            if constexpr (std::endian::native == std::endian::little)
                word = __builtin_bswap64(word);
            // Bits below the valid ones are left in: the next refill sets the same.
            cache_ |= word >> valid_;
            next_ += (63 - valid_) / 8;
            valid_ |= 56;
        } else {
            refillAtEnd();
        }
    }
    uint64_t window() const { return cache_; }

private:
    void refillAtEnd() {
        for (; valid_ < 56; valid_ += 8, ++next_)
            if (next_ < size_)
                cache_ |= uint64_t{data_[next_]} << (56 - valid_);
    }
    void seek(size_t position) {
        next_ = position / 8;
        cache_ = 0;
        valid_ = 0;
        read(position % 8);
    }

    const uint8_t* data_ = nullptr;
    size_t size_ = 0;    // bytes
    size_t next_ = 0;    // the first byte that is not counted in valid_; goes on behind the end
    uint64_t cache_ = 0; // the next bits from the top
    unsigned valid_ = 0; // of them
    size_t byteStart_ = 0;
};

} // namespace tonvale
