/*
 * Drives the decoding of a stream: takes one frame from it, lets the decoder of its layer fill
 * subbands_, and has the polyphase filter bank turn these into 16-bit sound. Decoding and output
 * are separate steps, so a frame that finds too little room waits in subbands_ for the next call.
 */
#include "MP3Decoder.h"

#include "CodecGetters.h"
#include "LayersIAndII.h"

namespace tonvale {
namespace mp3 {
namespace {

constexpr auto frameError = static_cast<int32_t>(0x82010001);

} // namespace

int32_t MP3Decoder::setInputData(const KWBuffer& input) {
    stream_.setInput({input.data, static_cast<size_t>(input.size)});
    return codec_result::ok;
}

int32_t MP3Decoder::getOutputData(KWBuffer& output, KWAudioFormat* format) {
    const int32_t capacity = output.size;
    // Stays 0 unless sound is written, so a caller who tries again has to set the capacity anew.
    output.size = 0;
    if (!pending_) {
        const auto frame = stream_.next();
        if (!frame)
            return codec_result::needMoreInput;
        if (!decode(*frame))
            return frameError;
    }
    // In bytes: 36 slots of 32 sub-bands in stereo make 36 * 32 * 2 * 2 = 4608.
    const int32_t needed = subbands_.slots * bandCount * header_.channels * 2;
    // Settled before the filter bank runs, as that works on history_ and should see each frame
    // once.
    pending_ = capacity < needed;
    if (pending_)
        return codec_result::outputTooSmall;
    filterBank().polyphase(subbands_, history_, header_.channels, output.data);
    output.size = needed;
    if (format)
        *format = format_;
    return codec_result::ok;
}

bool MP3Decoder::decode(const Frame& frame) {
    header_ = frame.header;
    format_ = {header_.sampleRate, static_cast<uint32_t>(header_.channels), 16};
    // Otherwise Layer III would join this frame to main data from before the gap.
    if (!frame.follows)
        layerIII_.forgetMainData();
    const bool decoded = header_.layer == 1   ? kwMP3DecLayerI(header_, frame.data, subbands_)
                         : header_.layer == 2 ? kwMP3DecLayerII(header_, frame.data, subbands_)
                                              : layerIII_.decode(header_, frame.data, subbands_);
    if (decoded)
        stream_.confirm(header_);
    return decoded;
}

void MP3Decoder::flush() {
    stream_.flush();
    // Drops overlaps and scale factors along with the kept bytes. header_ and format_ stay, so
    // getParam() still answers with the last values.
    layerIII_ = {};
    history_ = {};
    pending_ = false;
}

int32_t MP3Decoder::setParam(uint32_t id, const void* value) {
    switch (id) {
    case codec_param::format: // holds until the next frame says otherwise
        format_ = *static_cast<const KWAudioFormat*>(value);
        format_.bitsPerSample = 16;
        return codec_result::ok;
    case codec_param::flush:
        if (*static_cast<const int32_t*>(value))
            flush();
        return codec_result::ok;
    // Accepted but not used: format and layer come from the frame headers.
    case codec_param::codecHeader:
        return codec_result::ok;
    default:
        return codec_result::badArgument;
    }
}

int32_t MP3Decoder::getParam(uint32_t id, void* value) {
    switch (id) {
    case codec_param::format:
        *static_cast<KWAudioFormat*>(value) = {format_.sampleRate, format_.channels, 16};
        return codec_result::ok;
    case codec_param::bitRate:
        *static_cast<uint32_t*>(value) = header_.bitRate;
        return codec_result::ok;
    default:
        return codec_result::badArgument;
    }
}

} // namespace mp3

int32_t kwGetMP3DecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<mp3::MP3Decoder>(table);
}

} // namespace tonvale
