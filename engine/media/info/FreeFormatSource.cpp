/*
 * Reads bare MP3 frames whose length has to be found from the bytes themselves. isOne() tests a
 * file's beginning, open() reads the first frame to learn format and duration, and read() then
 * gives one frame at a time. All reading goes through nextFrame(), which moves the file position
 * and the sample count together; restart() sets both back, and seek() counts forward from there.
 */
#include "FreeFormatSource.h"

#include "StreamDescription.h"

namespace tonvale {
namespace {

using namespace source_result;

constexpr int samplesPerSlot = 32; // one from each subband

} // namespace

bool FreeFormatSource::isOne(std::span<const uint8_t> bytes) {
    constexpr int enoughInARow = 8; // with 4, one in 250 files of quiet samples without a header passes
    // In bytes, as at 8 kbit/s and 24 kHz. Samples that flicker between -1 and 0 look like shorter ones.
    constexpr size_t shortestFrame = 24;
    // Padding is taken off before comparing: frames of 417 bytes and 418 with a padding byte both
    // count as 417. From the second on, each must also directly follow the one before.
    mp3::FrameStream frames;
    frames.setInput(bytes);
    size_t length = 0; // the same for all frames, apart from the padding
    for (int inARow = 0; inARow < enoughInARow; ++inARow) {
        const auto frame = frames.next();
        if (!frame || !frame->header.isFreeFormat || (inARow > 0 && !frame->follows))
            return false;
        const size_t slot = frame->header.layer == 1 ? 4 : 1;
        const size_t unpadded = frame->data.size() - frame->header.padding * slot;
        if (unpadded < shortestFrame || (inARow > 0 && unpadded != length))
            return false;
        length = unpadded;
        frames.confirm(frame->header);
    }
    return true;
}

MediaSource::Opened FreeFormatSource::open(std::unique_ptr<DataReader> reader, int64_t start) {
    std::unique_ptr<FreeFormatSource> source(new FreeFormatSource(std::move(reader), start));
    if (const int32_t code = source->readHeader())
        return MediaFailure{code, source->httpStatus()};
    return source;
}

int32_t FreeFormatSource::readHeader() {
    mp3::Frame frame;
    if (const int32_t code = nextFrame(frame))
        return code;
    // A copy, because counting below overwrites `frame`.
    const mp3::FrameHeader header = frame.header;
    frameLength_ = header.slots() * samplesPerSlot;
    audio_.codec = audio_codec::mp3;
    audio_.format = {header.sampleRate, static_cast<uint32_t>(header.channels), 16};
    if (reader_->isLocal()) {
        // The first frame has been read already. 1000 frames of 1152 samples at 44100 Hz give
        // 26122 ms.
        int64_t count = 1;
        while (nextFrame(frame) == 0)
            ++count;
        audio_.durationMs = count * frameLength_ * 1000 / header.sampleRate;
    } else if (reader_->size() > 0) {
        audio_.durationMs = (reader_->size() - start_) * 8000 / header.bitRate;
    }
    // Measuring has used up frames, so reading must begin again at the first, as sample 0.
    restart();
    return 0;
}

void FreeFormatSource::restart() {
    frames_ = {};
    position_ = start_;
    nextSample_ = 0;
}

// The frame's bytes hold until the next call.
int32_t FreeFormatSource::nextFrame(mp3::Frame& frame) {
    constexpr int32_t pieceSize = 32 * 1024;
    for (;;) {
        // Another piece is read only when no frame is left in the present one, since frames_ works
        // on a span of piece_.
        if (const auto found = frames_.next()) {
            frame = *found;
            frames_.confirm(frame.header);
            nextSample_ += frameLength_;
            return 0;
        }
        piece_.resize(pieceSize);
        const int32_t count = reader_->readAt(position_, piece_.data(), pieceSize);
        if (count <= 0)
            return count == 0 ? ended : cannotOpen;
        position_ += count;
        frames_.setInput(std::span(piece_).first(size_t(count)));
    }
}

int32_t FreeFormatSource::read(MediaFrame& frame) {
    mp3::Frame found;
    if (const int32_t code = nextFrame(found))
        return code;
    frame.kind = MediaFrame::Kind::audio;
    frame.firstByteOffset = 0;
    // nextFrame() has already counted this frame, so its start lies one length back.
    frame.firstSample = nextSample_ - frameLength_;
    frame.timeMs = frame.firstSample * 1000 / audio_.format.sampleRate;
    frame.data.assign(found.data.begin(), found.data.end());
    return 0;
}

// Stops before the frame that contains `from`: with 1152 samples a frame and `from` at 3000, two
// are passed and the next starts at 2304. A time before the start passes none; one behind the end
// still succeeds, and the next read() tells that it ended.
int32_t FreeFormatSource::seek(int64_t timeMs) {
    restart();
    const int64_t wanted = timeMs * audio_.format.sampleRate / 1000;
    const int64_t from = wanted - runUpFrames(audio_.codec) * frameLength_;
    mp3::Frame passed;
    while (nextSample_ + frameLength_ <= from)
        if (const int32_t code = nextFrame(passed))
            return code == ended ? 0 : code;
    return 0;
}

} // namespace tonvale
