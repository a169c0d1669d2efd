#pragma once

#include "FilterBank.h"
#include "LongTermPrediction.h"
#include "MainPrediction.h"
#include "NoiseSubstitution.h"
#include "OutputMix.h"
#include "sbr/SbrDecoder.h"

#include <memory>

namespace tonvale::aac {

struct FrameOptions {
    OutputOptions output;
    bool ignoreSbr = false;
    int gainOffset = 0; // added to each channel's global gain
};

// Decodes raw data blocks, one after the other, into interleaved 16-bit sound.
class FrameDecoder {
public:
    // The result's sound is valid until the next call.
    struct Sound {
        std::span<const int16_t> samples;
        uint32_t rate = 0;
        uint32_t channels = 0;
    };

    // `stream` changes when the block brings its own configuration. Returns a result
    // code; after a failure the next block can be decoded.
    [[nodiscard]] int32_t decode(BitReader& reader, StreamParameters& stream, const FrameOptions& options,
                                 Sound& sound);

    // Whether a whole block lies in the reader's bytes. Changes no state.
    [[nodiscard]] bool isComplete(BitReader reader, const StreamParameters& stream);

    // After a seek: nothing of what was before is heard.
    void clear();

    void setParametricStereoOff(bool off);
    // Where the channels of the following blocks belong. False: it has none, or too many.
    bool setProgram(const ProgramConfig& config);

private:
    struct Channel {
        FilterBank bank;
        std::unique_ptr<MainPrediction> mainPrediction;
        std::unique_ptr<LongTermPrediction> longTermPrediction;
        alignas(32) FilterBank::Frame samples;
    };
    struct Block; // one call's state

    [[nodiscard]] int32_t decodeElements(Block& block);
    [[nodiscard]] int32_t readProgram(Block& block);
    [[nodiscard]] int32_t readFill(Block& block);
    [[nodiscard]] int32_t replicateBands(Block& block, std::span<const uint8_t> payload);
    // Both work on `element_`.
    [[nodiscard]] bool readElement(BitReader& reader, const StreamParameters& stream, int gainOffset,
                                   bool pair);
    [[nodiscard]] int32_t decodeChannels(Block& block);
    static void predictLines(const BandTable& bands, ChannelStream& stream, Channel& channel);
    static void synthesise(const BandTable& bands, int objectType, ChannelStream& stream, Channel& channel);
    void writeSamples(Block& block);

    ChannelElement element_;
    NoiseSubstitution noise_;
    std::array<std::unique_ptr<Channel>, maxChannels> channels_; // by order of decoding
    std::optional<ProgramConfig> program_;
    std::unique_ptr<SbrDecoder> sbr_;
    bool parametricStereoOff_ = false;
    // The largest frame, and room for it to be rearranged.
    alignas(16) std::array<int16_t, maxChannels * 2 * frameLength> output_;
};

} // namespace tonvale::aac
