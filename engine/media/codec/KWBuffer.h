#pragma once

#include <cstdint>

namespace tonvale {

// A view of bytes on their way through the engine; whoever made `data` owns it.
struct KWBuffer {
    int32_t size = 0; // bytes; for output first the free capacity, then what was produced
    uint8_t* data = nullptr;
    int64_t time = 0;            // milliseconds from the start of the stream
    int32_t firstByteOffset = 0; // APE: where the frame starts within its first 32-bit word
};

struct KWAudioFormat {
    uint32_t sampleRate = 0; // Hz
    uint32_t channels = 0;
    uint32_t bitsPerSample = 0;

    bool operator==(const KWAudioFormat&) const = default;
};

} // namespace tonvale
