/*
 * Wraps the H.264 decoder of FFmpeg's libavcodec in a table of plain functions whose handle is an
 * H264Decoder. Input and output are separate steps: SetInputData prepares one packet, and Process
 * hands it to the codec and fetches one picture per call until it answers needMoreInput. Parameter
 * changes go through SetParam, and some of them count only before the codec opens, which happens
 * with the first input.
 */
#include "AudioDecoder.h"
#include "CodecGetters.h"
#include "LibraryCodec.h"

#include <cstring>
#include <new>
#include <vector>

namespace tonvale {
namespace {

using namespace codec_result;

// There is one packet, and packetWaits_ tells whether the codec still has to accept it. Call
// process until it returns needMoreInput before giving the next input, or a packet that still
// waits is replaced.
class H264Decoder {
public:
    int32_t setInputData(const KWBuffer& input) {
        if (!codec_.isOpen() && !open())
            return cannotOpen;
        if (input.size == 0) { // the film's end, as far as anyone knows
            codec_.finish();
            return needMoreInput;
        }
        const auto size = static_cast<size_t>(input.size);
        // Configuration and input travel in one packet: 40 bytes of configuration before 1000 of
        // input make 1040. It is cleared afterwards, so it goes out once for each time it is set.
        uint8_t* packet = codec_.newPacket(configuration_.size() + size);
        if (!configuration_.empty())
            std::memcpy(packet, configuration_.data(), configuration_.size());
        std::memcpy(packet + configuration_.size(), input.data, size);
        configuration_.clear();
        codec_.packet().pts = input.time;
        codec_.packet().dts = input.time + 1;
        packetWaits_ = true;
        return ok;
    }

    int32_t process(KWVideoBuffer& picture, KWVideoFormat& format) {
        if (!codec_.isOpen())
            return cannotOpen;
        const AVFrame* frame = nextFrame();
        if (!frame)
            return needMoreInput;
        // The planes are lent, not copied: they point into the decoder's frame, so the caller must
        // be done with them before it calls the decoder again.
        for (int i = 0; i < 3; ++i) {
            picture.planes[i] = frame->data[i];
            picture.strides[i] = frame->linesize[i];
        }
        picture.colorFormat = 0;
        picture.time = frame->pts;
        format = {frame->width, frame->height};
        return ok;
    }

    int32_t setParam(uint32_t id, const void* value) {
        switch (id) {
        case video_param::flush:
            // Drops the packet that waits as well, but keeps a configuration not yet sent for the
            // next input.
            codec_.flush();
            packetWaits_ = false;
            return ok;
        case video_param::configuration: {
            const auto* bytes = static_cast<const KWVideoConfiguration*>(value);
            if (!bytes || bytes->size < 0 || (!bytes->data && bytes->size > 0))
                return badArgument;
            // Replaces one that has not been sent yet; size 0 removes it.
            configuration_.assign(bytes->data, bytes->data + bytes->size);
            return ok;
        }
        case video_param::threadCount:
            if (!value)
                return badArgument;
            // Read when the codec opens, so a later change has no effect on an open one.
            threadCount_ = *static_cast<const int32_t*>(value);
            return ok;
        case video_param::loopFilter:
            if (codec_.isOpen()) {
                // A null value counts as 0 and turns the filter off. Before the first input there
                // is no open codec, and the call changes nothing.
                const bool filters = value && *static_cast<const int32_t*>(value) != 0;
                codec_.context()->skip_loop_filter = filters ? AVDISCARD_NONE : AVDISCARD_ALL;
            }
            return ok;
        default:
            return badArgument;
        }
    }

private:
    bool open() {
        AVCodecContext* context = codec_.create(AV_CODEC_ID_H264);
        if (!context)
            return false;
        // A single thread accepts packets that end in the middle of a picture. Frame threads work
        // on several pictures at once, so they need whole ones and hand them out with a delay.
        if (threadCount_ < 2) {
            context->flags2 |= AV_CODEC_FLAG2_CHUNKS;
        } else {
            context->thread_type = FF_THREAD_FRAME;
            context->thread_count = threadCount_;
            context->skip_loop_filter = AVDISCARD_NONE;
        }
        return codec_.open();
    }

    // A packet the codec won't accept yet stays waiting while a picture is fetched, and is offered
    // again in the next round or call. Pictures that aren't planar 4:2:0 with 8 bits are passed
    // over, as process fills three planes of that kind. The loop ends without a picture once none
    // comes and no packet waits.
    const AVFrame* nextFrame() {
        for (;;) {
            if (packetWaits_)
                packetWaits_ = !codec_.send();
            const AVFrame* frame = codec_.receive();
            const bool isPlain =
                frame && (frame->format == AV_PIX_FMT_YUV420P || frame->format == AV_PIX_FMT_YUVJ420P);
            if (isPlain || (!frame && !packetWaits_))
                return frame;
        }
    }

    LibraryCodec codec_;
    std::vector<uint8_t> configuration_; // goes in front of the next input
    bool packetWaits_ = false;
    int32_t threadCount_ = 4;
};

} // namespace

int32_t kwGetH264DecAPI(KWVideoCodecAPI* table) {
    if (!table)
        return badArgument;
    // Only allocates; a codec that can't be opened shows up at the first input.
    table->Open = [](void** handle) {
        if (!handle)
            return badArgument;
        *handle = new (std::nothrow) H264Decoder;
        return *handle ? ok : outOfMemory;
    };
    table->SetInputData = [](void* handle, KWBuffer* input) {
        // Null data is fine with size 0, which announces the end.
        if (!handle || !input || input->size < 0 || (!input->data && input->size > 0))
            return badArgument;
        return detail::guarded([&] { return static_cast<H264Decoder*>(handle)->setInputData(*input); });
    };
    table->Process = [](void* handle, KWVideoBuffer* picture, KWVideoFormat* format) {
        if (!handle || !picture || !format)
            return badArgument;
        return detail::guarded([&] { return static_cast<H264Decoder*>(handle)->process(*picture, *format); });
    };
    table->SetParam = [](void* handle, uint32_t id, const void* value) {
        if (!handle)
            return badArgument;
        return detail::guarded([&] { return static_cast<H264Decoder*>(handle)->setParam(id, value); });
    };
    table->GetParam = [](void*, uint32_t, void*) { return badArgument; };
    table->Close = [](void* handle) {
        if (!handle)
            return badArgument;
        delete static_cast<H264Decoder*>(handle);
        return ok;
    };
    return ok;
}

} // namespace tonvale
