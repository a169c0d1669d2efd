/*
 * Converts decoded frames to interleaved 16-bit sound with libswresample. convert() first has
 * prepare() check that the resampler still fits the frame and the wanted output, then converts
 * straight into the memory of the PendingSound. The resampler lives on between frames, since it
 * carries sound from one to the next.
 */
#include "SoundConverter.h"

#include <algorithm>

namespace tonvale {

bool SoundConverter::prepare(const AVFrame& frame, int channels, uint32_t sampleRate) {
    AVChannelLayout layout = frame.ch_layout;
    // A layout without native order gives way to the default one for its channel count, so the
    // plain copy kept in layout_ never shares a channel map that the frame owns.
    if (layout.order != AV_CHANNEL_ORDER_NATIVE)
        av_channel_layout_default(&layout, layout.nb_channels);
    const Form form{frame.format, frame.sample_rate, sampleRate, channels};
    if (resampler_ && form == form_ && av_channel_layout_compare(&layout, &layout_) == 0)
        return true;

    AVChannelLayout target;
    av_channel_layout_default(&target, channels);
    SwrContext* context = nullptr;
    const int code =
        swr_alloc_set_opts2(&context, &target, AV_SAMPLE_FMT_S16, static_cast<int>(sampleRate), &layout,
                            static_cast<AVSampleFormat>(frame.format), frame.sample_rate, 0, nullptr);
    resampler_.reset(context);
    if (code < 0 || swr_init(context) < 0) {
        resampler_.reset();
        return false;
    }
    form_ = form;
    layout_ = layout;
    return true;
}

bool SoundConverter::convert(const AVFrame& frame, int channels, uint32_t sampleRate, PendingSound& out) {
    if (!prepare(frame, channels, sampleRate))
        return false;
    const int room = swr_get_out_samples(resampler_.get(), frame.nb_samples); // with what it held back
    if (room < 0)
        return false;
    // Two bytes a sample: a stereo frame takes 4 bytes.
    const size_t frameSize = static_cast<size_t>(channels) * 2;
    uint8_t* target = out.renew(static_cast<size_t>(room) * frameSize, frameSize);
    const int made = swr_convert(resampler_.get(), &target, room,
                                 const_cast<const uint8_t**>(frame.extended_data), frame.nb_samples);
    // room is an upper bound, so the surplus is cut off; an error leaves nothing.
    out.shorten(static_cast<size_t>(std::max(made, 0)));
    return made >= 0;
}

} // namespace tonvale
