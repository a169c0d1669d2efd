/*
 * Decodes one raw data block by reading elements until the end marker. An audio element is parsed
 * into `element_`, has its spectra completed and is synthesised into the samples of its channels;
 * a fill element after it may then extend those samples to twice the rate. The 16-bit result
 * gathers in `output_`, where it is finally mixed for the caller. `Block` carries the state of one
 * call, while the channels, the program and the SBR decoder live on between calls, so blocks must
 * be decoded in order.
 */
#include "FrameDecoder.h"

#include "KWAudioCodecAPI.h"
#include "Results.h"
#include "Simd.h"
#include "StereoTools.h"
#include "TemporalNoiseShaping.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

// The values are the three-bit ids in the stream, so their order is fixed.
enum ElementId : uint32_t {
    singleChannel,
    channelPair,
    coupling,
    lfeChannel,
    dataStream,
    programConfig,
    fill,
    end,
};

constexpr int16_t toSample(float value) {
    return static_cast<int16_t>(std::clamp(value, -32768.f, 32767.f) + (value < 0 ? -0.5f : 0.5f));
}

// Sixteen-bit samples of both channels side by side in each 32-bit value.
void interleave(const FilterBank::Frame& left, const FilterBank::Frame& right, int16_t* out) {
    // Added to a value in range, it leaves the nearest whole number in the low bits.
    constexpr float magic = 12582912.f;
    // The constant is 1.5 × 2^23, where neighbouring floats lie 1 apart, so the sum's low 16 bits
    // hold the value in two's complement: -1 gives 0xFFFF. That holds only within range, hence the
    // limits first.
    const auto rounded = [](Float4 v) {
        const Float4 lowest = Float4{} - 32768.f, highest = Float4{} + 32767.f;
        v = v > lowest ? v : lowest;
        v = v < highest ? v : highest;
        return reinterpret_cast<Int4>(v + magic);
    };
    for (int n = 0; n < frameLength; n += 4) {
        // The mask removes the upper bits of the left value, which would spoil the right one; the
        // shift drops those of the right value itself.
        const Int4 pair = (rounded(load(&left[n])) & 0xFFFF) | (rounded(load(&right[n])) << 16);
        std::memcpy(out + 2 * n, &pair, sizeof pair);
    }
}

void skipDataStream(BitReader& reader) {
    reader.read(4); // instance tag
    const bool aligned = reader.flag();
    uint32_t bytes = reader.read(8);
    // A count of 255 says that a second byte is to be added: 255 and 10 make 265 bytes.
    if (bytes == 255)
        bytes += reader.read(8);
    if (aligned)
        reader.alignToByte();
    reader.skip(bytes * 8);
}

// 15 announces another byte, counted from 14, so 15 followed by 1 means 15 bytes. The largest
// length is 14 + 255 = 269, for which the payload buffer in `readFill` is sized.
uint32_t readFillLength(BitReader& reader) {
    const uint32_t bytes = reader.read(4);
    return bytes == 15 ? 14 + reader.read(8) : bytes;
}

} // namespace

// `decoded` is also the index in `channels_` at which the next element's channels go.
struct FrameDecoder::Block {
    BitReader& reader;
    StreamParameters& stream;
    const FrameOptions& options;
    ChannelLayout layout;
    int decoded = 0; // channels
    int stride = 0;  // of the output, once anything is written
    bool replicated = false;
    bool replicationPending = false; // `element_` may still get its high bands
};

// The caller's `stream` is updated while elements are read, so what a block reveals about channels
// or rate also holds for the blocks after it, even when this one fails later.
int32_t FrameDecoder::decode(BitReader& reader, StreamParameters& stream, const FrameOptions& options,
                             Sound& sound) {
    if (sampleRateIndex(stream.rate) < 0) // callers may set any
        return result::badSampleRate;
    Block block{reader, stream, options, {}};
    reader.startBytesHere();
    if (const int32_t failure = decodeElements(block))
        return failure;
    reader.alignToByte();
    // A block that ends without any audio element counts as damaged.
    if (block.decoded == 0)
        return result::syntaxError;

    // With replication the sound is already in `output_`, written element by element, and must not
    // be overwritten.
    if (!block.replicated)
        writeSamples(block);
    const size_t moments = block.replicated ? 2 * frameLength : frameLength;
    const DecodedFrame frame{std::span(output_).first(moments * block.stride), block.stride, block.decoded,
                             stream.channels};
    // The mix works within `output_` and may change the number of channels, so the span handed out
    // is measured by its result, not by the stride.
    sound.channels = static_cast<uint32_t>(mixForOutput(frame, block.layout, options.output));
    sound.samples = std::span(output_).first(moments * sound.channels);
    sound.rate = block.replicated ? stream.rate * 2 : stream.rate;
    return codec_result::ok;
}

int32_t FrameDecoder::decodeElements(Block& block) {
    // `first` lets a program configuration through only as the opening element, before any channel
    // has been placed by an older one.
    for (bool first = true;; first = false) {
        const uint32_t id = block.reader.read(3);
        int32_t status = codec_result::ok;
        switch (id) {
        case singleChannel:
        case channelPair:
        case lfeChannel:
            block.reader.read(4); // instance tag
            // The first audio element settles the channel count and the layout for the whole
            // block. An unknown count (0) comes from the program or else becomes 2, and a pair
            // raises a count of 1 to 2.
            if (block.decoded == 0) {
                if (block.stream.channels == 0)
                    block.stream.channels = program_ ? program_->channels() : 2;
                if (id == channelPair)
                    block.stream.channels = std::max(block.stream.channels, 2);
                block.layout = channelLayout(block.stream, program_, id == channelPair);
            }
            if (!readElement(block.reader, block.stream, block.options.gainOffset, id == channelPair))
                return result::syntaxError;
            status = decodeChannels(block);
            break;
        case dataStream:
            skipDataStream(block.reader);
            break;
        case programConfig:
            status = first ? readProgram(block) : result::syntaxError;
            break;
        case fill:
            status = readFill(block);
            break;
        case end:
            return block.reader.overrun() ? result::syntaxError : codec_result::ok;
        default:
            return result::syntaxError;
        }
        if (status != codec_result::ok)
            return status;
        // Ends the loop at the first element that ran past the data.
        if (block.reader.overrun())
            return result::syntaxError;
    }
}

// A configuration holds when it fits what is known of the stream.
int32_t FrameDecoder::readProgram(Block& block) {
    const ProgramConfig config = readProgramConfig(block.reader);
    const int known = sampleRateIndex(block.stream.rate);
    // A channel count of 0 means not yet known and fits any configuration. `setProgram` stands
    // last because it stores what it accepts, so a configuration that fails an earlier test leaves
    // the old program in place. The range test also guards the table lookup below.
    if ((block.stream.channels != 0 && config.channels() != block.stream.channels) ||
        (known > 0 && config.rateIndex != known) ||
        config.rateIndex >= static_cast<int>(sampleRates.size()) || !setProgram(config))
        return result::syntaxError;
    block.stream.channels = config.channels();
    block.stream.rate = sampleRates[config.rateIndex];
    block.stream.objectType = config.objectType;
    return codec_result::ok;
}

// The limit matches the size of `channels_` and `output_`. A refused configuration leaves the
// previous one in force.
bool FrameDecoder::setProgram(const ProgramConfig& config) {
    if (config.channels() == 0 || config.channels() > maxChannels)
        return false;
    program_ = config;
    return true;
}

// Overwrites `element_`, as does a call from `isComplete`. That is harmless to decoding, which
// uses `element_` only after parsing an element in the same block.
bool FrameDecoder::readElement(BitReader& reader, const StreamParameters& stream, int gainOffset, bool pair) {
    const ChannelSyntax syntax{bandTable(sampleRateIndex(stream.rate)), stream.objectType, gainOffset};
    return pair ? readChannelPair(reader, syntax, element_) : readSingleChannel(reader, syntax, element_);
}

int32_t FrameDecoder::decodeChannels(Block& block) {
    // Comes before any indexing by `decoded`, so an element with more channels than the stream has
    // left is refused before it touches state.
    if (block.decoded + element_.channels > block.stream.channels)
        return result::syntaxError;
    const BandTable& bands = bandTable(sampleRateIndex(block.stream.rate));
    // Channels are made when first needed and then kept, since their overlap must last into the
    // next block.
    for (int c = 0; c < element_.channels; ++c)
        if (auto& channel = channels_[block.decoded + c]; !channel)
            channel = std::make_unique<Channel>();

    // The order counts, as these steps rewrite the same spectra. Mid/side is undone before
    // prediction, which works on single channels, and intensity comes after it because it derives
    // the right channel from the finished left one.
    decodeMidSide(bands, element_);
    if (block.stream.objectType == object_type::main)
        for (int c = 0; c < element_.channels; ++c)
            predictLines(bands, element_.channel[c], *channels_[block.decoded + c]);
    decodeIntensity(bands, element_);
    noise_.apply(bands, element_);
    for (int c = 0; c < element_.channels; ++c) {
        const int index = block.decoded + c;
        // A channel that the output does not select is not synthesised but zeroed, so that later
        // steps still find a full frame to read. A mono stream is synthesised whatever the
        // selection.
        if (block.stream.channels == 1 || block.options.output.selects(block.layout.positionOfChannel(index)))
            synthesise(bands, block.stream.objectType, element_.channel[c], *channels_[index]);
        else
            channels_[index]->samples.fill(0);
    }
    block.decoded += element_.channels;
    // Opens the way for one SBR payload, which belongs to the element just decoded.
    block.replicationPending = true;
    return codec_result::ok;
}

void FrameDecoder::predictLines(const BandTable& bands, ChannelStream& stream, Channel& channel) {
    if (!channel.mainPrediction)
        channel.mainPrediction = std::make_unique<MainPrediction>();
    channel.mainPrediction->apply(bands, stream);
}

void FrameDecoder::synthesise(const BandTable& bands, int objectType, ChannelStream& stream,
                              Channel& channel) {
    // Prediction needs the overlap and window shape of the previous frame, so it must run before
    // the filter bank replaces them; `update` then takes in the new samples and overlap.
    if (objectType == object_type::longTermPrediction) {
        if (!channel.longTermPrediction)
            channel.longTermPrediction = std::make_unique<LongTermPrediction>();
        channel.longTermPrediction->apply(bands, objectType, channel.bank, stream);
    }
    shapeNoise(bands, objectType, stream);
    channel.bank.synthesise(stream.ics, stream.spectrum, channel.samples);
    // Tests for the object rather than the object type, so a history once begun is kept up.
    if (channel.longTermPrediction)
        channel.longTermPrediction->update(channel.samples, channel.bank);
}

int32_t FrameDecoder::readFill(Block& block) {
    const uint32_t bytes = readFillLength(block.reader);
    // Only peeked at, so the four bits remain part of the payload's first byte.
    const uint32_t extension = bytes > 0 ? block.reader.peek(4) : 0;
    // Fill data is skipped by its full length, which keeps the reader in step, when it has another
    // type, is unwanted, or has no element waiting for it.
    if ((extension != 13 && extension != 14) || block.options.ignoreSbr || !block.replicationPending) {
        block.reader.skip(bytes * 8);
        return codec_result::ok;
    }
    std::array<uint8_t, 14 + 255> payload;
    std::generate_n(payload.begin(), bytes, [&] { return static_cast<uint8_t>(block.reader.read(8)); });
    return replicateBands(block, std::span(payload).first(bytes));
}

int32_t FrameDecoder::replicateBands(Block& block, std::span<const uint8_t> payload) {
    if (!sbr_) {
        sbr_ = std::make_unique<SbrDecoder>();
        sbr_->setParametricStereoOff(parametricStereoOff_);
    }
    // `decoded` has already moved past the element: after a single channel and a pair it is 3, so
    // the pair starts at 1.
    const int first = block.decoded - element_.channels;
    const SbrElement sbrElement{element_.channels == 2, first, block.stream.channels,
                                static_cast<int>(block.stream.rate)};
    if (sbr_->readPayload(sbrElement, payload) != codec_result::ok)
        return result::sbrError;
    // Known only once the payload is read. One channel then yields two, which is accepted only if
    // it is the first and so far only one of the block.
    const bool parametricStereo = element_.channels == 1 && sbr_->parametricStereo();
    if (parametricStereo && block.decoded > 1)
        return result::sbrError;
    // The first payload fixes the stride for the block. Parametric stereo needs at least 2, even
    // in a stream of one channel.
    if (!block.replicated) {
        block.replicated = true;
        block.stride = parametricStereo ? std::max(2, block.stream.channels) : block.stream.channels;
        // Channels without a payload of their own stay silent.
        std::fill_n(output_.begin(), 2 * frameLength * block.stride, int16_t{0});
    }

    std::array<SbrChannel, 2> sbrChannels;
    // Output starts at the channel's slot and advances by the stride, so the results interleave
    // directly in `output_`.
    for (int c = 0; c < element_.channels; ++c)
        sbrChannels[c] = {channels_[first + c]->samples.data(),
                          &output_[block.layout.slotOfChannel[first + c]], block.stride};
    if (sbr_->decode(sbrElement, std::span(sbrChannels).first(element_.channels)) != codec_result::ok)
        return result::sbrError;
    // Counts the second channel, which was made from the first and has no samples in `channels_`.
    if (parametricStereo)
        ++block.decoded;
    block.replicationPending = false;
    return codec_result::ok;
}

void FrameDecoder::writeSamples(Block& block) {
    // One or two decoded channels are packed tightly whatever the stream announces; from three on
    // the full width is kept, and slots that no channel fills stay silent.
    block.stride = block.decoded <= 2 ? block.decoded : block.stream.channels;
    if (block.decoded == 2 && block.stride == 2) {
        interleave(channels_[0]->samples, channels_[1]->samples, output_.data());
        return;
    }
    std::fill_n(output_.begin(), frameLength * block.stride, int16_t{0});
    for (int c = 0; c < block.decoded; ++c) {
        // A lone channel goes to slot 0, since the slot from its layout could lie outside a stride
        // of 1.
        int16_t* out = &output_[block.stride == 1 ? 0 : block.layout.slotOfChannel[c]];
        for (const float sample : channels_[c]->samples) {
            *out = toSample(sample);
            out += block.stride;
        }
    }
}

// Parses the elements without synthesising them. The reader is a copy, and so are the parameters,
// so the caller's position and stream stay as they were.
bool FrameDecoder::isComplete(BitReader reader, const StreamParameters& stream) {
    StreamParameters parameters = stream;
    reader.startBytesHere();
    for (bool damaged = false; !damaged && !reader.overrun();) {
        switch (const uint32_t id = reader.read(3)) {
        case singleChannel:
        case channelPair:
        case lfeChannel:
            reader.read(4);
            damaged = !readElement(reader, parameters, 0, id == channelPair);
            break;
        case dataStream:
            skipDataStream(reader);
            break;
        case programConfig:
            // The object type affects how later elements are parsed, so it has to be taken over
            // here too.
            parameters.objectType = readProgramConfig(reader).objectType;
            break;
        case fill:
            reader.skip(readFillLength(reader) * 8);
            break;
        default:
            return !reader.overrun();
        }
    }
    return !reader.overrun(); // damage that more bytes won't mend counts as complete
}

// Channels and the SBR decoder are made on demand, so either may still be absent.
void FrameDecoder::clear() {
    for (auto& channel : channels_)
        if (channel)
            channel->bank.clear();
    if (sbr_)
        sbr_->flush();
}

// Remembered as well as passed on, because `replicateBands` may create the decoder only later and
// then hands it this setting.
void FrameDecoder::setParametricStereoOff(bool off) {
    parametricStereoOff_ = off;
    if (sbr_)
        sbr_->setParametricStereoOff(off);
}

} // namespace tonvale::aac
