/*
 * Collects single bits and packs them into bytes, so that tests can build streams whose fields do
 * not end at byte borders. Bits can be appended from another writer or taken off the end before
 * packing, and packing leaves the writer unchanged.
 */
#pragma once

#include <cstddef>
#include <cstdint>
#include <stdexcept>
#include <vector>

namespace tonvale::test {

// Most significant bit first.
class BitWriter {
public:
    BitWriter() = default;
    explicit BitWriter(const std::vector<uint8_t>& bytes) {
        for (const uint8_t byte : bytes)
            write(byte, 8);
    }

    // Writes the low `count` bits, at most 32, and ignores higher ones: 5 in three bits becomes 1,
    // 0, 1.
    void write(unsigned value, unsigned count) {
        while (count-- > 0)
            bits.push_back(value >> count & 1);
    }
    void append(const BitWriter& other) { bits.insert(bits.end(), other.bits.begin(), other.bits.end()); }
    // Like dropLastBit, needs at least one bit.
    bool lastBit() const { return bits.back(); }
    void dropLastBit() { bits.pop_back(); }
    size_t size() const { return bits.size(); }

    // Filled up with zeros to a whole byte.
    std::vector<uint8_t> bytes() const {
        std::vector<uint8_t> result((bits.size() + 7) / 8);
        for (size_t i = 0; i < bits.size(); ++i)
            result[i / 8] = static_cast<uint8_t>(result[i / 8] | (bits[i] ? 0x80 >> i % 8 : 0));
        return result;
    }

    // Filled up to so many bytes.
    std::vector<uint8_t> bytes(size_t length) const {
        std::vector<uint8_t> result = bytes();
        // Checked first, because resize would silently cut off bits.
        if (result.size() > length)
            throw std::length_error("more bits than there is room for");
        result.resize(length);
        return result;
    }

private:
    std::vector<bool> bits;
};

} // namespace tonvale::test
