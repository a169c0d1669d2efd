/*
 * Decodes Windows Media audio from ASF packets with libavcodec. The codec header must come first
 * through setParam, which opens the codec and sets the stream number, block size and output
 * format. Each input then replaces the list of payloads, and getOutputData is called until it asks
 * for more: it hands out pending sound, else converts a frame from the codec, else joins payloads
 * into another block. Bytes of an unfinished block wait for the next packet.
 */
#include "AsfPacket.h"
#include "AudioDecoder.h"
#include "CodecGetters.h"
#include "LibraryCodec.h"
#include "SoundConverter.h"
#include "StreamHeaders.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace tonvale {
namespace wma {
namespace {

AVCodecID codecOf(uint32_t formatTag) {
    switch (formatTag) {
    case 0x160:
        return AV_CODEC_ID_WMAV1;
    case 0x161:
        return AV_CODEC_ID_WMAV2;
    case 0x162:
        return AV_CODEC_ID_WMAPRO;
    case 0x163:
        return AV_CODEC_ID_WMALOSSLESS;
    default:
        return AV_CODEC_ID_NONE;
    }
}

// The format's extension as a file has it; its fields stand elsewhere in each version.
std::vector<uint8_t> extensionOf(const KWWmaHeader& header) {
    // Bytes that no put reaches stay 0. Options of 15 in version 2 give 00 00 00 00 0f 00; the
    // last layout has 18 bytes, of which 6 to 9 are 0.
    std::vector<uint8_t> bytes;
    const auto put = [&](size_t at, uint32_t value, size_t size) {
        bytes.resize(std::max(bytes.size(), at + size));
        for (size_t i = 0; i < size; ++i)
            bytes[at + i] = static_cast<uint8_t>(value >> 8 * i);
    };
    if (header.version == 1) {
        put(2, header.encoderOptions, 2);
    } else if (header.version == 2) {
        put(4, header.encoderOptions, 2);
    } else {
        put(0, header.bitsPerSample, 2);
        put(2, header.channelMask, 4);
        put(10, header.advancedOptions2, 4);
        put(14, header.encoderOptions, 2);
        put(16, header.advancedOptions, 2);
    }
    return bytes;
}

// Takes whole ASF packets; sound comes in at most two channels of 16 bits.
class WMADecoder final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override {
        // Payloads are only views, so the input's bytes must stay valid until addPayload has
        // copied them. Payloads not used by now are dropped.
        payloads_ = asfPayloads({input.data, static_cast<size_t>(input.size)}, streamNumber_);
        next_ = 0;
        if (input.size == 0)
            codec_.finish();
        return codec_result::ok;
    }

    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override {
        while (pending_.empty()) {
            // Frames are taken before another block is sent, since libavcodec may refuse input
            // while output waits. A frame that cannot be converted is dropped and the loop goes
            // on.
            if (const AVFrame* frame = codec_.isOpen() ? codec_.receive() : nullptr) {
                if (!converter_.convert(*frame, static_cast<int>(format_.channels), format_.sampleRate,
                                        pending_))
                    pending_.clear();
            } else if (!sendBlock()) {
                output.size = 0;
                return codec_result::needMoreInput;
            }
        }
        if (format)
            *format = format_;
        return pending_.take(output);
    }

    int32_t setParam(uint32_t id, const void* value) override {
        switch (id) {
        case codec_param::flush:
            // With expectedOffset_ at 0, payloads that continue an object are ignored until one
            // starts at offset 0. The codec stays open.
            payloads_.clear();
            next_ = 0;
            block_.clear();
            expectedOffset_ = 0;
            pending_.clear();
            codec_.flush();
            converter_.reset();
            return codec_result::ok;
        case codec_param::codecHeader:
            return open(*static_cast<const KWWmaHeader*>(value));
        default: // callers try everything they know
            return codec_result::ok;
        }
    }

private:
    int32_t open(const KWWmaHeader& header) {
        AVCodecContext* context = codec_.create(codecOf(header.formatTag));
        // With a block size of 0, sendBlock would take even an empty buffer for a full block.
        if (!context || header.blockAlign == 0)
            return codec_result::setupFailed;
        const std::vector<uint8_t> extension = extensionOf(header);
        setExtraData(*context, extension.data(), extension.size());
        context->codec_tag = header.formatTag;
        context->flags2 |= AV_CODEC_FLAG2_SKIP_MANUAL; // the source knows what to skip, also after a seek
        context->sample_rate = static_cast<int>(header.sampleRate);
        context->bit_rate = header.bitRate;
        context->block_align = static_cast<int>(header.blockAlign);
        context->bits_per_coded_sample = static_cast<int>(header.bitsPerSample);
        av_channel_layout_default(&context->ch_layout, static_cast<int>(header.channels));
        if (!codec_.open())
            return codec_result::setupFailed;
        streamNumber_ = header.streamNumber;
        blockSize_ = header.blockAlign;
        // Six channels are announced as two: the codec is still set up for six, and the converter
        // is asked for two.
        format_ = {header.sampleRate, std::min(header.channels, 2U), 16};
        return codec_result::ok;
    }

    // The library takes one block at a time, which payloads cut where a packet ends.
    bool sendBlock() {
        // Payloads are added only while less than a block is held, so a starting object never
        // clears a complete one. With blocks of 1,000 bytes, payloads of 600 and 900 give one
        // block and leave 500.
        while (block_.size() < blockSize_ && next_ < payloads_.size())
            addPayload(payloads_[next_++]);
        if (!codec_.isOpen() || block_.size() < blockSize_)
            return false;
        std::memcpy(codec_.newPacket(blockSize_), block_.data(), blockSize_);
        block_.erase(block_.begin(), block_.begin() + static_cast<std::ptrdiff_t>(blockSize_));
        return codec_.send();
    }

    // Joins pieces only without a gap. After 600 bytes at offset 0 the next must have offset 600;
    // one at 900 is ignored and expectedOffset_ stays 600.
    void addPayload(const AsfPayload& payload) {
        if (payload.offset == 0)
            block_.clear(); // the object before has lost its end
        else if (payload.offset != expectedOffset_)
            return;
        block_.insert(block_.end(), payload.data.begin(), payload.data.end());
        expectedOffset_ = payload.offset + static_cast<uint32_t>(payload.data.size());
    }

    LibraryCodec codec_;
    SoundConverter converter_;
    uint32_t streamNumber_ = 0;
    size_t blockSize_ = 0;
    std::vector<AsfPayload> payloads_; // of the packet given last
    size_t next_ = 0;
    uint32_t expectedOffset_ = 0; // where the media object goes on
    std::vector<uint8_t> block_;
    PendingSound pending_;
};

} // namespace
} // namespace wma

int32_t kwGetWMADecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<wma::WMADecoder>(table);
}

} // namespace tonvale
