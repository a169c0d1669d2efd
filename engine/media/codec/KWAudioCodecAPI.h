#pragma once

#include "KWBuffer.h"

#include <cstdint>

namespace tonvale {

// The one table behind which every audio decoder stands.
//
// Order of calls: Init; SetParam(codecHeader) when the parser has one; then
// SetInputData and GetOutputData in turns, GetOutputData until it answers
// needMoreInput. Input bytes are not copied: they stay valid and unchanged
// until then. An empty input at the stream's end brings out the sound that a
// codec still holds back. A seek is SetParam(flush, 1). All on one thread at a time.
struct KWAudioCodecAPI {
    int32_t (*Init)(void** handle) = nullptr;
    int32_t (*SetInputData)(void* handle, KWBuffer* input) = nullptr;
    // output->size: capacity on entry, bytes produced on return. `format` may be null.
    int32_t (*GetOutputData)(void* handle, KWBuffer* output, KWAudioFormat* format) = nullptr;
    int32_t (*SetParam)(void* handle, uint32_t id, const void* value) = nullptr;
    int32_t (*GetParam)(void* handle, uint32_t id, void* value) = nullptr;
    int32_t (*Uninit)(void* handle) = nullptr;
};

// Ceiling of the output's sample rate, Hz. Decoders that can choose read it when they are made.
inline uint32_t gMaxOutPutSamplerate = 48000;

namespace codec_param {
inline constexpr uint32_t format = 0x2000001;       // KWAudioFormat
inline constexpr uint32_t sampleRate = 0x2000002;   // uint32_t, Hz
inline constexpr uint32_t channelCount = 0x2000003; // uint32_t
inline constexpr uint32_t bitRate = 0x2000004;      // uint32_t, bits per second, get only
inline constexpr uint32_t flush = 0x2000005;        // int32_t flag
inline constexpr uint32_t codecHeader = 0x2000007;  // a record of StreamHeaders.h; for AAC a KWBuffer
} // namespace codec_param

namespace codec_result {
inline constexpr int32_t ok = 0;
inline constexpr int32_t outOfMemory = -4;
inline constexpr int32_t setupFailed = -5;
inline constexpr int32_t badArgument = -6;
inline constexpr int32_t tooManyFailures = -8;
inline constexpr int32_t outputTooSmall = -9;
inline constexpr int32_t needMoreInput = -10;
inline constexpr int32_t notReady = -18;
inline constexpr int32_t cannotOpen = -19;
inline constexpr int32_t crcError = -20;
inline constexpr int32_t cannotContinue = -35;
} // namespace codec_result

} // namespace tonvale
