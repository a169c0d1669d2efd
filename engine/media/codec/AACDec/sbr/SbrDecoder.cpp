/*
 * Keeps the SBR state of a stream and brings the core's samples to twice their rate. For each
 * element readPayload comes first and stores header, band tables and levels; decode then runs each
 * channel through analysis, replication of the high bands and synthesis. Without a usable header
 * or known levels, decode leaves out the replication and only up-samples. Headers and tables
 * belong to an element, filter delays and overlap to a channel, and one matrix serves the channels
 * in turn.
 */
#include "SbrDecoder.h"

#include "../Results.h"
#include "../StreamParameters.h"
#include "KWAudioCodecAPI.h"
#include "PsDecoder.h"
#include "SbrHf.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

constexpr unsigned sbrData = 13, sbrDataWithCrc = 14;
constexpr unsigned psExtension = 2;
// Streams of several channels above it are only brought to the doubled rate.
constexpr int highestStereoCoreRate = 24000;

// What is kept per channel element.
struct Element {
    // Zero means that there are no tables to use: payloads are then skipped and decode only
    // up-samples.
    int validHeaders = 0;
    SbrHeaderParams header;
    SbrHeaderParams previousHeader;
    // The last header that tables were built from as it arrived, the final resort of
    // rebuildFromOlderHeader.
    std::optional<SbrHeaderParams> lastGoodHeader;
    int rateIndex = -1; // of the doubled rate
    SbrBandTables tables;
    // Where the replicated range began in the last decode; coreBands after plain up-sampling, when
    // the core filled its bands alone.
    int previousStart = coreBands;
};

// The parsed record is a base class so that flush and reset can clear it by itself and leave the
// filter delays and the overlap alone.
struct Channel : SbrChannelRecord {
    // After a flush, time differences have nothing to refer to. Each flag falls once a frame's
    // first envelope or noise floor comes without a time difference, and it stays down until the
    // next flush.
    bool knowsLevels() {
        data.missesEnvelope = data.missesEnvelope && data.envelopeTimeDelta[0];
        data.missesNoise = data.missesNoise && data.noiseTimeDelta[0];
        return !data.missesEnvelope && !data.missesNoise;
    }

    QmfAnalysis analysis;
    QmfSynthesis synthesis;
    alignas(16) float overlap[2][qmfBands][overlapSlots]{};

    void restoreOverlap(QmfMatrix& matrix, int firstBand = 0, int firstSlot = 0, int endBand = qmfBands,
                        int endSlot = overlapSlots) const {
        for (int band = firstBand; band < endBand; ++band) {
            std::copy(overlap[0][band] + firstSlot, overlap[0][band] + endSlot, matrix.re(band) + firstSlot);
            std::copy(overlap[1][band] + firstSlot, overlap[1][band] + endSlot, matrix.im(band) + firstSlot);
        }
    }
    // The slots after the first slotsPerFrame are the start of the next frame's matrix, where
    // restoreOverlap puts them back.
    void saveOverlap(const QmfMatrix& matrix) {
        for (int band = 0; band < qmfBands; ++band) {
            std::copy_n(matrix.re(band) + slotsPerFrame, overlapSlots, overlap[0][band]);
            std::copy_n(matrix.im(band) + slotsPerFrame, overlapSlots, overlap[1][band]);
        }
    }
};

void clear(QmfMatrix& matrix, int firstBand, int endBand, int firstSlot, int endSlot) {
    for (int band = firstBand; band < endBand; ++band) {
        std::fill(matrix.re(band) + firstSlot, matrix.re(band) + endSlot, 0.0f);
        std::fill(matrix.im(band) + firstSlot, matrix.im(band) + endSlot, 0.0f);
    }
}

// Starts from default values, so details that the header leaves out fall back to the defaults and
// not to the previous header's. Both flags come before the details of either.
SbrHeaderParams readHeader(BitReader& reader) {
    SbrHeaderParams header;
    const auto bits = [&](unsigned count) { return static_cast<uint8_t>(reader.read(count)); };
    header.amplitudeResolution = bits(1);
    header.bands.startFrequency = bits(4);
    header.bands.stopFrequency = bits(4);
    header.bands.crossoverBand = bits(3);
    bits(2); // reserved
    const bool bandDetails = reader.flag();
    const bool limiterDetails = reader.flag();
    if (bandDetails) {
        header.bands.frequencyScale = bits(2);
        header.bands.alterScale = bits(1);
        header.bands.noiseBands = bits(2);
    }
    if (limiterDetails) {
        header.limiterBands = bits(2);
        header.limiterGains = bits(2);
        header.interpolation = reader.flag();
        header.smoothingMode = bits(1);
    }
    return header;
}

} // namespace

struct SbrDecoderState {
    std::array<Element, maxChannels> elements; // at the index of an element's first channel
    std::array<std::unique_ptr<Channel>, maxChannels> channels;
    std::unique_ptr<PsDecoder> ps;
    // Holds nothing across channels: decodeChannel loads a channel's overlap at its start and
    // saves it at its end.
    QmfMatrix matrix; // one channel at a time
    bool psActive = false;
    bool psOff = false;
    uint8_t amplitudeResolution = 0; // of the latest header of any element
    std::optional<bool> lastWasPair;

    Channel& channel(int index) {
        if (!channels[index])
            channels[index] = std::make_unique<Channel>();
        return *channels[index];
    }

    bool updateHeader(const SbrElement& element, BitReader& reader);
    bool rebuildFromOlderHeader(Element& record);
    void readPs(BitReader& reader, size_t bits);
    int32_t readElement(const SbrElement& element, BitReader& reader);
    void replicate(Element& record, Channel& channel);
    void decodeChannel(Element& record, bool fullSbr, int index, const SbrChannel& io);
};

// False when no tables can be had for this element any more.
bool SbrDecoderState::updateHeader(const SbrElement& element, BitReader& reader) {
    Element& record = elements[element.firstChannel];
    const int rateIndex = sampleRateIndex(2 * element.coreRate);
    if (rateIndex < 0 || rateIndex > 8)
        return false;

    // Kept before the new header overwrites it, both for the comparison below and as the fallback
    // when no tables can be built.
    record.previousHeader = record.header;
    record.header = readHeader(reader);
    amplitudeResolution = record.header.amplitudeResolution;
    const bool first = record.validHeaders++ == 0;

    SbrChannelData& data = channel(element.firstChannel).data;
    // Raised here but not lowered; replicate does that once the channel has been decoded with the
    // new tables.
    if (first || record.header.bands != record.previousHeader.bands || rateIndex != record.rateIndex)
        data.reset = true;
    record.rateIndex = rateIndex;
    if (element.pair)
        channel(element.firstChannel + 1).data.reset = data.reset;
    if (!data.reset && record.header.limiterBands == record.previousHeader.limiterBands)
        return true;

    if (const auto tables = makeBandTables(record.header, rateIndex)) {
        record.tables = *tables;
        record.lastGoodHeader = record.header;
        return true;
    }
    if (first) {
        record.validHeaders = 0;
        return true; // plain up-sampling until a usable header comes
    }
    return rebuildFromOlderHeader(record);
}

bool SbrDecoderState::rebuildFromOlderHeader(Element& record) {
    auto tables = makeBandTables(record.previousHeader, record.rateIndex);
    if (!tables && record.lastGoodHeader)
        tables = makeBandTables(*record.lastGoodHeader, record.rateIndex);
    if (tables)
        record.tables = *tables;
    else
        record.validHeaders = 0;
    return tables.has_value();
}

// Extended data is a row of 2-bit identifiers with their contents. Anything but the first
// parametric stereo block is stepped over a byte at a time, and less than a whole byte at the end
// is left unread.
void SbrDecoderState::readPs(BitReader& reader, size_t bits) {
    const size_t end = reader.position() + bits;
    bool parsed = false;
    while (!psOff && reader.position() + 8 <= end) {
        // The read stands first in the condition so that the identifier is consumed even when a
        // block was already parsed; the 6 bits below then complete the byte.
        if (reader.read(2) != psExtension || parsed) {
            reader.read(6);
            continue;
        }
        parsed = true;
        if (!ps)
            ps = std::make_unique<PsDecoder>();
        if (ps->parameters.read(reader))
            psActive = true;
    }
}

int32_t SbrDecoderState::readElement(const SbrElement& element, BitReader& reader) {
    const SbrBandTables& tables = elements[element.firstChannel].tables;
    Channel& first = channel(element.firstChannel);
    if (!element.pair) {
        if (!readSingleChannel(reader, tables, amplitudeResolution, first))
            return result::sbrError;
        readPs(reader, extendedDataBits(reader));
        return codec_result::ok;
    }

    if (!readChannelPair(reader, tables, amplitudeResolution, first, channel(element.firstChannel + 1)))
        return result::sbrError;
    // The identifier is in the top two bits, so bytes from 0x80 to 0xBF count as parametric
    // stereo.
    for (size_t bits = extendedDataBits(reader); bits >= 8; bits -= 8)
        if (reader.read(8) >> 6 == psExtension)
            return result::sbrError; // parametric stereo needs a single channel
    return codec_result::ok;
}

// Turns the core's bands in the matrix into the full range.
void SbrDecoderState::replicate(Element& record, Channel& channel) {
    // Slots before `firstSlot` still belong to the previous frame's envelopes, the later ones to
    // this frame's.
    const SbrBandTables& tables = record.tables;
    const int firstSlot = channel.grid.borders[0] + adjustDelay;
    // Bands that only now belong to the core: what they held was replicated and
    // must not be copied again.
    const int formerStart = std::min(record.previousStart, tables.start);
    // With a former start of 12 and a new one of 16, bands 12 to 15 are blanked while the copies
    // are made. When the start stays or moves down, the range is empty.
    clear(matrix, formerStart, tables.start, 0, firstSlot);
    generateHighBands(matrix, channel.grid, tables, channel.data);
    // The blanked slots are still to be heard, so their saved values return after the copying.
    // Synthesis begins at adjustDelay, and earlier slots aren't needed.
    channel.restoreOverlap(matrix, formerStart, adjustDelay, tables.start, firstSlot);
    adjustHighBands(matrix, record.header, tables, channel);
    // The previous frame's range may have reached higher; what it left there must not sound on
    // into this frame's slots.
    clear(matrix, tables.end(), qmfBands, firstSlot, overlapSlots);
    channel.data.reset = false;
}

// The order is fixed: the overlap fills the oldest slots, analysis adds the newest, replication
// works on both, and the overlap is saved last so that it includes the replicated bands.
void SbrDecoderState::decodeChannel(Element& record, bool fullSbr, int index, const SbrChannel& io) {
    Channel& current = channel(index);
    current.restoreOverlap(matrix);
    // With full SBR the core's bands stop where the replicated range starts; otherwise all 32 are
    // used.
    current.analysis.run(io.core, fullSbr ? std::min(record.tables.start, coreBands) : coreBands, matrix);
    if (fullSbr)
        replicate(record, current);

    if (psActive) {
        ps->decode(matrix);
        current.synthesis.run(ps->left.rows(), io.output, io.stride);
        // The right channel comes from the same matrix, so only its synthesis filter is used. Its
        // samples go one place after the left ones.
        channel(index + 1).synthesis.run(ps->right.rows(), io.output + 1, io.stride);
    } else {
        current.synthesis.run({matrix.re(0) + adjustDelay, matrix.im(0) + adjustDelay, QmfMatrix::rowLength},
                              io.output, io.stride);
    }
    current.saveOverlap(matrix);
}

SbrDecoder::SbrDecoder() : state_(std::make_unique<SbrDecoderState>()) {}
// Defined here because unique_ptr can destroy SbrDecoderState only where the type is complete.
SbrDecoder::~SbrDecoder() = default;

int32_t SbrDecoder::readPayload(const SbrElement& element, std::span<const uint8_t> payload) {
    BitReader reader(payload);
    const unsigned type = reader.read(4);
    const int lastChannel = element.firstChannel + (element.pair ? 1 : 0);
    if ((type != sbrData && type != sbrDataWithCrc) || element.firstChannel < 0 || lastChannel >= maxChannels)
        return result::sbrError;
    // Steps over the 10 check bits to reach the header flag.
    if (type == sbrDataWithCrc)
        reader.read(10);
    if (element.pair)
        state_->psActive = false;

    // A two-channel stream that changes between a pair and a single channel starts anew. This must
    // come before the header is read, or the reset would discard it.
    if (element.streamChannels == 2 && state_->lastWasPair && *state_->lastWasPair != element.pair)
        reset();

    Element& record = state_->elements[element.firstChannel];
    const bool hasHeader = reader.flag();
    if (hasHeader && !state_->updateHeader(element, reader))
        return result::sbrError;
    // Data before the first usable header can't be parsed without tables, and skipping it is no
    // error.
    if (record.validHeaders == 0)
        return codec_result::ok;

    const int32_t outcome = state_->readElement(element, reader);
    if (outcome == codec_result::ok)
        state_->lastWasPair = element.pair;
    else if (hasHeader && record.validHeaders > 1 && state_->channel(element.firstChannel).data.reset)
        state_->rebuildFromOlderHeader(record);
    return outcome;
}

int32_t SbrDecoder::decode(const SbrElement& element, std::span<const SbrChannel> channels) {
    const int count = element.pair ? 2 : 1;
    if (static_cast<int>(channels.size()) != count || element.firstChannel < 0 ||
        element.firstChannel + count > maxChannels || (state_->psActive && element.firstChannel > 0))
        return result::sbrError;

    Element& record = state_->elements[element.firstChannel];
    // Stereo from a 24,000 Hz core gets full SBR; from 32,000 Hz it is only brought to 64,000 Hz.
    // A single-channel stream has no such limit.
    bool fullSbr =
        record.validHeaders > 0 && (element.streamChannels == 1 || element.coreRate <= highestStereoCoreRate);
    // Both channels of a pair must know their levels, so that they are either replicated together
    // or up-sampled together.
    for (int i = 0; i < count && fullSbr; ++i)
        fullSbr = state_->channel(element.firstChannel + i).knowsLevels();
    for (int i = 0; i < count; ++i)
        if (channels[i].core)
            state_->decodeChannel(record, fullSbr, element.firstChannel + i, channels[i]);
    // Set after the loop because replicate needs the former value for each channel of the element.
    record.previousStart = fullSbr ? record.tables.start : coreBands;
    return codec_result::ok;
}

bool SbrDecoder::parametricStereo() const {
    return state_->psActive;
}

// Switching off takes effect at once; after switching on again, stereo returns with the next
// parameters that are read.
void SbrDecoder::setParametricStereoOff(bool off) {
    state_->psOff = off;
    if (off)
        state_->psActive = false;
}

// Forgets the parsed frames but keeps headers and tables, so full SBR can resume without a new
// header. Until levels arrive without time differences, decode only up-samples.
void SbrDecoder::flush() {
    for (auto& channel : state_->channels) {
        if (!channel)
            continue;
        static_cast<SbrChannelRecord&>(*channel) = {};
        channel->data.missesEnvelope = channel->data.missesNoise = true;
    }
}

// Drops the headers too, so elements are only up-sampled until their next header. The filter
// delays and the overlap stay and carry the sound across the change.
void SbrDecoder::reset() {
    state_->elements = {};
    for (auto& channel : state_->channels)
        if (channel)
            static_cast<SbrChannelRecord&>(*channel) = {};
    state_->lastWasPair.reset();
}

} // namespace tonvale::aac
