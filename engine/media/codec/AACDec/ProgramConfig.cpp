/*
 * Parses the AAC program configuration and the ADIF header that carries one or more of them.
 * readAdifHeader walks the header field by field, calls readProgramConfig for each program and
 * turns the first one into stream parameters. The fields have no markers between them, so even an
 * unused one has to be read or skipped to keep the next in place.
 */
#include "ProgramConfig.h"

#include "KWAudioCodecAPI.h"
#include "Results.h"

#include <string_view>

namespace tonvale::aac {

ProgramConfig readProgramConfig(BitReader& reader) {
    ProgramConfig config;
    reader.read(4); // instance tag
    config.objectType = static_cast<int>(reader.read(2)) + 1;
    config.rateIndex = static_cast<int>(reader.read(4));
    config.frontElements = static_cast<int>(reader.read(4));
    const uint32_t sideElements = reader.read(4);
    const uint32_t backElements = reader.read(4);
    config.lfeChannels = static_cast<int>(reader.read(2));
    const uint32_t dataElements = reader.read(3);
    const uint32_t couplingElements = reader.read(4);
    if (reader.flag())
        reader.read(4); // mono mix-down element
    if (reader.flag())
        reader.read(4); // stereo mix-down element
    if (reader.flag())
        reader.read(3); // matrix mix-down

    const auto readElements = [&](uint32_t count) {
        int channels = 0;
        for (uint32_t i = 0; i < count; ++i) {
            channels += reader.flag() ? 2 : 1;
            reader.read(4); // tag
        }
        return channels;
    };
    // Only peeks, because readElements reads the same bit again as the flag of the first front
    // element.
    config.pairFirst = reader.peek(1) != 0;
    config.frontChannels = readElements(config.frontElements);
    config.sideChannels = readElements(sideElements);
    config.backChannels = readElements(backElements);
    // LFE and data elements have a 4-bit tag, coupling elements a flag bit more: 1, 2 and 1 of
    // them make 4 + 8 + 5 = 17 bits.
    reader.skip(config.lfeChannels * 4 + dataElements * 4 + couplingElements * 5);
    reader.alignToByte();
    reader.skip(reader.read(8) * 8); // comment
    return config;
}

bool isAdifHeader(std::span<const uint8_t> data) {
    return data.size() >= 5 && std::string_view(reinterpret_cast<const char*>(data.data()), 4) == "ADIF";
}

int32_t readAdifHeader(BitReader& reader, StreamParameters& stream, ProgramConfig& first) {
    reader.read(32);   // "ADIF"
    if (reader.flag()) // copyright identifier
        reader.skip(72);
    reader.read(2); // original, home
    const bool variableRate = reader.flag();
    reader.read(23); // bit rate
    const uint32_t programs = reader.read(4) + 1;
    for (uint32_t i = 0; i < programs; ++i) {
        if (!variableRate)
            reader.read(20); // buffer fullness
        const ProgramConfig config = readProgramConfig(reader);
        if (i == 0)
            first = config;
    }
    // Checked before the fields are judged, since values read past the end mean nothing. `stream`
    // is written only on success, `first` even when input is short.
    if (reader.overrun())
        return codec_result::needMoreInput;

    const int channels = first.channels();
    if (channels == 0 || channels > maxChannels)
        return result::badChannelCount;
    if (!isSupportedObjectType(first.objectType))
        return result::unsupported;
    if (first.rateIndex >= static_cast<int>(sampleRates.size()))
        return result::badSampleRate;
    stream.objectType = first.objectType;
    stream.rate = sampleRates[first.rateIndex];
    // 3 to 5 channels take the layout of 6; 1, 2, 7 and 8 stay as they are.
    stream.channels = channels >= 3 && channels <= 6 ? 6 : channels;
    stream.configuration = 0;
    return codec_result::ok;
}

} // namespace tonvale::aac
