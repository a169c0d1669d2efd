/*
 * Decodes AAC in raw, ADIF, ADTS, LATM or LOAS form to 16-bit samples, one block per call. After
 * setInputData(), getOutputData() is called until it returns needMoreInput. Opening a packet only
 * notes its size, the bit where its next block starts and the number of blocks; decodeBlock()
 * takes them one by one and consumes the bytes after the last. Decoded sound stays pending until
 * the caller's buffer can hold it.
 */
#include "AacDecoder.h"

#include "CodecGetters.h"
#include "Results.h"

#include <algorithm>
#include <cstring>

namespace tonvale {

int32_t kwGetAACDecAPI(KWAudioCodecAPI* table) {
    return fillCodecTable<aac::AacDecoder>(table);
}

namespace aac {

using namespace codec_result;

int32_t AacDecoder::setInputData(const KWBuffer& buffer) {
    input_.set({buffer.data, static_cast<size_t>(buffer.size)});
    // An open packet is described by positions in the old unread bytes, which no longer hold.
    packet_ = {};
    return ok;
}

// `output.size` is the capacity on entry and the number of bytes written on return. It is 0 after
// a failure, but also with `ok` when a block was discarded, so an empty result isn't the end.
int32_t AacDecoder::getOutputData(KWBuffer& output, KWAudioFormat* format) {
    const int32_t capacity = output.size;
    output.size = 0;
    if (!pending_) {
        if (const int32_t failure = decodeNext())
            return failure;
        anyDecoded_ = anyDelivered_ = true;
        // AAC builds a block partly from the one before it, which flush() has dropped, so the
        // first block after a flush isn't whole.
        if (discardNext_) {
            discardNext_ = false;
            return ok;
        }
        pending_ = true;
    }
    const auto bytes = static_cast<int32_t>(sound_.samples.size_bytes());
    // The sound stays pending, so a call with a larger buffer gets the same block without decoding
    // again.
    if (capacity < bytes)
        return outputTooSmall;
    std::memcpy(output.data, sound_.samples.data(), sound_.samples.size_bytes());
    output.size = bytes;
    if (format)
        *format = {sound_.rate, sound_.channels, 16};
    pending_ = false;
    return ok;
}

int32_t AacDecoder::decodeNext() {
    if (input_.unread().empty())
        return needMoreInput;
    if (packet_.blocksLeft == 0) {
        const int32_t status = openPacket();
        // A frame cut off by the end of the input is kept for the next one to complete. Raw form
        // has no frame lengths: openRaw() takes whatever is unread as a packet.
        if (status == needMoreInput && form_ != StreamForm::raw)
            input_.carryOver();
        if (status != ok)
            return status;
    }
    return decodeBlock();
}

int32_t AacDecoder::openPacket() {
    // An ADIF file starts with it, and is read from its start after each seek.
    if ((!anyDecoded_ || form_ == StreamForm::adif) && isAdifHeader(input_.unread()))
        return openAdif();
    switch (form_) {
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

// For forms whose frames don't describe the stream themselves: openRaw() and openLatm() ask before
// they open a packet.
int32_t AacDecoder::checkStream() const {
    if (!isSupportedObjectType(stream_.objectType))
        return result::unsupported;
    return sampleRateIndex(stream_.rate) < 0 ? result::badSampleRate : ok;
}

int32_t AacDecoder::openRaw() {
    const auto bytes = input_.unread();
    // All unread bytes go, or the next call would meet the same ones and fail again.
    if (const int32_t failure = checkStream()) {
        input_.consume(bytes.size());
        return failure;
    }
    // ADIF blocks carry no length, so the block has to be checked for completeness before decoding
    // starts.
    if (form_ == StreamForm::adif && !frames_.isComplete(BitReader(bytes), stream_))
        return needMoreInput;
    // A stream said to be raw whose inputs keep starting with headers isn't.
    constexpr int enoughHeaders = 3;
    // These two bytes are the ADTS sync word. The third such input changes the form, but is itself
    // still opened as raw; the change counts from the next packet.
    if (!anyDecoded_ && bytes.size() >= 8 && bytes[0] == 0xFF && bytes[1] >= 0xF0 &&
        ++adtsInRawForm_ == enoughHeaders)
        form_ = StreamForm::adts;
    // One block from bit 0. decodeBlock() consumes only what the block used, so any bytes behind
    // it open the next packet.
    packet_ = {bytes.size(), 0, 1, false};
    return ok;
}

int32_t AacDecoder::openAdif() {
    const auto bytes = input_.unread();
    BitReader reader(bytes);
    if (const int32_t failure = takeAdifHeader(reader)) {
        // A header that is merely cut off stays unread, to be read again from its start with more
        // input.
        if (failure != needMoreInput)
            input_.consume(bytes.size());
        return failure;
    }
    input_.consume(reader.position() / 8);
    // If this asks for more input, the header is already gone and the form set, so the next call
    // comes straight to openRaw().
    return openRaw();
}

int32_t AacDecoder::takeAdifHeader(BitReader& reader) {
    ProgramConfig program;
    if (const int32_t failure = readAdifHeader(reader, stream_, program))
        return failure;
    form_ = StreamForm::adif;
    const int channels = program.channels();
    // Two channels in two front elements are two single ones, not a pair.
    channelMode_ = channels == 1                ? ChannelMode::mono
                   : channels > 2               ? ChannelMode::many
                   : program.frontElements == 2 ? ChannelMode::dualOrProgram
                                                : ChannelMode::stereo;
    return ok;
}

int32_t AacDecoder::openAdts() {
    AdtsSync::Found found;
    do { // more bytes may show when some from earlier inputs have gone
        found = adts_.find(input_.unread(), !anyDelivered_);
        input_.consume(found.skipped);
    } while (!found.header && found.skipped > 0);
    // The incomplete frame isn't consumed, so decodeNext() can carry it over.
    if (!found.header || found.header->frameLength > input_.unread().size())
        return needMoreInput;
    const AdtsHeader& header = *found.header;

    constexpr int ssrProfile = 3;
    constexpr int toleratedSsrHeaders = 5;
    // Counts such headers in a row: five are let through, the sixth and those after it are
    // refused, and one header of another type starts the count again.
    ssrHeaders_ = header.objectType == ssrProfile ? ssrHeaders_ + 1 : 0;
    if (ssrHeaders_ > toleratedSsrHeaders) {
        input_.consume(header.frameLength);
        return result::unsupported;
    }
    const int configuration = header.channelConfiguration;
    channelMode_ = configuration == 0   ? ChannelMode::dualOrProgram
                   : configuration == 1 ? ChannelMode::mono
                   : configuration == 2 ? ChannelMode::stereo
                                        : ChannelMode::many;
    stream_ = {channelsOfConfiguration(configuration), configuration, sampleRates[header.rateIndex],
               header.objectType};
    // The position is in bits: a header of 7 bytes puts the first block at 56. Only a protected
    // frame of several blocks has a checksum behind each block for decodeBlock() to skip.
    packet_ = {header.frameLength, header.headerLength() * 8, header.blocks,
               header.protectedByCrc && header.blocks > 1};
    return ok;
}

// Its length first, then one raw data block; the configuration came as codec header.
int32_t AacDecoder::openLatm() {
    const auto bytes = input_.unread();
    BitReader reader(bytes);
    const size_t length = readByteSum(reader) + reader.position() / 8;
    if (reader.overrun() || length > bytes.size())
        return needMoreInput;
    if (const int32_t failure = checkStream()) {
        input_.consume(length);
        return failure;
    }
    packet_ = {length, reader.position(), 1, false};
    return ok;
}

int32_t AacDecoder::openLoas() {
    const auto bytes = input_.unread();
    if (bytes.size() < LatmReader::headerLength)
        return needMoreInput;
    const size_t length = LatmReader::frameLength(bytes);
    // No header starts here. The search begins at byte 1, so each call makes progress, and stops
    // at the last byte at the latest, as that may be the first half of a sync word.
    if (length == 0) {
        // On to what may be the next frame.
        size_t place = 1;
        while (place + 1 < bytes.size() && (bytes[place] != 0x56 || bytes[place + 1] < 0xE0))
            ++place;
        input_.consume(place);
        return result::unsupported;
    }
    if (length > bytes.size())
        return needMoreInput;
    // Confined to this frame, so a damaged configuration can't be read on into the next.
    BitReader reader(bytes.first(length));
    reader.skip(LatmReader::headerLength * 8);
    if (const int32_t failure = latm_.readConfig(reader, stream_)) {
        input_.consume(length);
        return failure;
    }
    packet_ = {length, reader.position(), latm_.payloads(), false};
    return ok;
}

int32_t AacDecoder::decodeBlock() {
    // Each block gets a new reader; `packet_.position` is what carries the place from one call to
    // the next.
    BitReader reader(input_.unread().first(packet_.bytes));
    reader.skip(packet_.position);
    size_t end = 0;
    // A payload states its length, so the next one is found there, however far the decoder has
    // read.
    if (form_ == StreamForm::loas) {
        const size_t length = latm_.readPayloadLength(reader);
        end = reader.position() + length;
    }
    const int32_t status = frames_.decode(reader, stream_, options_, sound_);

    const bool bounded = form_ != StreamForm::raw && form_ != StreamForm::adif;
    --packet_.blocksLeft;
    // With checksums, a block that ends at bit 1000 puts the next at 1016. A failure gives up the
    // remaining blocks too, since their start is unknown.
    if (status == ok && packet_.blocksLeft > 0) {
        packet_.position = end > 0 ? end : reader.position() + (packet_.checksums ? 16 : 0);
        return ok;
    }
    // What a damaged block leaves of a sample or frame is of no use.
    const size_t used = (reader.position() + 7) / 8;
    input_.consume(bounded || status != ok ? packet_.bytes : std::min(used, packet_.bytes));
    packet_ = {};
    return status;
}

// For a jump within the same stream: form, stream description and channel mode stay, so decoding
// goes on without a new header.
void AacDecoder::flush() {
    frames_.clear();
    input_.clear();
    packet_ = {};
    pending_ = false;
    anyDelivered_ = false;
    discardNext_ = true;
}

} // namespace aac
} // namespace tonvale
