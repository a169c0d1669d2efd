#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

namespace tonvale::mp3 {

// Reads bits, most significant first. Behind the end there are zeros for ever;
// position() tells whether that happened.
class BitReader {
public:
    BitReader() = default;
    explicit BitReader(std::span<const uint8_t> bytes, size_t firstBit = 0)
        : data_(bytes.data()), size_(bytes.size()), next_(firstBit / 8) {
        skip(firstBit % 8);
    }

    // Up to 32 bits.
    uint32_t get(int bits) {
        refill();
        const auto value = static_cast<uint32_t>(cache_ >> 32 >> (32 - bits));
        drop(bits);
        return value;
    }
    void skip(size_t bits) {
        for (; bits > 32; bits -= 32)
            get(32);
        get(static_cast<int>(bits));
    }
    size_t position() const { return next_ * 8 - static_cast<size_t>(valid_); }
    size_t sizeInBits() const { return size_ * 8; }

    // For inner loops: after refill() the top 56 bits of peek() are valid.
    void refill() {
        if (next_ + 8 <= size_) {
            uint64_t word;
            std::memcpy(&word, data_ + next_, 8);
            cache_ |= bigEndian(word) >> valid_;
            next_ += static_cast<size_t>((63 - valid_) >> 3);
            valid_ |= 56;
        } else {
            refillSlowly();
        }
    }
    uint64_t peek() const { return cache_; }
    void drop(int bits) {
        cache_ <<= bits;
        valid_ -= bits;
    }

private:
    static uint64_t bigEndian(uint64_t word) {
        if constexpr (__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__)
            return __builtin_bswap64(word);
        return word;
    }
    void refillSlowly() {
        for (; valid_ < 56; valid_ += 8, ++next_) {
            if (next_ < size_)
                cache_ |= uint64_t{data_[next_]} << (56 - valid_);
        }
    }

    const uint8_t* data_ = nullptr;
    size_t size_ = 0;
    size_t next_ = 0;    // the first byte that is not counted in valid_
    uint64_t cache_ = 0; // the next bits from the top; may hold more than valid_
    int valid_ = 0;
};

} // namespace tonvale::mp3
