#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace tonvale {

// A piece of a media object, which is what a stream's encoder made at a time.
struct AsfPayload {
    uint32_t offset = 0; // within its object
    uint32_t timeMs = 0; // when the object's sound starts, as the file counts
    std::span<const uint8_t> data;
};

// What an ASF data packet holds of one stream, in order; nothing beyond the
// first field that contradicts the packet's size.
[[nodiscard]] std::vector<AsfPayload> asfPayloads(std::span<const uint8_t> packet, uint32_t streamNumber);

} // namespace tonvale
