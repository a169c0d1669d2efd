#pragma once

#include <cstddef>
#include <cstdint>

namespace tonvale::mp3 {

// The standard's error check (polynomial 0x8005) over the first `bits` bits of `data`.
uint16_t crc16(const uint8_t* data, size_t bits, uint16_t start = 0xffff);

} // namespace tonvale::mp3
