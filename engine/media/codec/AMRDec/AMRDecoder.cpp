#include "AudioDecoder.h"
#include "CodecGetters.h"

#include <opencore-amrnb/interf_dec.h>

#include <cstring>
#include <memory>
#include <utility>

namespace tonvale {
namespace amr {
namespace {

constexpr int32_t frameBytes = 160 * 2; // 20 ms

// Bytes of a stored frame, its type byte included: speech at eight rates, comfort
// noise, nothing sent. 0: no such type.
constexpr uint8_t storedSizes[16] = {13, 14, 16, 18, 20, 21, 27, 32, 6, 0, 0, 0, 0, 0, 0, 1};

class AMRDecoder final : public AudioDecoder {
public:
    AMRDecoder() {
        if (!library_)
            throw std::bad_alloc();
    }

    int32_t setInputData(const KWBuffer& input) override {
        input_ = input;
        return codec_result::ok;
    }

    int32_t getOutputData(KWBuffer& output, KWAudioFormat*) override {
        if (input_.size == 0 || !library_)
            return codec_result::needMoreInput;
        if (output.size < frameBytes) {
            output.size = 0;
            return codec_result::outputTooSmall;
        }
        const KWBuffer input = std::exchange(input_, {});
        const uint8_t size = storedSizes[input.data[0] >> 3 & 15];
        if (size == 0 || input.size < size) // the library would read on
            return codec_result::needMoreInput;
        short samples[frameBytes / 2];
        Decoder_Interface_Decode(library_.get(), input.data, samples, 0);
        std::memcpy(output.data, samples, frameBytes);
        output.size = frameBytes;
        return codec_result::ok;
    }

    int32_t setParam(uint32_t id, const void* value) override {
        switch (id) {
        case codec_param::format:
            format_ = *static_cast<const KWAudioFormat*>(value);
            format_.bitsPerSample = 16;
            return codec_result::ok;
        case codec_param::flush:
            input_ = {};
            library_.reset(Decoder_Interface_init()); // has no other way to forget what it heard
            return library_ ? codec_result::ok : codec_result::outOfMemory;
        case codec_param::codecHeader: // says what every stream of this codec has
            return codec_result::ok;
        default:
            return codec_result::badArgument;
        }
    }

private:
    struct Release {
        void operator()(void* state) const { Decoder_Interface_exit(state); }
    };
    std::unique_ptr<void, Release> library_{Decoder_Interface_init()};
    KWBuffer input_;
};

} // namespace
} // namespace amr

int32_t kwGetAMRDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<amr::AMRDecoder>(table);
}

} // namespace tonvale
