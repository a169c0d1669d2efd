#pragma once

#include "BitReader.h"
#include "StreamParameters.h"

#include <span>

namespace tonvale::aac {

// The start of an AudioSpecificConfig: object type, rate and channels.
struct AudioSpecificConfig {
    int objectType = 0;
    uint32_t rate = 0; // 0: reserved
    int channelConfiguration = 0;
};
AudioSpecificConfig readAudioSpecificConfig(BitReader& reader);

// Goes on behind that start to where a program configuration stands, if there is one.
void skipCoderConfig(BitReader& reader, int objectType);

// The low-overhead multiplex of ISO/IEC 14496-3, 1.7, with one program of one layer.
class LatmReader {
public:
    static constexpr size_t headerLength = 3; // bytes of a LOAS frame before its content

    // The whole LOAS frame's length in bytes; 0: this is none.
    static size_t frameLength(std::span<const uint8_t> bytes);

    // Reads what comes before the payloads of an AudioMuxElement and takes over its
    // stream's parameters; a result code.
    [[nodiscard]] int32_t readConfig(BitReader& reader, StreamParameters& stream);
    int payloads() const { return subFrames_; }

    // The next payload's length in bits.
    [[nodiscard]] size_t readPayloadLength(BitReader& reader) const;

private:
    [[nodiscard]] int32_t readStreamMuxConfig(BitReader& reader, StreamParameters& stream);

    int subFrames_ = 0; // 0: no configuration yet
    uint32_t frameLengthType_ = 0;
    size_t fixedFrameLength_ = 0; // bits
};

// The sum of bytes up to the first that isn't 255.
size_t readByteSum(BitReader& reader);

} // namespace tonvale::aac
