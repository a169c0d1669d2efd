/*
 * Turns numbered settings and queries, passed as an untyped pointer, into changes to the decoder's
 * state and answers from it. The id alone decides what the pointer is read as: a 32-bit number, a
 * KWAudioFormat or a KWBuffer. Stream facts go to stream_, output choices to options_ and some
 * straight to frames_. A codec header can replace the object type, rate and channels set before
 * it, so the later call wins. Once a frame has been decoded, queries for the rate answer from that
 * frame instead of the settings.
 */
#include "AacDecoder.h"
#include "Results.h"

#include <algorithm>

namespace tonvale::aac {

using namespace codec_result;

int32_t AacDecoder::setParam(uint32_t id, const void* value) {
    const auto number = [&] { return *static_cast<const uint32_t*>(value); };
    switch (id) {
    case codec_param::format: {
        const auto& format = *static_cast<const KWAudioFormat*>(value);
        // A field that is zero or out of range leaves the earlier setting alone, and the call
        // still succeeds.
        if (format.sampleRate != 0)
            stream_.rate = format.sampleRate;
        if (format.channels >= 1 && format.channels <= maxChannels)
            stream_.channels = static_cast<int>(format.channels);
        // Steps of the gain are quarter powers of two, so -32 scales by 2^-8, that is 1/256.
        if (format.bitsPerSample == 16 || format.bitsPerSample == 32)
            options_.gainOffset = format.bitsPerSample == 32 ? -32 : 0;
        return ok;
    }
    case codec_param::sampleRate:
        // Unlike the format case, this refuses a rate that sampleRateIndex doesn't find, and keeps
        // the old one.
        if (sampleRateIndex(number()) < 0)
            return result::badSampleRate;
        stream_.rate = number();
        return ok;
    case codec_param::channelCount:
        if (number() < 1 || number() > maxChannels)
            return result::badChannelCount;
        stream_.channels = static_cast<int>(number());
        return ok;
    case codec_param::flush:
        if (number() != 0)
            flush();
        return ok;
    case codec_param::codecHeader:
        return readCodecHeader(*static_cast<const KWBuffer*>(value));
    case param::profile:
        // The upper limit is tested before the cast, so a huge number can't turn into a negative
        // object type.
        if (number() > 31 || !isSupportedObjectType(static_cast<int>(number())))
            return result::unsupported;
        stream_.objectType = static_cast<int>(number());
        return ok;
    case param::streamForm:
        form_ = static_cast<StreamForm>(number());
        return ok;
    case param::outputMode:
        options_.output.mode = static_cast<OutputMode>(number());
        // Choosing a mode overwrites the selection, so a channelSelection has to be set after the
        // outputMode to last.
        options_.output.selected = options_.output.mode == OutputMode::leftTwice    ? position::frontLeft
                                   : options_.output.mode == OutputMode::rightTwice ? position::frontRight
                                                                                    : position::all;
        return ok;
    case param::channelSelection:
        options_.output.selected = number();
        return ok;
    case param::sbrOff:
        options_.ignoreSbr = number() != 0;
        return ok;
    case param::parametricStereoOff:
        frames_.setParametricStereoOff(number() != 0);
        return ok;
    default:
        return badArgument;
    }
}

int32_t AacDecoder::getParam(uint32_t id, void* value) {
    // The sound's rate can differ from the stream's: SBR can turn 24000 into 48000.
    const uint32_t rate = anyDecoded_ ? sound_.rate : stream_.rate;
    const auto answer = [&](auto number) {
        *static_cast<uint32_t*>(value) = static_cast<uint32_t>(number);
        return ok;
    };
    switch (id) {
    case codec_param::format:
        // Zero means that neither a setting nor a header has given a rate yet; `value` stays
        // unwritten.
        if (rate == 0)
            return notReady;
        *static_cast<KWAudioFormat*>(value) = {
            rate, anyDecoded_ ? sound_.channels : static_cast<uint32_t>(stream_.channels), 16};
        return ok;
    case codec_param::sampleRate:
        return answer(rate);
    case codec_param::channelCount:
        return answer(stream_.channels);
    case param::profile:
        return answer(stream_.objectType);
    case param::streamForm:
        return answer(form_);
    case param::outputMode:
        return answer(options_.output.mode);
    case param::channelMode:
        return answer(channelMode_);
    case param::reserved:
        return ok;
    default:
        return badArgument;
    }
}

int32_t AacDecoder::readCodecHeader(const KWBuffer& header) {
    if (!header.data || header.size <= 0)
        return badArgument;
    const std::span<const uint8_t> data(header.data,
                                        std::min(static_cast<size_t>(header.size), size_t{1024}));
    BitReader reader(data);
    if (isAdifHeader(data))
        return takeAdifHeader(reader);
    const AudioSpecificConfig config = readAudioSpecificConfig(reader);
    // Tested before the first assignment, so a refused configuration leaves stream_ as it was.
    if (config.channelConfiguration > 7)
        return result::badChannelCount;
    stream_.objectType = config.objectType;
    if (config.rate != 0)
        stream_.rate = config.rate;
    if (config.channelConfiguration != 0)
        stream_.channels = channelsOfConfiguration(config.channelConfiguration);
    // With zero here, channelLayout() goes by the channel count instead.
    stream_.configuration = 0;
    // Configuration 0 means that the channels are spelled out in a program config, which comes
    // after the coder config; that must be skipped first to reach it.
    if (config.channelConfiguration == 0) {
        skipCoderConfig(reader, config.objectType);
        const ProgramConfig program = readProgramConfig(reader);
        // A truncated program never reaches frames_. If it is cut short or refused, the old
        // channel count stays and the header is still accepted.
        if (!reader.overrun() && frames_.setProgram(program))
            stream_.channels = program.channels();
    }
    return ok;
}

} // namespace tonvale::aac
