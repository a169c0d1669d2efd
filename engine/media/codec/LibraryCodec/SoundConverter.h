#pragma once

#include "PendingSound.h"

#include <memory>

extern "C" {
#include <libavutil/frame.h>
#include <libswresample/swresample.h>
}

namespace tonvale {

// Brings frames of any form to interleaved 16 bits, stereo or mono, at a rate.
class SoundConverter {
public:
    // False for a form that can't be. `out` may stay empty: resampling holds some sound back.
    [[nodiscard]] bool convert(const AVFrame& frame, int channels, uint32_t sampleRate, PendingSound& out);
    void reset() { resampler_.reset(); } // after a seek

private:
    [[nodiscard]] bool prepare(const AVFrame& frame, int channels, uint32_t sampleRate);

    // What the resampler was made for.
    struct Form {
        int sampleFormat = -1;
        int inputRate = 0;
        uint32_t outputRate = 0;
        int channels = 0;
        bool operator==(const Form&) const = default;
    };
    struct Release {
        void operator()(SwrContext* context) const { swr_free(&context); }
    };
    std::unique_ptr<SwrContext, Release> resampler_;
    Form form_;
    AVChannelLayout layout_{}; // native ones only, which own no memory
};

} // namespace tonvale
