/*
 * Decodes DTS frames with libavcodec and converts them to 16-bit stereo. No header is needed, as
 * the library is opened with the first frame. Input waits until pending_ is empty; then
 * decodeFrame() sends it through library and converter, and format_ takes on what came out.
 */
#include "AudioDecoder.h"
#include "CodecGetters.h"
#include "LibraryCodec.h"
#include "SoundConverter.h"

#include <algorithm>
#include <cstring>

namespace tonvale {
namespace dts {
namespace {

// Sound comes in stereo whatever the stream has, at its rate or the output's ceiling.
class DTSDecoder final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override {
        // The bytes are not copied before decodeFrame(), and newer input replaces a frame that
        // still waits.
        input_ = input;
        return codec_result::ok;
    }

    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override {
        if (pending_.empty()) {
            if (input_.size == 0)
                return codec_result::needMoreInput;
            if (!decodeFrame()) {
                output.size = 0;
                return codec_result::needMoreInput;
            }
        }
        // Told after decoding, so it describes the sound that this very call delivers.
        if (format)
            *format = format_;
        return pending_.take(output);
    }

    int32_t setParam(uint32_t id, const void* value) override {
        switch (id) {
        case codec_param::format: // holds until the first frame
            format_ = *static_cast<const KWAudioFormat*>(value);
            format_.bitsPerSample = 16;
            return codec_result::ok;
        case codec_param::flush:
            input_ = {};
            pending_.clear();
            // Library and converter are cleared along with the buffers, so that sound from before
            // a jump doesn't reach what follows.
            codec_.flush();
            converter_.reset();
            return codec_result::ok;
        case codec_param::codecHeader:
            return codec_result::ok;
        default:
            return codec_result::badArgument;
        }
    }

private:
    bool decodeFrame() {
        const auto size = static_cast<size_t>(input_.size);
        // If opening fails, input_ is kept and the next call tries again with the same frame.
        if (!codec_.isOpen() && (!codec_.create(AV_CODEC_ID_DTS) || !codec_.open()))
            return false;
        std::memcpy(codec_.newPacket(size), input_.data, size);
        input_ = {};
        const AVFrame* frame = codec_.send() ? codec_.receive() : nullptr;
        if (!frame)
            return false;
        // Rates are only ever lowered: with a ceiling of 48,000, 96,000 becomes 48,000 and 44,100
        // stays.
        const uint32_t rate = std::min(static_cast<uint32_t>(frame->sample_rate), ceiling_);
        if (!converter_.convert(*frame, 2, rate, pending_) || pending_.empty())
            return false;
        format_ = {rate, 2, 16};
        return true;
    }

    // Read once, so a later change of the global value reaches only decoders made after it.
    const uint32_t ceiling_ = gMaxOutPutSamplerate;
    LibraryCodec codec_;
    SoundConverter converter_;
    KWBuffer input_;
    PendingSound pending_;
};

} // namespace
} // namespace dts

int32_t kwGetDTSDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<dts::DTSDecoder>(table);
}

} // namespace tonvale
