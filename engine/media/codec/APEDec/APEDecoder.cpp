/*
 * Decodes Monkey's Audio frames with libavcodec and delivers 16-bit sound in chunks. After open(),
 * startFrame() hands a waiting frame to the library, and decodeChunk() fetches its sound piece by
 * piece while takeSamples() converts it and carries a checksum along. With the last piece the sum
 * is compared to the one stored in the frame, and a mismatch holds that piece back. The frame
 * table supplies each frame's length by counting; whenever a frame breaks off, the table is told
 * to place the next one by its time.
 */
#include "APEDecoder.h"

#include "CodecGetters.h"
#include "Interleave.h"
#include "StreamFormat.h"

#include <cstring>
#include <utility>
#include <zlib.h>

extern "C" {
#include <libavutil/opt.h>
}

namespace tonvale {
namespace ape {
namespace {

// Asked of the library as the size of its chunks, and also the most that one getOutputData() call
// delivers.
constexpr int chunkBlocks = 1024;
constexpr size_t prefixSize = 8; // what the library wants in front: blocks, place of the first byte

// Lowest byte first: 1024 becomes 00 04 00 00.
void putNumber(uint8_t* bytes, uint32_t value) {
    for (int i = 0; i < 4; ++i)
        bytes[i] = static_cast<uint8_t>(value >> 8 * i);
}

// The frame's first number. Files keep the bytes of each 32-bit word in reverse.
uint32_t crcOf(const KWBuffer& frame) {
    // The ^ 3 undoes the reversal within each word: offset 0 reads bytes 3, 2, 1, 0 and offset 2
    // reads 1, 0, 7, 6. Bytes behind the end count as zero.
    uint32_t crc = 0;
    for (int32_t i = 0; i < 4; ++i) {
        const int32_t at = (frame.firstByteOffset + i) ^ 3;
        crc = crc << 8 | (at < frame.size ? frame.data[at] : 0U);
    }
    return crc & 0x7fffffff; // the top bit tells of flags behind it
}

} // namespace

int32_t APEDecoder::setInputData(const KWBuffer& input) {
    // New input ends a frame that is still being decoded. Sound already in pending_ is still
    // delivered.
    if (inFrame_)
        abandonFrame();
    input_ = input;
    return codec_result::ok;
}

// The library must not go on with the old frame, and the table's count no longer holds, so the
// next frame is placed by its time.
void APEDecoder::abandonFrame() {
    codec_.flush();
    table_.lose();
    inFrame_ = false;
}

void APEDecoder::startFrame() {
    blocksLeft_ = table_.nextLength(input_.time);
    // Only the place within a 32-bit word matters, 0 to 3. crcOf() and the prefix below both rely
    // on the reduced value.
    input_.firstByteOffset &= 3;
    storedCrc_ = crcOf(input_);
    crc_ = 0;
    const auto size = static_cast<size_t>(input_.size);
    // A frame of 10 bytes takes 12, the last two zero.
    const size_t words = (size + 3) / 4 * 4; // the library drops what does not fill a word
    uint8_t* packet = codec_.newPacket(prefixSize + words);
    putNumber(packet, blocksLeft_);
    putNumber(packet + 4, static_cast<uint32_t>(input_.firstByteOffset));
    std::memcpy(packet + prefixSize, input_.data, size);
    std::memset(packet + prefixSize + size, 0, words - size);
    input_ = {};
    inFrame_ = codec_.send() && !codec_.failed();
    if (!inFrame_)
        abandonFrame();
}

// False at the frame's end, or where it can't be decoded further.
bool APEDecoder::decodeChunk() {
    const AVFrame* chunk = codec_.receive();
    // More blocks than the frame has left means that table and library disagree. This must be
    // caught before the subtraction, as the unsigned count would wrap around.
    if (!chunk || static_cast<uint32_t>(chunk->nb_samples) > blocksLeft_) {
        abandonFrame();
        return false;
    }
    blocksLeft_ -= static_cast<uint32_t>(chunk->nb_samples);
    takeSamples(*chunk);
    return !pending_.empty();
}

void APEDecoder::takeSamples(const AVFrame& chunk) {
    const auto channels = static_cast<size_t>(chunk.ch_layout.nb_channels);
    const auto blocks = static_cast<size_t>(chunk.nb_samples);
    const size_t samples = channels * blocks;
    uint8_t* out = pending_.renew(samples * 2, channels * 2);
    // crc32() goes on from the sum so far, so the chunks add up to the sum of the whole frame. It
    // has to see the samples at their original depth, hence before they are turned into 16 bits.
    const auto checked = [&](const uint8_t* bytes, size_t size) {
        crc_ = static_cast<uint32_t>(crc32(crc_, bytes, static_cast<uInt>(size)));
    };
    switch (chunk.format) {
    case AV_SAMPLE_FMT_U8P:
        compressed_.resize(samples);
        interleave<1>(chunk.extended_data, channels, blocks, 0, compressed_.data());
        checked(compressed_.data(), compressed_.size());
        // Unsigned bytes have silence at 0x80. Flipping the top bit makes them signed, and they
        // become the high byte: 0x80 gives 0 and 0xff gives 0x7f00.
        for (size_t i = 0; i < samples; ++i) {
            out[2 * i] = 0;
            out[2 * i + 1] = compressed_[i] ^ 0x80;
        }
        break;
    case AV_SAMPLE_FMT_S16P:
        interleave<2>(reinterpret_cast<int16_t**>(chunk.extended_data), channels, blocks, 0, out);
        checked(out, samples * 2);
        break;
    default: // 24 bits at the top of 32
        compressed_.resize(samples * 3);
        interleave<3>(reinterpret_cast<int32_t**>(chunk.extended_data), channels, blocks, -8,
                      compressed_.data());
        checked(compressed_.data(), compressed_.size());
        // Leaves out the lowest of three bytes, without rounding: 0x123456 becomes 0x1234.
        for (size_t i = 0; i < samples; ++i)
            std::memcpy(out + 2 * i, &compressed_[3 * i + 1], 2);
    }
}

// Files older than this keep another sum.
bool APEDecoder::isFrameSound() const {
    constexpr int firstWithThisCrc = 3900;
    // The stored sum has only 31 bits, the top one being a flag, so the computed sum gives up its
    // lowest bit: 0x80000003 is compared as 0x40000001. This means something only once the whole
    // frame has been summed.
    return header_.fileVersion < firstWithThisCrc || crc_ >> 1 == storedCrc_;
}

int32_t APEDecoder::getOutputData(KWBuffer& output, KWAudioFormat* format) {
    // Zero from the start, so that every early return reports no bytes.
    const int32_t capacity = std::exchange(output.size, 0);
    if (pending_.empty()) {
        if (!inFrame_ && input_.size > 0 && codec_.isOpen())
            startFrame();
        if (!inFrame_ || !decodeChunk())
            return codec_result::needMoreInput;
        // The sum is complete only now. Earlier chunks of a damaged frame have already gone out;
        // just the last one can be withheld.
        if (blocksLeft_ == 0) {
            inFrame_ = false;
            if (!isFrameSound()) {
                pending_.clear();
                table_.lose();
                return codec_result::crcError;
            }
        }
    }
    const size_t blocks = std::min<size_t>(pending_.frames(), chunkBlocks);
    // 1,024 stereo blocks are 4,096 bytes and need a capacity of at least 4,097. The sound stays
    // in pending_, so the call can be repeated with a larger buffer.
    if (blocks * pending_.frameSize() >= static_cast<size_t>(capacity)) // exactly full counts as too small
        return codec_result::outputTooSmall;
    // take() needs the capacity that was zeroed above.
    output.size = capacity;
    if (format)
        *format = format_;
    return pending_.take(output, blocks);
}

int32_t APEDecoder::open(const KWApeHeader& header) {
    constexpr uint32_t longestFrame = 1 << 22; // three times what encoders make; the library allocates it
    if (header.blocksPerFrame > longestFrame || header.finalFrameBlocks > longestFrame)
        return codec_result::badArgument;
    header_ = header;
    // A fresh table counts as lost, so the first frame is placed by its time and decoding may
    // begin anywhere in the file.
    table_ = FrameTable(header);
    format_ = {header.sampleRate, header.channels, 16};
    inFrame_ = false;
    pending_.clear();
    AVCodecContext* context = codec_.create(AV_CODEC_ID_APE);
    if (!context)
        return codec_result::badArgument;
    // Version, compression level and flags in the order the library reads them, 16 bits each with
    // the low byte first: version 3990 becomes 96 0f.
    const uint8_t extra[] = {
        static_cast<uint8_t>(header.fileVersion),      static_cast<uint8_t>(header.fileVersion >> 8),
        static_cast<uint8_t>(header.compressionLevel), static_cast<uint8_t>(header.compressionLevel >> 8),
        static_cast<uint8_t>(header.formatFlags),      static_cast<uint8_t>(header.formatFlags >> 8)};
    setExtraData(*context, extra, sizeof extra);
    context->bits_per_coded_sample = static_cast<int>(header.bitsPerSample);
    context->sample_rate = static_cast<int>(header.sampleRate);
    av_channel_layout_default(&context->ch_layout, static_cast<int>(header.channels));
    // This option belongs to the APE decoder and not to the general context, hence the search
    // among children.
    av_opt_set_int(context, "max_samples", chunkBlocks, AV_OPT_SEARCH_CHILDREN);
    return codec_.open() ? codec_result::ok : codec_result::badArgument;
}

int32_t APEDecoder::setParam(uint32_t id, const void* value) {
    switch (id) {
    case codec_param::format:
        completeFormat(format_, *static_cast<const KWAudioFormat*>(value));
        return codec_result::ok;
    case codec_param::flush:
        // A value of 0 leaves everything as it is.
        if (*static_cast<const int32_t*>(value)) {
            abandonFrame();
            input_ = {};
            pending_.clear();
        }
        return codec_result::ok;
    case codec_param::codecHeader:
        return open(*static_cast<const KWApeHeader*>(value));
    default:
        return codec_result::badArgument;
    }
}

} // namespace ape

int32_t kwGetAPEDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<ape::APEDecoder>(table);
}

} // namespace tonvale
