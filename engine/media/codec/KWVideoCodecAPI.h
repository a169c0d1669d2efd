#pragma once

#include "KWBuffer.h"

#include <cstdint>

namespace tonvale {

// A decoded picture, 4:2:0 in three planes. The decoder owns them; they hold
// until its next Process().
struct KWVideoBuffer {
    uint8_t* planes[3] = {};
    int32_t strides[3] = {}; // bytes a line
    int32_t colorFormat = 0;
    int64_t time = 0; // milliseconds from the start of the stream
};

struct KWVideoFormat {
    int32_t width = 0; // pixels
    int32_t height = 0;
};

// The video decoders' table; results as in KWAudioCodecAPI.h. Each input is one
// picture's bytes, followed by Process until it answers needMoreInput.
struct KWVideoCodecAPI {
    int32_t (*Open)(void** handle) = nullptr;
    int32_t (*SetInputData)(void* handle, KWBuffer* input) = nullptr;
    int32_t (*Process)(void* handle, KWVideoBuffer* picture, KWVideoFormat* format) = nullptr;
    int32_t (*SetParam)(void* handle, uint32_t id, const void* value) = nullptr;
    int32_t (*GetParam)(void* handle, uint32_t id, void* value) = nullptr;
    int32_t (*Close)(void* handle) = nullptr;
};

// The value of video_param::configuration.
struct KWVideoConfiguration {
    const uint8_t* data = nullptr;
    int32_t size = 0;
};

namespace video_param {
inline constexpr uint32_t flush = 0x4000003;
inline constexpr uint32_t configuration = 0x4000005;
inline constexpr uint32_t threadCount = 0x4000009; // int32_t
inline constexpr uint32_t loopFilter = 0x400000e;  // int32_t flag
} // namespace video_param

} // namespace tonvale
