/*
 * Reads the side information and spectrum of single channels and channel pairs from the bit stream
 * into ChannelElement. The parts of a channel must be read in stream order, because the window
 * information fixes the number of groups and bands, the sections then give each band a codebook,
 * and the codebook decides how its scale is coded. In a pair with a common window, the window
 * information is read once and copied to the second channel. A false result means that the element
 * can't be used, though it may be partly filled by then.
 */
#include "ChannelStream.h"

#include "HuffmanTable.h"
#include "SpectralData.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

int readScaleDifference(BitReader& reader) {
    // Codeword 60 stands for no change, so 57 gives -3. The table is built on the first call and
    // kept.
    static const HuffmanTable codewords(scaleFactorCodebook);
    return codewords.read(reader) - 60;
}

void readLtpData(BitReader& reader, int bands, LtpData& ltp) {
    ltp.present = reader.flag();
    if (!ltp.present)
        return;
    ltp.lag = std::min<int>(reader.read(11), 2 * frameLength);
    ltp.coefficient = reader.read(3);
    // Bands beyond those sent have no bits in the stream, so their old flags must be cleared here.
    ltp.used.fill(false);
    for (int band = 0; band < std::min(bands, LtpData::maxBands); ++band)
        ltp.used[band] = reader.flag();
}

void readPrediction(BitReader& reader, const BandTable& table, IcsInfo& ics) {
    if (reader.flag())
        ics.predictorResetGroup = reader.read(5);
    for (int band = 0; band < std::min(ics.bands, table.predictionBands); ++band)
        ics.predictionUsed[band] = reader.flag();
}

// The element's channels that share this information have an LTP record each.
void readIcsInfo(BitReader& reader, const ChannelSyntax& syntax, IcsInfo& ics,
                 std::span<ChannelStream> sharing) {
    const BandTable& table = syntax.bands;
    // The early returns below leave fields unread, so those must hold their defaults and not
    // values of an earlier frame. The same goes for the LTP flags.
    ics = {};
    for (ChannelStream& channel : sharing)
        channel.ltp.present = false;
    reader.read(1); // reserved
    ics.sequence = static_cast<WindowSequence>(reader.read(2));
    ics.windowShape = static_cast<uint8_t>(reader.read(1));
    if (ics.isShort()) {
        // Clipped to the table, so that later band numbers stay within its edges.
        ics.bands = std::min<int>(reader.read(4), table.shortBands());
        const uint32_t grouping = reader.read(7);
        // Seven bits serve eight windows, since the first one always opens a group. A set bit
        // joins a window to the group before it: 1011000 gives groups of 2, 3, 1, 1 and 1 windows.
        for (uint32_t window = 64; window > 0; window /= 2) {
            if (grouping & window)
                ++ics.groupLength[ics.groups - 1];
            else
                ics.groupLength[ics.groups++] = 1;
        }
        return;
    }
    ics.bands = std::min<int>(reader.read(6), table.longBands());
    ics.predictionPresent = reader.flag();
    if (!ics.predictionPresent)
        return;
    // The same flag announces different data: band predictors in the main profile, otherwise one
    // LTP record for each sharing channel, one after the other.
    if (syntax.objectType == object_type::main)
        readPrediction(reader, table, ics);
    else
        for (ChannelStream& channel : sharing)
            readLtpData(reader, ics.bands, channel.ltp);
}

bool readSections(BitReader& reader, ChannelStream& channel) {
    // A step with all bits set means that another follows. In a long window 40 bands are sent as
    // 31 + 9, and exactly 31 as 31 + 0.
    const unsigned stepBits = channel.ics.isShort() ? 3 : 5;
    const uint32_t longestStep = (1u << stepBits) - 1;
    for (int group = 0; group < channel.ics.groups; ++group) {
        // Groups lie one after the other without gaps: with 12 bands each, group 2 starts at index
        // 24.
        const int first = group * channel.ics.bands;
        int band = 0;
        // A section may be empty, but then there are too many of them.
        for (int sections = 0; band < channel.ics.bands; ++sections) {
            const auto book = static_cast<uint8_t>(reader.read(4));
            int length = 0;
            uint32_t step;
            do {
                step = reader.read(stepBits);
                length += static_cast<int>(step);
            } while (step == longestStep && length <= channel.ics.bands);
            // The length test keeps the fill inside the group. The count of sections ends the loop
            // on damaged data: past its end the reader gives zeros, which would read as empty
            // sections for ever.
            if (length > channel.ics.bands - band || sections >= static_cast<int>(ChannelStream::maxBands))
                return false;
            std::fill_n(channel.codebooks.begin() + first + band, length, book);
            band += length;
        }
    }
    return true;
}

bool readScales(BitReader& reader, int globalGain, ChannelStream& channel) {
    // Three running values share one series of codewords, and each advances only at bands of its
    // own kind. A spectral band after a noise band therefore continues from the last spectral
    // scale.
    int scale = globalGain;
    int intensityPosition = 0;
    int noiseEnergy = globalGain - 90;
    bool firstNoise = true;
    const int count = channel.ics.groups * channel.ics.bands;
    for (int index = 0; index < count; ++index) {
        const int book = channel.codebooks[index];
        int value = 0;
        if (isIntensity(book)) {
            value = intensityPosition += readScaleDifference(reader);
        } else if (book == codebook::noise) {
            // The first noise band has a plain 9-bit number instead of a codeword. With a global
            // gain of 150 the energy starts at 60, and a number of 260 makes it 64.
            noiseEnergy += firstNoise ? static_cast<int>(reader.read(9)) - 256 : readScaleDifference(reader);
            firstNoise = false;
            value = noiseEnergy;
        } else if (book != codebook::zero) {
            value = scale += readScaleDifference(reader);
            if (scale < 0)
                return false;
        }
        // Bands with the zero codebook take no bits and get 0, which also overwrites old values.
        channel.scales[index] = static_cast<int16_t>(value);
    }
    return true;
}

void readPulses(BitReader& reader, PulseData& pulse) {
    // Two bits hold the count less one, so a present record has 1 to 4 pulses.
    pulse.count = reader.flag() ? static_cast<int>(reader.read(2)) + 1 : 0;
    if (pulse.count == 0)
        return;
    pulse.startBand = reader.read(6);
    for (int i = 0; i < pulse.count; ++i) {
        pulse.offset[i] = static_cast<uint8_t>(reader.read(5));
        pulse.amplitude[i] = static_cast<uint8_t>(reader.read(4));
    }
}

void readTns(BitReader& reader, ChannelStream& channel) {
    channel.tnsPresent = reader.flag();
    if (!channel.tnsPresent)
        return;
    const bool isShort = channel.ics.isShort();
    // Short frames have a record for each of their eight windows, with narrower fields.
    for (int i = 0; i < (isShort ? 8 : 1); ++i) {
        TnsWindow& window = channel.tns[i];
        window.filters = reader.read(isShort ? 1 : 2);
        // The resolution bit is there only if the window has filters; reading it regardless would
        // shift everything after it.
        if (window.filters > 0)
            window.resolution = 3 + static_cast<int>(reader.read(1));
        for (int f = 0; f < window.filters; ++f) {
            TnsFilter& filter = window.filter[f];
            filter.length = reader.read(isShort ? 4 : 6);
            filter.order = reader.read(isShort ? 3 : 5);
            // A filter of order 0 ends here in the stream too: no direction, compression or codes
            // follow.
            if (filter.order == 0)
                continue;
            filter.downwards = reader.flag();
            filter.compressed = reader.flag();
            // Codes take 2 to 4 bits: a resolution of 3 or 4, less one if compressed. They are
            // stored as read, without extending a sign.
            for (int k = 0; k < filter.order; ++k)
                filter.codes[k] = static_cast<uint8_t>(reader.read(window.resolution - filter.compressed));
        }
    }
}

bool readChannel(BitReader& reader, const ChannelSyntax& syntax, bool commonWindow, ChannelStream& channel) {
    // The gain comes before the window information in the stream, even when that belongs to this
    // channel alone.
    const int globalGain = static_cast<int>(reader.read(8)) + syntax.gainOffset;
    if (!commonWindow)
        readIcsInfo(reader, syntax, channel.ics, {&channel, 1});
    // readScales() depends on the codebooks that readSections() has just filled in, so the order
    // can't change.
    if (!readSections(reader, channel) || !readScales(reader, globalGain, channel))
        return false;
    readPulses(reader, channel.pulse);
    readTns(reader, channel);
    if (reader.flag()) // gain control, which only the SSR profile has
        return false;
    // One test for overrun at the end is enough: reads past the end give zeros, and the loops
    // above are bounded.
    return readSpectralData(reader, syntax.bands, channel) && !reader.overrun();
}

} // namespace

bool readSingleChannel(BitReader& reader, const ChannelSyntax& syntax, ChannelElement& element) {
    element.channels = 1;
    element.commonWindow = false;
    element.msMode = 0;
    return readChannel(reader, syntax, false, element.channel[0]);
}

bool readChannelPair(BitReader& reader, const ChannelSyntax& syntax, ChannelElement& element) {
    element.channels = 2;
    element.commonWindow = reader.flag();
    element.msMode = 0;
    if (element.commonWindow) {
        // Read into channel 0 and then copied. The LTP records aren't part of `ics`; they went
        // straight to both channels.
        IcsInfo& ics = element.channel[0].ics;
        readIcsInfo(reader, syntax, ics, element.channel);
        element.channel[1].ics = ics;
        // 0 is no mid/side coding, 1 a flag for each band, 2 all bands; 3 is reserved and refused.
        // In mode 2 `msUsed` isn't written, so the mode must be looked at first.
        element.msMode = reader.read(2);
        if (element.msMode == 3)
            return false;
        if (element.msMode == 1)
            for (int index = 0; index < ics.groups * ics.bands; ++index)
                element.msUsed[index] = reader.flag();
    }
    // The second channel starts where the first one ends, so if the first fails, the second can't
    // be found and isn't tried.
    return readChannel(reader, syntax, element.commonWindow, element.channel[0]) &&
           readChannel(reader, syntax, element.commonWindow, element.channel[1]);
}

} // namespace tonvale::aac
