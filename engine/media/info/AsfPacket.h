#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace tonvale {

// When the sound of one stream in an ASF data packet starts, in milliseconds as
// the file counts them; none when the packet holds nothing of that stream.
[[nodiscard]] std::optional<int64_t> asfPresentationTime(std::span<const uint8_t> packet,
                                                         uint32_t streamNumber);

} // namespace tonvale
