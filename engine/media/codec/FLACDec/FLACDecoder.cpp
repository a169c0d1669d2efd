/*
 * Decodes FLAC with libFLAC, which pulls its input and pushes its sound through callbacks.
 * setInputData() stores the input; decodeFrame() lets the library take one step, in which
 * readInput() feeds it from input_ and takeFrame() fills pending_. getOutputData() runs the
 * library only while pending_ is empty, so input with several frames is decoded one frame at a
 * time. Input that yields no frame is counted, and too many in a row become an error.
 */
#include "FLACDecoder.h"

#include "CodecGetters.h"
#include "Interleave.h"
#include "StreamHeaders.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

namespace tonvale {
namespace flac {
namespace {

// The stream's beginning as a file has it. Frames may leave their rate or depth
// to it, and the library has no other way to be told.
std::array<uint8_t, 42> beginning(const KWFlacHeader& header) {
    // The mark, then a block head: 0x80 for the last metadata block, of type STREAMINFO, and its
    // length 34. The fields below fill 18 of those bytes; the last 16, a checksum of the sound,
    // stay zero, which the format takes as unknown.
    std::array<uint8_t, 42> bytes{'f', 'L', 'a', 'C', 0x80, 0, 0, 34};
    size_t at = 8;
    // Highest byte first: put(4096, 2) writes 10 00.
    const auto put = [&](uint64_t value, int size) {
        while (size-- > 0)
            bytes[at++] = static_cast<uint8_t>(value >> 8 * size);
    };
    put(header.minBlockSize, 2);
    put(header.maxBlockSize, 2);
    put(header.minFrameSize, 3);
    put(header.maxFrameSize, 3);
    // 20 bits of rate, 3 of channels, 5 of depth and 36 of sample count make 64. Channels and
    // depth are stored less one, so 16-bit stereo gives 1 and 15. The masks keep a value that is
    // too large out of its neighbours.
    put(uint64_t{header.sampleRate & 0xfffff} << 44 | uint64_t{(header.channels - 1) & 7} << 41 |
            uint64_t{(header.bitsPerSample - 1) & 31} << 36 | (header.totalSamples & 0xfffffffff),
        8);
    return bytes;
}

// Damaged frames just don't come.
void ignoreError(const FLAC__StreamDecoder*, FLAC__StreamDecoderErrorStatus, void*) {}

} // namespace

FLACDecoder::FLACDecoder() : library_(FLAC__stream_decoder_new()) {
    // The library keeps `this` for its callbacks, so the object must stay where it is. Any failure
    // is thrown as bad_alloc, the one exception that the codec table catches.
    if (!library_ || FLAC__stream_decoder_init_stream(library_.get(), readInput, nullptr, nullptr, nullptr,
                                                      nullptr, takeFrame, nullptr, ignoreError,
                                                      this) != FLAC__STREAM_DECODER_INIT_STATUS_OK)
        throw std::bad_alloc();
    // Replaces the base class's depth of 16. Depth 0 stands for an unknown format, which
    // takeFrame() then sets.
    format_ = {}; // the first frame tells its depth
}

FLAC__StreamDecoderReadStatus FLACDecoder::readInput(const FLAC__StreamDecoder*, FLAC__byte* buffer,
                                                     size_t* count, void* self) {
    KWBuffer& input = static_cast<FLACDecoder*>(self)->input_;
    *count = std::min(*count, static_cast<size_t>(input.size));
    // Ends the library's step when the input is used up. The flush in setInputData() brings it out
    // of this state again.
    if (*count == 0)
        return FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    std::memcpy(buffer, input.data, *count);
    // Moving input_ itself on records what has been read, so the next read continues there.
    input.data += *count;
    input.size -= static_cast<int32_t>(*count);
    return FLAC__STREAM_DECODER_READ_STATUS_CONTINUE;
}

FLAC__StreamDecoderWriteStatus FLACDecoder::takeFrame(const FLAC__StreamDecoder*, const FLAC__Frame* frame,
                                                      const FLAC__int32* const* samples, void* self) {
    auto& decoder = *static_cast<FLACDecoder*>(self);
    const FLAC__FrameHeader& header = frame->header;
    if (header.blocksize == 0)
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    const uint32_t depth = deliveredDepth(header.bits_per_sample);
    if (decoder.format_.bitsPerSample == 0)
        decoder.format_ = {header.sample_rate, header.channels, depth};
    // frameFound_ stays false, so input with nothing but such frames counts as a failure.
    if (depth != decoder.format_.bitsPerSample || header.channels != decoder.format_.channels)
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE; // not of this stream
    // Samples move up to fill the delivered depth: 20 bits delivered as 24 are shifted by 4.
    const int shift = static_cast<int>(depth) - static_cast<int>(header.bits_per_sample);
    const size_t frameSize = depth / 8 * header.channels;
    try {
        uint8_t* out = decoder.pending_.renew(header.blocksize * frameSize, frameSize);
        (depth == 16 ? interleave<2, FLAC__int32> : interleave<3, FLAC__int32>)(samples, header.channels,
                                                                                header.blocksize, shift, out);
    } catch (const std::bad_alloc&) { // must not pass through the library
        // decodeFrame() throws it anew once the library has returned.
        decoder.outOfMemory_ = true;
        return FLAC__STREAM_DECODER_WRITE_STATUS_ABORT;
    }
    decoder.frameFound_ = true;
    return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
}

int32_t FLACDecoder::setInputData(const KWBuffer& input) {
    // Empty input changes nothing, so frames left in the previous input can still come.
    if (input.size == 0)
        return codec_result::ok;
    // Drops bytes that the library has read ahead from the previous input, which would otherwise
    // run into the new ones.
    FLAC__stream_decoder_flush(library_.get());
    input_ = input;
    inputWaits_ = true;
    frameFound_ = false;
    return codec_result::ok;
}

// False when the input holds no further frame.
bool FLACDecoder::decodeFrame() {
    // The library's answer is not looked at; what counts is whether takeFrame() has left sound.
    FLAC__stream_decoder_process_single(library_.get());
    if (std::exchange(outOfMemory_, false))
        throw std::bad_alloc();
    return !pending_.empty();
}

int32_t FLACDecoder::getOutputData(KWBuffer& output, KWAudioFormat*) {
    if (pending_.empty()) {
        const size_t frameSize = format_.bitsPerSample / 8 * format_.channels;
        // Checked before decoding, so the input keeps waiting for a larger buffer. While the
        // format is unknown frameSize is 0 and any buffer passes.
        const bool tooSmall = static_cast<size_t>(output.size) < frameSize;
        if (inputWaits_ && tooSmall) {
            output.size = 0;
            return codec_result::outputTooSmall;
        }
        if (!inputWaits_ || !decodeFrame()) {
            output.size = 0;
            // The input is finished here. Running out is no failure if nothing was waiting or if
            // the input gave at least one frame.
            if (!std::exchange(inputWaits_, false) || frameFound_)
                return codec_result::needMoreInput;
            constexpr int bearable = 20;
            // The first 20 failures in a row just ask for more input, the 21st is reported. A
            // decoded frame or a flush starts the count again.
            return failures_++ < bearable ? codec_result::needMoreInput : codec_result::tooManyFailures;
        }
        failures_ = 0;
    }
    return pending_.take(output);
}

void FLACDecoder::flush() {
    FLAC__stream_decoder_flush(library_.get());
    pending_.clear();
    input_ = {};
    inputWaits_ = false;
    failures_ = 0;
}

int32_t FLACDecoder::setParam(uint32_t id, const void* value) {
    switch (id) {
    case codec_param::format: {
        const auto& format = *static_cast<const KWAudioFormat*>(value);
        // The depth is left alone, because takeFrame() tells by it whether the format is known.
        format_.sampleRate = format.sampleRate;
        format_.channels = format.channels;
        return codec_result::ok;
    }
    case codec_param::flush:
        flush();
        return codec_result::ok;
    case codec_param::codecHeader: {
        const auto& header = *static_cast<const KWFlacHeader*>(value);
        format_ = {header.sampleRate, header.channels, deliveredDepth(header.bitsPerSample)};
        flush();
        auto bytes = beginning(header);
        // Points into a local array, so input_ must be emptied again before this case returns.
        input_ = {static_cast<int32_t>(bytes.size()), bytes.data()};
        // Unlike a flush, a reset makes the library expect the beginning of a stream; without it
        // the made-up header would be searched for frames.
        FLAC__stream_decoder_reset(library_.get());
        FLAC__stream_decoder_process_until_end_of_metadata(library_.get());
        input_ = {};
        return codec_result::ok;
    }
    default:
        return codec_result::badArgument;
    }
}

} // namespace flac

int32_t kwGetFLACDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<flac::FLACDecoder>(table);
}

} // namespace tonvale
