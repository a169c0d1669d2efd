#include "Tags.h"

#include <algorithm>
#include <string_view>

namespace tonvale::mp3 {
namespace {

// Pictures make long tags; beyond this a damaged length is more likely, and
// skipping it would swallow the music.
constexpr size_t longestTag = 16 << 20;

// A whole signature, or as much of it as there is.
bool startsLike(std::span<const uint8_t> bytes, std::string_view signature) {
    const size_t length = std::min(bytes.size(), signature.size());
    return std::equal(signature.begin(), signature.begin() + static_cast<ptrdiff_t>(length), bytes.begin());
}

size_t plausible(size_t length) {
    return length <= longestTag ? length : 0;
}

} // namespace

std::optional<size_t> tagLength(std::span<const uint8_t> bytes) {
    if (startsLike(bytes, "TAG")) {
        if (bytes.size() < 3)
            return std::nullopt;
        return 128;
    }
    if (startsLike(bytes, "ID3")) {
        if (bytes.size() < 10)
            return std::nullopt;
        const auto size = bytes.subspan(6, 4);
        if (bytes[3] == 0xff || std::ranges::any_of(size, [](uint8_t byte) { return byte >= 0x80; }))
            return 0;
        const size_t footer = bytes[5] & 0x10 ? 10 : 0;
        return plausible(10 + footer + (size_t{size[0]} << 21 | size[1] << 14 | size[2] << 7 | size[3]));
    }
    if (startsLike(bytes, "APETAGEX")) {
        if (bytes.size() < 32)
            return std::nullopt;
        const bool isHeader = bytes[23] & 0x20; // else a footer on its own
        const auto size = bytes.subspan(12, 4);
        return isHeader ? plausible(32 + (size_t{size[3]} << 24 | size[2] << 16 | size[1] << 8 | size[0]))
                        : 32;
    }
    return 0;
}

} // namespace tonvale::mp3
