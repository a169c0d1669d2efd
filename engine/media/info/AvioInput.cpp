/*
 * Gives libavformat an AVIOContext whose callbacks read and seek in a DataReader. Positions seen
 * by libavformat count from start_, and position_ is shared by both callbacks. A stop request or a
 * failed read ends reading with an error code, and only the failure is remembered.
 */
#include "AvioInput.h"

#include <algorithm>
#include <new>

extern "C" {
#include <libavformat/avio.h>
#include <libavutil/error.h>
#include <libavutil/mem.h>
}

namespace tonvale {

AvioInput::AvioInput(std::unique_ptr<DataReader> reader, int64_t start, std::stop_token stop, int64_t end)
    : reader_(std::move(reader)), start_(start), end_(end), stop_(std::move(stop)) {
    constexpr int bufferSize =
        32 * 1024; // about a second of MP3: few calls, and little read in vain after a seek
    auto* buffer = static_cast<uint8_t*>(av_malloc(bufferSize));
    context_ = avio_alloc_context(
        buffer, bufferSize, 0, this,
        [](void* self, uint8_t* target, int size) {
            return static_cast<AvioInput*>(self)->read(target, size);
        },
        nullptr,
        [](void* self, int64_t offset, int whence) {
            return static_cast<AvioInput*>(self)->seek(offset, whence);
        });
    // The context has not taken the buffer over when its allocation fails, and the destructor does
    // not run after a throw.
    if (!context_) {
        av_free(buffer);
        throw std::bad_alloc();
    }
}

AvioInput::~AvioInput() {
    // The buffer is freed through the context because libavformat may have replaced it, and
    // avio_context_free leaves it alone.
    av_freep(&context_->buffer);
    avio_context_free(&context_);
}

void AvioInput::allowSeeking(bool allowed) {
    context_->seekable = allowed ? AVIO_SEEKABLE_NORMAL : 0;
}

int AvioInput::read(uint8_t* target, int size) {
    if (stop_.stop_requested())
        return AVERROR_EXIT;
    // Cut at end_: with 1,000 to 4,000 and position_ at 2,900, at most 100 bytes are read.
    size = int(std::min<int64_t>(size, end_ - start_ - position_));
    if (size <= 0)
        return AVERROR_EOF;
    const int32_t count = reader_->readAt(start_ + position_, target, size);
    if (count < 0) {
        failed_ = true;
        return AVERROR(EIO);
    }
    position_ += count;
    return count == 0 ? AVERROR_EOF : count;
}

int64_t AvioInput::size() const {
    const int64_t end = std::min(reader_->size(), end_);
    return end < 0 ? -1 : std::max<int64_t>(end - start_, 0);
}

int64_t AvioInput::seek(int64_t offset, int whence) {
    const int64_t size = this->size();
    // AVSEEK_FORCE is a flag added to whence and would spoil the comparisons below.
    whence &= ~AVSEEK_FORCE;
    if (whence == AVSEEK_SIZE || whence == SEEK_END) {
        if (size < 0)
            return AVERROR(ENOSYS);
        if (whence == AVSEEK_SIZE)
            return size;
        offset += size;
    } else if (whence == SEEK_CUR) {
        offset += position_;
    }
    if (offset < 0)
        return AVERROR(EINVAL);
    // A position beyond the end is accepted; once it reaches end_, the next read reports the end.
    return position_ = offset;
}

} // namespace tonvale
