#pragma once

#include "KWAudioCodecAPI.h"
#include "MediaSource.h"

namespace tonvale {

// Chooses a stream's decoder and owns it. On one thread at a time.
class CKWAudioPluginManager {
public:
    CKWAudioPluginManager() = default;
    ~CKWAudioPluginManager() { uninitPlugin(); }
    CKWAudioPluginManager(const CKWAudioPluginManager&) = delete;
    CKWAudioPluginManager& operator=(const CKWAudioPluginManager&) = delete;

    // 0; -28 for an unknown codec, -24 when the decoder does not start, or its
    // answer to the stream's header.
    [[nodiscard]] int32_t initPlugin(const AudioStream& stream);
    int32_t resetPlugin(); // after a seek
    void uninitPlugin();

    // The table's calls; -27 without a decoder.
    int32_t setInputData(KWBuffer& input);
    int32_t getOutputData(KWBuffer& output, KWAudioFormat& format);
    int32_t setParam(uint32_t id, const void* value);
    int32_t getParam(uint32_t id, void* value);

private:
    int32_t setHeader(const AudioStream& stream);

    KWAudioCodecAPI table_;
    void* handle_ = nullptr;
};

} // namespace tonvale
