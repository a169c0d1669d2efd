#include "AacDecoder.h"

#include "CodecGetters.h"
#include "Results.h"

#include <cstring>

namespace tonvale {

int32_t kwGetAACDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<aac::AacDecoder>(table);
}

namespace aac {

using namespace codec_result;

int32_t AacDecoder::setInputData(const KWBuffer& buffer) {
    input.set({buffer.data, static_cast<size_t>(buffer.size)});
    packet = {};
    return ok;
}

int32_t AacDecoder::getOutputData(KWBuffer& output, KWAudioFormat* format) {
    const int32_t capacity = output.size;
    output.size = 0;
    if (!pending) {
        if (const int32_t failure = decodeNext())
            return failure;
        anyDecoded = anyDelivered = true;
        if (discardNext) {
            discardNext = false;
            return ok;
        }
        pending = true;
    }
    const auto bytes = static_cast<int32_t>(sound.samples.size_bytes());
    if (capacity < bytes)
        return outputTooSmall;
    std::memcpy(output.data, sound.samples.data(), sound.samples.size_bytes());
    output.size = bytes;
    if (format)
        *format = {sound.rate, sound.channels, 16};
    pending = false;
    return ok;
}

int32_t AacDecoder::decodeNext() {
    if (input.unread().empty())
        return needMoreInput;
    if (packet.blocksLeft == 0) {
        const int32_t status = openPacket();
        if (status == needMoreInput && form != StreamForm::raw)
            input.carryOver();
        if (status != ok)
            return status;
    }
    return decodeBlock();
}

int32_t AacDecoder::openPacket() {
    // An ADIF file starts with it, and is read from its start after each seek.
    if ((!anyDecoded || form == StreamForm::adif) && isAdifHeader(input.unread()))
        return openAdif();
    switch (form) {
    case StreamForm::adts:
        return openAdts();
    case StreamForm::latm:
        return openLatm();
    case StreamForm::loas:
        return openLoas();
    default:
        return openRaw();
    }
}

int32_t AacDecoder::checkStream() const {
    if (!isSupportedObjectType(stream.objectType))
        return result::unsupported;
    return sampleRateIndex(stream.rate) < 0 ? result::badSampleRate : ok;
}

int32_t AacDecoder::openRaw() {
    const auto bytes = input.unread();
    if (const int32_t failure = checkStream()) {
        input.consume(bytes.size());
        return failure;
    }
    if (form == StreamForm::adif && !frames.isComplete({bytes.data(), bytes.size()}, stream))
        return needMoreInput;
    // A stream said to be raw whose inputs keep starting with headers isn't.
    constexpr int enoughHeaders = 3;
    if (!anyDecoded && bytes.size() >= 8 && bytes[0] == 0xFF && bytes[1] >= 0xF0 &&
        ++adtsInRawForm == enoughHeaders)
        form = StreamForm::adts;
    packet = {bytes.size(), 0, 1, false};
    return ok;
}

int32_t AacDecoder::openAdif() {
    const auto bytes = input.unread();
    BitReader reader(bytes.data(), bytes.size());
    if (const int32_t failure = readAdifHeader(reader, stream)) {
        if (failure != needMoreInput)
            input.consume(bytes.size());
        return failure;
    }
    form = StreamForm::adif;
    input.consume(reader.position() / 8);
    return openRaw();
}

int32_t AacDecoder::openAdts() {
    AdtsSync::Found found;
    do { // more bytes may show when some from earlier inputs have gone
        found = adts.find(input.unread(), !anyDelivered);
        input.consume(found.skipped);
    } while (!found.header && found.skipped > 0);
    if (!found.header || found.header->frameLength > input.unread().size())
        return needMoreInput;
    const AdtsHeader& header = *found.header;

    constexpr int ssrProfile = 3;
    constexpr int toleratedSsrHeaders = 5;
    ssrHeaders = header.objectType == ssrProfile ? ssrHeaders + 1 : 0;
    if (ssrHeaders > toleratedSsrHeaders) {
        input.consume(header.frameLength);
        return result::unsupported;
    }
    const int configuration = header.channelConfiguration;
    channelMode = configuration == 0   ? ChannelMode::dualOrProgram
                  : configuration == 1 ? ChannelMode::mono
                  : configuration == 2 ? ChannelMode::stereo
                                       : ChannelMode::many;
    stream = {channelsOfConfiguration(configuration), configuration,
              sampleRates[header.rateIndex], header.objectType};
    packet = {header.frameLength, header.headerLength() * 8, header.blocks,
              header.protectedByCrc && header.blocks > 1};
    return ok;
}

// Its length first, then one raw data block; the configuration came as codec header.
int32_t AacDecoder::openLatm() {
    const auto bytes = input.unread();
    BitReader reader(bytes.data(), bytes.size());
    const size_t length = readByteSum(reader) + reader.position() / 8;
    if (reader.overrun() || length > bytes.size())
        return needMoreInput;
    if (const int32_t failure = checkStream()) {
        input.consume(length);
        return failure;
    }
    packet = {length, reader.position(), 1, false};
    return ok;
}

int32_t AacDecoder::openLoas() {
    const auto bytes = input.unread();
    if (bytes.size() < LatmReader::headerLength)
        return needMoreInput;
    const size_t length = LatmReader::frameLength(bytes);
    if (length == 0) {
        // On to what may be the next frame.
        size_t place = 1;
        while (place + 1 < bytes.size() && (bytes[place] != 0x56 || bytes[place + 1] < 0xE0))
            ++place;
        input.consume(place);
        return result::unsupported;
    }
    if (length > bytes.size())
        return needMoreInput;
    BitReader reader(bytes.data(), length);
    reader.skip(LatmReader::headerLength * 8);
    if (const int32_t failure = latm.readConfig(reader, stream)) {
        input.consume(length);
        return failure;
    }
    packet = {length, reader.position(), latm.payloads(), false};
    return ok;
}

int32_t AacDecoder::decodeBlock() {
    BitReader reader(input.unread().data(), packet.bytes);
    reader.skip(packet.position);
    size_t end = 0;
    if (form == StreamForm::loas) {
        const size_t length = latm.readPayloadLength(reader);
        end = reader.position() + length;
    }
    const int32_t status = frames.decode(reader, stream, options, sound);

    const bool bounded = form != StreamForm::raw && form != StreamForm::adif;
    --packet.blocksLeft;
    if (status == ok && packet.blocksLeft > 0) {
        packet.position = end > 0 ? end : reader.position() + (packet.checksums ? 16 : 0);
        return ok;
    }
    // What a damaged block leaves of a sample or frame is of no use.
    const size_t used = (reader.position() + 7) / 8;
    input.consume(bounded || status != ok ? packet.bytes : std::min(used, packet.bytes));
    packet = {};
    return status;
}

void AacDecoder::flush() {
    frames.clear();
    input.clear();
    packet = {};
    pending = false;
    anyDelivered = false;
    discardNext = true;
}

} // namespace aac
} // namespace tonvale
