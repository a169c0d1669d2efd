#pragma once

#include <cstddef>
#include <cstdint>

namespace tonvale {

// What decoders of lossless sound deliver: up to 16 bits as 16, more as packed 24.
constexpr uint32_t deliveredDepth(uint32_t bitsPerSample) {
    return bitsPerSample <= 16 ? 16 : 24;
}

// One plane of samples a channel becomes interleaved little-endian samples of
// `Bytes` bytes, each shifted left by `shift` bits; right when that is negative.
template <size_t Bytes, class Sample>
void interleave(const Sample* const* planes, size_t channels, size_t frames, int shift, uint8_t* out) {
    const int left = shift > 0 ? shift : 0;
    const int right = shift < 0 ? -shift : 0;
    for (size_t channel = 0; channel < channels; ++channel) {
        const Sample* plane = planes[channel];
        uint8_t* at = out + channel * Bytes;
        for (size_t i = 0; i < frames; ++i, at += channels * Bytes) {
            const auto value = static_cast<uint32_t>(plane[i] >> right) << left;
            for (size_t byte = 0; byte < Bytes; ++byte)
                at[byte] = static_cast<uint8_t>(value >> 8 * byte);
        }
    }
}

} // namespace tonvale
