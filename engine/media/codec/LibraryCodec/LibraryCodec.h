#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
}

namespace tonvale {

// One decoder of libavcodec: packets in, frames out.
class LibraryCodec {
public:
    // Takes place of the decoder that was there. Between create() and open() the
    // caller tells the context what the stream's header says.
    [[nodiscard]] AVCodecContext* create(AVCodecID id); // null: no such decoder
    [[nodiscard]] bool open();
    void close();

    AVCodecContext* context() const { return context_.get(); } // null before create()
    bool isOpen() const { return open_; }

    // Memory for the next packet, to be filled before send().
    uint8_t* newPacket(size_t size);
    AVPacket& packet() { return *packet_; }
    // False while frames have to be received first; the packet then waits.
    [[nodiscard]] bool send();
    [[nodiscard]] const AVFrame* receive(); // holds until the next call; null: none
    bool failed() const { return failed_; } // the last packet was damaged

    void finish(); // no more packets: what the codec holds back can be received
    void flush();  // after a seek

private:
    struct Release {
        void operator()(AVCodecContext* context) const { avcodec_free_context(&context); }
        void operator()(AVPacket* packet) const { av_packet_free(&packet); }
        void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    };
    std::unique_ptr<AVCodecContext, Release> context_;
    std::unique_ptr<AVPacket, Release> packet_;
    std::unique_ptr<AVFrame, Release> frame_;
    bool open_ = false;
    bool failed_ = false;
    bool finished_ = false;
};

// The context's copy of a codec's configuration.
void setExtraData(AVCodecContext& context, const uint8_t* data, size_t size);

} // namespace tonvale
