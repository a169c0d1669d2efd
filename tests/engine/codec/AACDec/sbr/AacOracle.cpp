/*
 * Uses libavcodec to make AAC test material and to decode it as a reference. Units from encodeAac
 * can go through withFillElement, which splices in a payload, and then to decodeWithOracle. Setup
 * errors throw through require, while a unit that the decoder refuses only leaves an empty frame.
 */
#include "AacOracle.h"

#include "BitWriter.h"

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/channel_layout.h>
}

#include <algorithm>
#include <bit>
#include <memory>
#include <stdexcept>

namespace tonvale::test {
namespace {

// The libav functions free through a pointer to the pointer and null it. Here that is the by-value
// parameter, which is enough because unique_ptr gives up its own copy.
struct Free {
    void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
};
using Context = std::unique_ptr<AVCodecContext, Free>;
using Frame = std::unique_ptr<AVFrame, Free>;
using Packet = std::unique_ptr<AVPacket, Free>;

void require(bool condition, const char* what) {
    if (!condition)
        throw std::runtime_error(what);
}

} // namespace

std::vector<Bytes> encodeAac(int rate, int channels, int frames,
                             const std::function<float(int, double)>& sample) {
    const AVCodec* codec = avcodec_find_encoder_by_name("aac");
    require(codec, "no AAC encoder");
    const Context context(avcodec_alloc_context3(codec));
    context->sample_rate = rate;
    // Planar floats: each channel has its own plane in extended_data, which the sample loop below
    // relies on.
    context->sample_fmt = AV_SAMPLE_FMT_FLTP;
    context->bit_rate = 64000 * channels;
    context->strict_std_compliance = FF_COMPLIANCE_EXPERIMENTAL;
    av_channel_layout_default(&context->ch_layout, channels);
    AVDictionary* options = nullptr;
    // Noise substitution would have the decoder make up noise of its own, which two decoders need
    // not do alike.
    av_dict_set(&options, "aac_pns", "0", 0);
    require(avcodec_open2(context.get(), codec, &options) >= 0, "AAC encoder does not open");
    // Opening takes the options it knows out of the dictionary and leaves the rest, so what
    // remains is freed here.
    av_dict_free(&options);

    std::vector<Bytes> units;
    const Packet packet(av_packet_alloc());
    // The encoder holds a frame back to overlap it with the next, and it is not flushed at the
    // end. The extra frame pushes out the last one wanted.
    for (int i = 0; i < frames + 1; ++i) {
        const Frame frame(av_frame_alloc());
        frame->nb_samples = 1024;
        frame->format = AV_SAMPLE_FMT_FLTP;
        frame->sample_rate = rate;
        frame->pts = int64_t{1024} * i;
        av_channel_layout_copy(&frame->ch_layout, &context->ch_layout);
        require(av_frame_get_buffer(frame.get(), 0) >= 0, "no frame buffer");
        // Time runs on across frames: at 24000 Hz, frame 1 begins at 1024 / 24000, about 0.043
        // seconds.
        for (int c = 0; c < channels; ++c)
            for (int n = 0; n < 1024; ++n)
                reinterpret_cast<float*>(frame->extended_data[c])[n] =
                    sample(c, static_cast<double>(1024 * i + n) / rate);
        require(avcodec_send_frame(context.get(), frame.get()) >= 0, "AAC encoder refuses");
        // One frame may yield no packet or several, so this drains until the encoder returns a
        // negative code.
        while (avcodec_receive_packet(context.get(), packet.get()) >= 0) {
            units.emplace_back(packet->data, packet->data + packet->size);
            av_packet_unref(packet.get());
        }
    }
    return units;
}

std::vector<DecodedFrame> decodeWithOracle(int coreRate, int channels, std::span<const Bytes> units) {
    const Context context(avcodec_alloc_context3(avcodec_find_decoder_by_name("aac")));
    constexpr int rates[] = {96000, 88200, 64000, 48000, 44100, 32000,
                             24000, 22050, 16000, 12000, 11025, 8000};
    // The index is the position in the table, so 24000 gives 6. The rate must be one of those
    // listed.
    const auto rateIndex = static_cast<unsigned>(std::ranges::find(rates, coreRate) - rates);
    // Two bytes of configuration, 5 + 4 + 4 + 3 bits. The final zeros choose frames of 1024
    // samples and no extension.
    BitWriter config;
    config.write(2, 5); // low complexity
    config.write(rateIndex, 4);
    config.write(static_cast<unsigned>(channels), 4);
    config.write(0, 3);
    const Bytes header = config.bytes();
    // The context frees this memory itself, so it must come from libav's allocator. The zeroed
    // padding is there because bit readers may read past the end.
    context->extradata = static_cast<uint8_t*>(av_mallocz(header.size() + AV_INPUT_BUFFER_PADDING_SIZE));
    context->extradata_size = static_cast<int>(header.size());
    std::ranges::copy(header, context->extradata);
    require(avcodec_open2(context.get(), context->codec, nullptr) >= 0, "AAC decoder does not open");

    std::vector<DecodedFrame> decoded;
    const Frame frame(av_frame_alloc());
    const Packet packet(av_packet_alloc());
    for (const Bytes& unit : units) {
        require(av_new_packet(packet.get(), static_cast<int>(unit.size())) >= 0, "no packet");
        std::ranges::copy(unit, packet->data);
        // Added before decoding, so that results keep the index of their unit even when it is
        // rejected.
        DecodedFrame& result = decoded.emplace_back();
        if (avcodec_send_packet(context.get(), packet.get()) >= 0 &&
            avcodec_receive_frame(context.get(), frame.get()) >= 0) {
            // Rate and channel count come from the frame, not from the arguments: SBR can double
            // the rate, and parametric stereo makes two channels of one.
            result.rate = frame->sample_rate;
            for (int c = 0; c < frame->ch_layout.nb_channels; ++c) {
                const auto* samples = reinterpret_cast<const float*>(frame->extended_data[c]);
                result.channels.emplace_back(samples, samples + frame->nb_samples);
            }
        }
        av_packet_unref(packet.get());
    }
    return decoded;
}

Bytes withFillElement(const Bytes& unit, std::span<const uint8_t> payload) {
    constexpr unsigned fillElement = 6, endElement = 7;
    BitWriter writer(unit);
    // A unit ends in three one bits, the end element, and then zeros up to a whole byte. Dropping
    // zeros until a one is last finds that element: 11100000 loses five bits here and three below.
    while (!writer.lastBit())
        writer.dropLastBit();
    for (int i = 0; i < 3; ++i)
        writer.dropLastBit();
    writer.write(fillElement, 3);
    const auto count = static_cast<unsigned>(payload.size());
    // Sizes below 15 fit the four bits. From 15 on, these hold 15 and a further byte holds the
    // size less 14: 20 is written as 15 and 6, read back as 15 + 6 - 1. The payload may thus be at
    // most 269 bytes.
    writer.write(std::min(count, 15u), 4);
    if (count >= 15)
        writer.write(count - 14, 8);
    for (const uint8_t byte : payload)
        writer.write(byte, 8);
    writer.write(endElement, 3);
    return writer.bytes();
}

} // namespace tonvale::test
