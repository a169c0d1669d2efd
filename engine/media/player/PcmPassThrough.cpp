#include "PcmPassThrough.h"

#include "AudioDecoder.h"

#include <algorithm>
#include <cstring>

namespace tonvale {
namespace {

class PcmPassThrough final : public AudioDecoder {
public:
    int32_t setInputData(const KWBuffer& input) override {
        input_ = input;
        return codec_result::ok;
    }

    int32_t getOutputData(KWBuffer& output, KWAudioFormat* format) override {
        const int32_t frame = int32_t(format_.channels * (format_.bitsPerSample / 8));
        const int32_t capacity = output.size;
        output.size = 0;
        if (frame == 0)
            return codec_result::notReady;
        const int32_t size = std::min(capacity, input_.size) / frame * frame;
        if (size == 0)
            return input_.size < frame ? codec_result::needMoreInput : codec_result::outputTooSmall;
        std::memcpy(output.data, input_.data, size_t(size));
        input_.data += size;
        input_.size -= size;
        output.size = size;
        if (format)
            *format = format_;
        return codec_result::ok;
    }

    int32_t setParam(uint32_t id, const void* value) override {
        switch (id) {
        case codec_param::format: {
            const auto& format = *static_cast<const KWAudioFormat*>(value);
            if (format.channels == 0 || format.channels > 64 || format.bitsPerSample > 64)
                return codec_result::badArgument;
            format_ = format;
            return codec_result::ok;
        }
        case codec_param::flush:
            input_ = {};
            return codec_result::ok;
        default:
            return codec_result::badArgument;
        }
    }

private:
    KWBuffer input_;
};

} // namespace

int32_t kwGetPCMPassThroughAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<PcmPassThrough>(table);
}

} // namespace tonvale
