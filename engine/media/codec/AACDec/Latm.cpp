/*
 * Reads the LOAS and LATM headers around AAC payloads. A frame's length comes first, then
 * readConfig() takes a new stream configuration or keeps the last one, and readPayloadLength()
 * relies on the length type remembered from it. Fields of no interest are still read, since each
 * one's place depends on those before it.
 */
#include "Latm.h"

#include "KWAudioCodecAPI.h"
#include "Results.h"

namespace tonvale::aac {
namespace {

int readObjectType(BitReader& reader) {
    const uint32_t type = reader.read(5);
    // 31 is an escape with 6 more bits behind it: 31 and then 10 give 42.
    return static_cast<int>(type == 31 ? 32 + reader.read(6) : type);
}

uint32_t readRate(BitReader& reader) {
    const uint32_t index = reader.read(4);
    // 15 says that the rate itself follows in 24 bits.
    if (index == 15)
        return reader.read(24);
    return index < sampleRates.size() ? sampleRates[index] : 0;
}

// LatmGetValue
uint32_t readValue(BitReader& reader) {
    // The field holds the byte count less one: 1 means 2 bytes, so 16 bits are read.
    const uint32_t bytes = reader.read(2) + 1;
    return reader.read(bytes * 8);
}

void skipGaSpecificConfig(BitReader& reader, int objectType) {
    reader.read(1);    // frame length
    if (reader.flag()) // depends on a core coder
        reader.read(14);
    const bool extended = reader.flag();
    if (objectType == 6 || objectType == 20)
        reader.read(3);
    if (!extended)
        return;
    if (objectType == 22)
        reader.read(16);
    if (objectType == 17 || objectType == 19 || objectType == 20 || objectType == 23)
        reader.read(3);
    reader.read(1);
}

} // namespace

AudioSpecificConfig readAudioSpecificConfig(BitReader& reader) {
    AudioSpecificConfig config;
    config.objectType = readObjectType(reader);
    config.rate = readRate(reader);
    config.channelConfiguration = static_cast<int>(reader.read(4));
    return config;
}

void skipCoderConfig(BitReader& reader, int objectType) {
    int coder = objectType;
    // These types wrap another coder: a second rate and the inner type follow, and the inner type
    // decides what comes next.
    if (coder == object_type::spectralBandReplication || coder == object_type::parametricStereo) {
        readRate(reader);
        coder = readObjectType(reader);
    }
    // Lets through 1 to 4, 6, 7, 17 and 19 to 23.
    if (coder != 0 && coder != 5 && (coder < 8 || coder > 16) && coder != 18 && coder <= 23)
        skipGaSpecificConfig(reader, coder);
}

size_t LatmReader::frameLength(std::span<const uint8_t> bytes) {
    BitReader reader(bytes);
    if (reader.read(11) != 0x2B7)
        return 0;
    // The length field doesn't count the header: 100 gives 103.
    return reader.read(13) + headerLength;
}

int32_t LatmReader::readConfig(BitReader& reader, StreamParameters& stream) {
    if (reader.flag()) // the same as before
        return subFrames_ > 0 ? codec_result::ok : result::unsupported;
    return readStreamMuxConfig(reader, stream);
}

int32_t LatmReader::readStreamMuxConfig(BitReader& reader, StreamParameters& stream) {
    // Cleared first and set last, so that after a failure no later frame can reuse a half-read
    // configuration.
    subFrames_ = 0;
    const bool version1 = reader.flag();
    if (version1) {
        if (reader.flag())
            return result::unsupported;
        readValue(reader); // buffer fullness
    }
    const bool sameTimeFraming = reader.flag();
    const int frames = static_cast<int>(reader.read(6)) + 1;
    // Both fields hold a count less one, so 0 means one program and one layer.
    if (!sameTimeFraming || reader.read(4) != 0 || reader.read(3) != 0) // programs, layers
        return result::unsupported;

    const size_t configLength = version1 ? readValue(reader) : 0;
    const size_t configStart = reader.position();
    const AudioSpecificConfig config = readAudioSpecificConfig(reader);
    skipCoderConfig(reader, config.objectType);
    // Version 1 gives the configuration's length in bits, so whatever is left unread of it can be
    // skipped. Version 0 gives none, and reading goes on right here.
    if (const size_t read = reader.position() - configStart; read < configLength)
        reader.skip(configLength - read);

    // With type 0 each payload brings its own length. Type 1 fixes it here: a field of 0 means (0
    // + 20) * 8 = 160 bits.
    frameLengthType_ = reader.read(3);
    if (frameLengthType_ == 0)
        reader.read(8); // buffer fullness
    else if (frameLengthType_ == 1)
        fixedFrameLength_ = (reader.read(9) + 20) * 8;
    else
        return result::unsupported; // of other coders
    if (reader.flag()) {            // other data after the payloads: its length
        if (version1)
            readValue(reader);
        else
            while (reader.read(9) & 0x100) {
            }
    }
    if (reader.flag())
        reader.read(8); // checksum

    // One check covers all the reads above before their values reach `stream`.
    if (reader.overrun() || !isSupportedObjectType(config.objectType))
        return result::unsupported;
    // Configuration 7 means 8 channels; 0 gives no channel count and is refused.
    const int channels = config.channelConfiguration == 7 ? 8 : config.channelConfiguration;
    if (channels < 1 || channels > maxChannels)
        return result::badChannelCount;
    if (sampleRateIndex(config.rate) < 0)
        return result::badSampleRate;
    stream = {channels, config.channelConfiguration, config.rate, config.objectType};
    subFrames_ = frames;
    return codec_result::ok;
}

size_t LatmReader::readPayloadLength(BitReader& reader) const {
    return frameLengthType_ == 1 ? fixedFrameLength_ : readByteSum(reader) * 8;
}

size_t readByteSum(BitReader& reader) {
    size_t sum = 0;
    uint32_t byte;
    // 255, 255 and 10 add up to 520; a sum of exactly 255 needs a 0 behind it.
    do {
        byte = reader.read(8);
        sum += byte;
    } while (byte == 255);
    return sum;
}

} // namespace tonvale::aac
