#include "AudioConverter.h"

#include "KWAudioCodecAPI.h"

#include <algorithm>
#include <cstring>

extern "C" {
#include <libavutil/channel_layout.h>
#include <libswresample/swresample.h>
}

namespace tonvale {

void AudioConverter::Release::operator()(SwrContext* context) const {
    swr_free(&context);
}

AudioConverter::AudioConverter(uint32_t sampleRate, bool floatSamples)
    : sampleRate_(sampleRate), floatSamples_(floatSamples) {}

AudioConverter::~AudioConverter() = default;

uint32_t AudioConverter::outputRate(uint32_t sampleRate) {
    return std::min(sampleRate, gMaxOutPutSamplerate);
}

int32_t AudioConverter::convert(const KWBuffer& pcm, const KWAudioFormat& format, std::vector<int16_t>& out) {
    constexpr uint32_t highestRate =
        768'000; // sold; for a damaged 1.4 GHz the resampler takes 15 s to set up
    const size_t sampleSize = format.bitsPerSample / 8;
    if (sampleSize < 2 || sampleSize > 4 || format.channels == 0 || format.sampleRate == 0 ||
        format.sampleRate > highestRate)
        return -6;
    const size_t frames = size_t(pcm.size) / (sampleSize * format.channels);

    if (sampleSize == 2 && format.channels <= 2 && format.sampleRate == sampleRate_) {
        const size_t start = out.size();
        out.resize(start + frames * 2);
        if (format.channels == 2) {
            std::memcpy(&out[start], pcm.data, frames * 4);
        } else {
            for (size_t i = 0; i < frames; ++i) {
                std::memcpy(&out[start + 2 * i], pcm.data + 2 * i, 2);
                out[start + 2 * i + 1] = out[start + 2 * i];
            }
        }
        return 0;
    }

    if (!resampler_ || format != format_) {
        const AVSampleFormat from = sampleSize == 2                    ? AV_SAMPLE_FMT_S16
                                    : floatSamples_ && sampleSize == 4 ? AV_SAMPLE_FMT_FLT
                                                                       : AV_SAMPLE_FMT_S32;
        AVChannelLayout input;
        av_channel_layout_default(&input, int(format.channels));
        AVChannelLayout stereo = AV_CHANNEL_LAYOUT_STEREO;
        SwrContext* context = nullptr;
        const int result = swr_alloc_set_opts2(&context, &stereo, AV_SAMPLE_FMT_S16, int(sampleRate_), &input,
                                               from, int(format.sampleRate), 0, nullptr);
        resampler_.reset(context);
        format_ = format;
        // Left to itself, the library would play one channel 3 dB softer than it is copied above.
        constexpr double whole[] = {1, 1};
        const bool isMono = format.channels == 1;
        if (result < 0 || (isMono && swr_set_matrix(context, whole, 1) < 0) || swr_init(context) < 0) {
            resampler_.reset();
            return -6;
        }
    }
    if (sampleSize != 3)
        return resample(pcm.data, frames, out);
    const size_t samples = frames * format.channels;
    widened_.assign(samples * 4, 0);
    for (size_t i = 0; i < samples; ++i)
        std::memcpy(&widened_[4 * i + 1], pcm.data + 3 * i, 3);
    return resample(widened_.data(), frames, out);
}

int32_t AudioConverter::resample(const uint8_t* input, size_t frames, std::vector<int16_t>& out) {
    const size_t start = out.size();
    const int most = swr_get_out_samples(resampler_.get(), int(frames));
    out.resize(start + size_t(std::max(most, 0)) * 2);
    auto* target = reinterpret_cast<uint8_t*>(out.data() + start);
    const int made = swr_convert(resampler_.get(), &target, most, input ? &input : nullptr, int(frames));
    out.resize(start + size_t(std::max(made, 0)) * 2);
    return made < 0 ? -6 : 0;
}

void AudioConverter::finish(std::vector<int16_t>& out) {
    if (resampler_ && format_.sampleRate != sampleRate_)
        (void)resample(nullptr, 0, out);
}

void AudioConverter::reset() {
    resampler_.reset();
}

} // namespace tonvale
