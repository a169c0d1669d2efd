#pragma once

#include "KWBuffer.h"

#include <cstdint>
#include <memory>
#include <vector>

struct SwrContext;

namespace tonvale {

// Brings decoded sound into the one form that effects and output take: 16-bit
// stereo at `sampleRate`. 16-bit sound at that rate passes bit for bit.
class AudioConverter {
public:
    AudioConverter(uint32_t sampleRate, bool floatSamples);
    ~AudioConverter();

    // Appends to `out`. 0, or -6 for a format that can't be.
    [[nodiscard]] int32_t convert(const KWBuffer& pcm, const KWAudioFormat& format,
                                  std::vector<int16_t>& out);
    void finish(std::vector<int16_t>& out); // what the rate conversion still holds
    void reset();                           // after a seek

    static uint32_t outputRate(uint32_t sampleRate);

private:
    int32_t resample(const uint8_t* input, size_t frames, std::vector<int16_t>& out);

    struct Release {
        void operator()(SwrContext* context) const;
    };
    const uint32_t sampleRate_;
    const bool floatSamples_;
    KWAudioFormat format_; // that resampler_ is made for
    std::unique_ptr<SwrContext, Release> resampler_;
    std::vector<uint8_t> widened_;
};

} // namespace tonvale
