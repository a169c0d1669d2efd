/*
 * Drives one libavcodec decoder. create() makes a fresh context, the caller fills it in, open()
 * starts it, and then newPacket(), send() and receive() pass one reused packet and one reused
 * frame back and forth. finish() begins draining, and the flag it sets tells send() to restart the
 * decoder first. Lack of memory mostly surfaces as std::bad_alloc, other trouble as return values
 * or through failed().
 */
#include "LibraryCodec.h"

#include <cstring>
#include <new>
#include <utility>

namespace tonvale {
namespace {

int checked(int code) {
    // AVERROR(EAGAIN) and decoding errors pass through, for the callers to judge.
    if (code == AVERROR(ENOMEM))
        throw std::bad_alloc();
    return code;
}

} // namespace

AVCodecContext* LibraryCodec::create(AVCodecID id) {
    close();
    const AVCodec* codec = avcodec_find_decoder(id);
    if (!codec)
        return nullptr;
    context_.reset(avcodec_alloc_context3(codec));
    packet_.reset(av_packet_alloc());
    frame_.reset(av_frame_alloc());
    if (!context_ || !packet_ || !frame_)
        throw std::bad_alloc();
    context_->thread_count = 1; // decoders run on the caller's thread
    return context_.get();
}

bool LibraryCodec::open() {
    open_ = checked(avcodec_open2(context_.get(), nullptr, nullptr)) == 0;
    return open_;
}

void LibraryCodec::close() {
    open_ = false;
    context_.reset();
}

uint8_t* LibraryCodec::newPacket(size_t size) {
    av_packet_unref(packet_.get());
    if (av_new_packet(packet_.get(), static_cast<int>(size)) <
        0) // with the zeros behind that the library needs
        throw std::bad_alloc();
    return packet_->data;
}

bool LibraryCodec::send() {
    if (std::exchange(finished_, false)) // or it takes nothing any more
        avcodec_flush_buffers(context_.get());
    const int code = checked(avcodec_send_packet(context_.get(), packet_.get()));
    // The packet keeps its bytes here, so the same send() can be repeated once receive() has taken
    // frames out.
    if (code == AVERROR(EAGAIN))
        return false;
    // Each accepted packet starts with a new verdict, to which receive() can only add.
    failed_ = code < 0;
    av_packet_unref(packet_.get());
    return true;
}

const AVFrame* LibraryCodec::receive() {
    const int code = checked(avcodec_receive_frame(context_.get(), frame_.get()));
    failed_ |= code < 0 && code != AVERROR(EAGAIN);
    return code == 0 ? frame_.get() : nullptr;
}

void LibraryCodec::finish() {
    // The null packet puts the decoder into draining; a second call does nothing.
    if (open_ && !std::exchange(finished_, true))
        avcodec_send_packet(context_.get(), nullptr);
}

void LibraryCodec::flush() {
    if (!open_)
        return;
    finished_ = false;
    av_packet_unref(packet_.get());
    avcodec_flush_buffers(context_.get());
}

void setExtraData(AVCodecContext& context, const uint8_t* data, size_t size) {
    av_freep(&context.extradata);
    // The padding must be zero because the library's readers may run past the end; extradata_size
    // leaves it out.
    context.extradata = static_cast<uint8_t*>(av_mallocz(size + AV_INPUT_BUFFER_PADDING_SIZE));
    if (!context.extradata)
        throw std::bad_alloc();
    std::memcpy(context.extradata, data, size);
    context.extradata_size = static_cast<int>(size);
}

} // namespace tonvale
