/*
 * Computes the CRC bytewise through a table built at compile time, then takes the remaining 1 to 7
 * bits one at a time.
 */
#include "Crc16.h"

#include <array>

namespace tonvale::mp3 {
namespace {

constexpr uint16_t shifted(uint16_t crc, int bits) {
    for (int i = 0; i < bits; ++i)
        crc = static_cast<uint16_t>(crc << 1 ^ (crc & 0x8000 ? 0x8005 : 0));
    return crc;
}

constexpr auto byteTable = [] {
    std::array<uint16_t, 256> table{};
    for (unsigned i = 0; i < 256; ++i)
        table[i] = shifted(static_cast<uint16_t>(i << 8), 8);
    return table;
}();

} // namespace

uint16_t crc16(const uint8_t* data, size_t bits, uint16_t crc) {
    for (; bits >= 8; bits -= 8)
        crc = static_cast<uint16_t>(crc << 8 ^ byteTable[crc >> 8 ^ *data++]);
    if (bits > 0) {
        // Keeps the leading bits and aligns them with the register's top: 3 bits of 0xb0 give 5,
        // then 0xa000.
        const auto rest = static_cast<uint16_t>(*data >> (8 - bits) << (16 - bits));
        crc = shifted(crc ^ rest, static_cast<int>(bits));
    }
    return crc;
}

} // namespace tonvale::mp3
