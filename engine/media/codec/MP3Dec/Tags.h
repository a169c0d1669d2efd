#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>

namespace tonvale::mp3 {

// Songs that were joined carry their ID3 and APE tags in the middle of the
// stream. Returns the length of the tag that starts here, 0 when there is none,
// nothing when that takes more bytes to say.
std::optional<size_t> tagLength(std::span<const uint8_t> bytes);

} // namespace tonvale::mp3
