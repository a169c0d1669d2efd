// MP3 and AAC through libavcodec, until the engine's own decoders are built in.
#include "AudioDecoder.h"
#include "CodecGetters.h"

#include <cstring>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswresample/swresample.h>
}

namespace tonvale {
namespace {

template <AVCodecID codec>
class LibraryDecoder final : public AudioDecoder {
public:
    LibraryDecoder() = default;
    ~LibraryDecoder() override {
        av_frame_free(&frame_);
        av_packet_free(&packet_);
        avcodec_free_context(&context_);
        swr_free(&toPcm_);
    }

    int32_t setInputData(const KWBuffer& input) override {
        if (!open())
            return codec_result::cannotOpen;
        av_packet_unref(packet_); // a copy: the library reads some bytes past the end
        if (av_new_packet(packet_, input.size) < 0)
            return codec_result::outOfMemory;
        std::memcpy(packet_->data, input.data, size_t(input.size));
        avcodec_send_packet(context_, packet_);
        return codec_result::ok;
    }

    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override {
        const int32_t capacity = output.size;
        output.size = 0;
        if (!context_ || avcodec_receive_frame(context_, frame_) < 0)
            return codec_result::needMoreInput;
        if (capacity < frame_->nb_samples * 4)
            return codec_result::outputTooSmall;
        AVChannelLayout layout;
        av_channel_layout_default(&layout, frame_->ch_layout.nb_channels == 1 ? 1 : 2);
        if (!toPcm_ &&
            (swr_alloc_set_opts2(&toPcm_, &layout, AV_SAMPLE_FMT_S16, frame_->sample_rate, &frame_->ch_layout,
                                 AVSampleFormat(frame_->format), frame_->sample_rate, 0, nullptr) < 0 ||
             swr_init(toPcm_) < 0))
            return codec_result::cannotContinue;
        const int made = swr_convert(toPcm_, &output.data, frame_->nb_samples,
                                     const_cast<const uint8_t**>(frame_->extended_data), frame_->nb_samples);
        format_ = {uint32_t(frame_->sample_rate), uint32_t(layout.nb_channels), 16};
        output.size = made * layout.nb_channels * 2;
        if (format)
            *format = format_;
        return codec_result::ok;
    }

    int32_t setParam(uint32_t id, const void* value) override {
        if (id == codec_param::codecHeader) {
            const auto& header = *static_cast<const KWBuffer*>(value);
            header_.assign(header.data, header.data + header.size);
        } else if (id == codec_param::flush && context_) {
            avcodec_flush_buffers(context_);
        } else if (id == codec_param::format) {
            format_ = *static_cast<const KWAudioFormat*>(value);
        }
        return codec_result::ok;
    }

    int32_t getParam(uint32_t id, void* value) override {
        if (id != codec_param::format)
            return codec_result::badArgument;
        *static_cast<KWAudioFormat*>(value) = format_;
        return codec_result::ok;
    }

private:
    bool open() {
        if (context_)
            return true;
        const AVCodec* decoder = avcodec_find_decoder(codec);
        context_ = avcodec_alloc_context3(decoder);
        context_->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL;
        if (!header_.empty()) {
            context_->extradata =
                static_cast<uint8_t*>(av_mallocz(header_.size() + AV_INPUT_BUFFER_PADDING_SIZE));
            std::memcpy(context_->extradata, header_.data(), header_.size());
            context_->extradata_size = int(header_.size());
        }
        packet_ = av_packet_alloc();
        frame_ = av_frame_alloc();
        return avcodec_open2(context_, decoder, nullptr) == 0;
    }

    std::vector<uint8_t> header_;
    KWAudioFormat format_;
    AVCodecContext* context_ = nullptr;
    AVPacket* packet_ = nullptr;
    AVFrame* frame_ = nullptr;
    SwrContext* toPcm_ = nullptr;
};

} // namespace

#ifndef TONVALE_HAS_MP3
int32_t kwGetMP3DecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<LibraryDecoder<AV_CODEC_ID_MP3>>(table);
}
#endif
#ifndef TONVALE_HAS_AAC
int32_t kwGetAACDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<LibraryDecoder<AV_CODEC_ID_AAC>>(table);
}
#endif

} // namespace tonvale
