/*
 * Decodes ALAC packets with libavcodec into interleaved PCM. The codec header has to come first,
 * since it opens the library; until then packets bring no sound. A packet waits in input_ until
 * getOutputData() finds pending_ empty, is then decoded whole into pending_, and is handed out
 * from there over as many calls as the caller's buffers need.
 */
#include "AudioDecoder.h"
#include "CodecGetters.h"
#include "Interleave.h"
#include "LibraryCodec.h"
#include "PendingSound.h"
#include "StreamFormat.h"
#include "StreamHeaders.h"

#include <cstring>
#include <span>

namespace tonvale {
namespace alac {
namespace {

constexpr size_t cookieSize = 24;

// Older files keep the cookie in boxes, the way it stands in a film's sample description.
std::span<const uint8_t> unwrapped(std::span<const uint8_t> cookie) {
    // Size, name and version take four bytes each, so the name stands at offset 4.
    constexpr size_t boxHead = 12;
    // The order counts, as "frma" stands in front of "alac". With both, 48 bytes shrink to 36 and
    // then to the 24 of the cookie; a bare cookie of 24 is too short to match and stays as it is.
    for (const char* box : {"frma", "alac"}) {
        if (cookie.size() >= boxHead + cookieSize && std::memcmp(&cookie[4], box, 4) == 0)
            cookie = cookie.subspan(boxHead);
    }
    return cookie;
}

class ALACDecoder final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override {
        // Only the description of the buffer is kept, so the caller's bytes must stay valid until
        // decodePacket() has copied them.
        input_ = input;
        return codec_result::ok;
    }

    // Where a packet doesn't fit, its first part comes with -9 and the rest with the next calls.
    int32_t getOutputData(KWBuffer& output, KWAudioFormat*) override {
        if (!pending_.empty())
            return pending_.take(output);
        if (!decodePacket()) {
            output.size = 0;
            return codec_result::needMoreInput;
        }
        const int32_t result = pending_.take(output);
        return pending_.empty() ? result : codec_result::outputTooSmall;
    }

    int32_t setParam(uint32_t id, const void* value) override {
        switch (id) {
        case codec_param::format:
            completeFormat(format_, *static_cast<const KWAudioFormat*>(value));
            return codec_result::ok;
        case codec_param::flush:
            // ALAC packets don't build on one another, so it is enough to drop what waits on
            // either side of the library.
            input_ = {};
            pending_.clear();
            return codec_result::ok;
        case codec_param::codecHeader:
            return open(*static_cast<const KWAlacHeader*>(value));
        default:
            return codec_result::badArgument;
        }
    }

private:
    int32_t open(const KWAlacHeader& header) {
        // A null cookie counts as empty whatever size the header claims, and fails the length
        // check below.
        const auto cookie = unwrapped({header.cookie, header.cookie ? header.cookieSize : 0});
        if (cookie.size() < cookieSize)
            return codec_result::badArgument;
        // The library takes the box that stands in MP4 files: size, name, version, cookie.
        uint8_t box[12 + cookieSize] = {0, 0, 0, sizeof box, 'a', 'l', 'a', 'c'};
        // Bytes 8 to 11, the version, stay zero. Whatever follows the first 24 bytes of the cookie
        // is left out, so that the box keeps the size it states, 36.
        std::memcpy(box + 12, cookie.data(), cookieSize);
        AVCodecContext* context = codec_.create(AV_CODEC_ID_ALAC);
        if (!context)
            return codec_result::badArgument;
        // Has to stand between create() and open(), because the library reads its configuration
        // while it opens.
        setExtraData(*context, box, sizeof box);
        if (!codec_.open())
            return codec_result::badArgument;
        format_ = {static_cast<uint32_t>(header.sampleRate), header.channelsPerFrame,
                   deliveredDepth(header.bitsPerChannel)};
        return codec_result::ok;
    }

    bool decodePacket() {
        if (input_.size == 0 || !codec_.isOpen())
            return false;
        // The library gets a copy, so input_ can be let go before the result is known. A packet
        // that fails is therefore dropped and not tried again.
        std::memcpy(codec_.newPacket(static_cast<size_t>(input_.size)), input_.data,
                    static_cast<size_t>(input_.size));
        input_ = {};
        const AVFrame* frame = codec_.send() ? codec_.receive() : nullptr;
        if (!frame)
            return false;
        const auto channels = static_cast<size_t>(frame->ch_layout.nb_channels);
        const auto frames = static_cast<size_t>(frame->nb_samples);
        if (frame->format == AV_SAMPLE_FMT_S16P) {
            uint8_t* out = pending_.renew(frames * channels * 2, channels * 2);
            interleave<2>(reinterpret_cast<int16_t**>(frame->extended_data), channels, frames, 0, out);
        } else { // the depth's bits stand at the top of 32
            // Three bytes a sample: the shift by -8 brings 0x12345600 down to 0x123456.
            uint8_t* out = pending_.renew(frames * channels * 3, channels * 3);
            interleave<3>(reinterpret_cast<int32_t**>(frame->extended_data), channels, frames, -8, out);
        }
        return frames > 0;
    }

    LibraryCodec codec_;
    KWBuffer input_;
    PendingSound pending_;
};

} // namespace
} // namespace alac

int32_t kwGetALACDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<alac::ALACDecoder>(table);
}

} // namespace tonvale
