/*
 * Turns an SbrPlan into the bits of an SBR payload. writeSbr fixes the order of the parts, which
 * depends on whether there is one channel, a coupled pair or two separate channels, and the
 * helpers append one part each to the same BitWriter. Hardly anything in the stream tells how long
 * a part is, so the vectors of a plan must have the sizes that its grid and band tables imply, or
 * a reader falls out of step. The plan is taken as it stands; the one check is that a difference
 * has a codeword.
 */
#include "SbrWriter.h"

#include <algorithm>
#include <bit>
#include <stdexcept>

namespace tonvale::test {
namespace {

using namespace aac;

// The books hold lengths and symbols but no codes. These follow from the order: each code begins
// where the one before ends, counted in 20 bits. Lengths 1, 2, 2 give 0, 10 and 11 in binary. A
// symbol that is not in the book throws.
void writeSymbol(BitWriter& writer, SbrCodebook book, int symbol) {
    constexpr unsigned longest = 20;
    uint32_t code = 0;
    for (const SbrCodeword& codeword : book) {
        if (codeword.symbol == symbol) {
            writer.write(code >> (longest - codeword.bits), codeword.bits);
            return;
        }
        code += 1u << (longest - codeword.bits);
    }
    throw std::out_of_range("no codeword for this difference");
}

void writeHeader(BitWriter& writer, const SbrHeaderParams& header) {
    writer.write(header.amplitudeResolution, 1);
    writer.write(header.bands.startFrequency, 4);
    writer.write(header.bands.stopFrequency, 4);
    writer.write(header.bands.crossoverBand, 3);
    writer.write(0b0011, 4); // reserved, both kinds of detail follow
    writer.write(header.bands.frequencyScale, 2);
    writer.write(header.bands.alterScale, 1);
    writer.write(header.bands.noiseBands, 2);
    writer.write(header.limiterBands, 2);
    writer.write(header.limiterGains, 2);
    writer.write(header.interpolation, 1);
    writer.write(header.smoothingMode, 1);
}

void writeGrid(BitWriter& writer, const SbrChannelPlan& plan) {
    const auto envelopes = static_cast<unsigned>(plan.highResolution.size());
    writer.write(plan.frameClass, 2);
    if (plan.frameClass == SbrFrameGrid::FixFix) {
        // Sent as a power of two, so the number of envelopes must be 1, 2 or 4, written as 0, 1 or
        // 2.
        writer.write(static_cast<unsigned>(std::countr_zero(envelopes)), 2);
        writer.write(plan.highResolution[0], 1);
        return;
    }
    const bool start = plan.frameClass != SbrFrameGrid::FixVar, end = plan.frameClass != SbrFrameGrid::VarFix;
    if (start)
        writer.write(static_cast<unsigned>(plan.startShift), 2);
    if (end)
        writer.write(static_cast<unsigned>(plan.endShift), 2);
    if (start)
        writer.write(static_cast<unsigned>(plan.forward.size()), 2);
    if (end)
        writer.write(static_cast<unsigned>(plan.backward.size()), 2);
    // Both counts come before the first distance. Distances of 2, 4, 6 and 8 are sent as 0 to 3,
    // so 6 becomes 6 / 2 - 1 = 2.
    for (const auto* distances : {&plan.forward, &plan.backward})
        for (const int distance : *distances)
            writer.write(static_cast<unsigned>(distance / 2 - 1), 2);
    writer.write(static_cast<unsigned>(plan.pointer), static_cast<unsigned>(std::bit_width(envelopes)));
    // Without a variable start, in class FixVar, the resolutions go from the last envelope back to
    // the first.
    for (size_t i = 0; i < envelopes; ++i)
        writer.write(plan.highResolution[start ? i : envelopes - 1 - i], 1);
}

// One bit per vector, all of a channel's envelopes before its noise. They stand well ahead of the
// values, whose codebooks depend on them.
void writeDirections(BitWriter& writer, const SbrChannelPlan& plan) {
    for (const auto* vectors : {&plan.envelopes, &plan.noise})
        for (const CodedValues& values : *vectors)
            writer.write(values.timeDelta, 1);
}

void writeValues(BitWriter& writer, const std::vector<CodedValues>& vectors, unsigned startBits,
                 SbrCodebook timeBook, SbrCodebook frequencyBook) {
    for (const CodedValues& values : vectors) {
        // Time differences build on the vector before and so have no start value.
        if (!values.timeDelta)
            writer.write(static_cast<unsigned>(values.start), startBits);
        for (const int delta : values.deltas)
            writeSymbol(writer, values.timeDelta ? timeBook : frequencyBook, delta);
    }
}

void writeEnvelopes(BitWriter& writer, const SbrPlan& plan, const SbrChannelPlan& channel, bool balance) {
    // A lone FixFix envelope is coded in fine steps even if the header asks for coarse ones.
    const bool single = channel.frameClass == SbrFrameGrid::FixFix && channel.envelopes.size() == 1;
    const bool coarse = plan.amplitudeResolution == 1 && !single;
    // The books lie in fours: time, frequency, then the same two for balance. Hence 2 more for
    // balance, and the next one for frequency.
    const int book = (coarse ? EnvelopeTime30 : EnvelopeTime15) + (balance ? 2 : 0);
    // The start value takes 7 bits for fine levels, 6 for coarse levels or fine balance, and 5 for
    // coarse balance.
    writeValues(writer, channel.envelopes, 7 - coarse - balance, sbrCodebooks[book], sbrCodebooks[book + 1]);
}

// Noise has time books of its own but borrows the coarse envelope books along the bands.
void writeNoise(BitWriter& writer, const SbrChannelPlan& channel, bool balance) {
    writeValues(writer, channel.noise, 5, sbrCodebooks[balance ? NoiseBalanceTime : NoiseTime],
                sbrCodebooks[balance ? BalanceFrequency30 : EnvelopeFrequency30]);
}

void writeFilterModes(BitWriter& writer, const SbrChannelPlan& channel) {
    for (const int mode : channel.filterModes)
        writer.write(static_cast<unsigned>(mode), 2);
}

void writeSinusoids(BitWriter& writer, const SbrChannelPlan& channel) {
    // The flag is sent even when there are no sinusoids. When it is set, one bit per high band
    // must follow.
    writer.write(!channel.sinusoids.empty(), 1);
    for (const bool sinusoid : channel.sinusoids)
        writer.write(sinusoid, 1);
}

void writePs(BitWriter& writer, const PsPlan& plan) {
    writer.write(plan.header, 1);
    // The modes travel in the header alone, so a plan without one must repeat those sent last: the
    // codebooks below are picked by them.
    if (plan.header) {
        for (const int mode : {plan.iidMode, plan.iccMode}) {
            writer.write(mode >= 0, 1);
            if (mode >= 0)
                writer.write(static_cast<unsigned>(mode), 3);
        }
        writer.write(plan.extension, 1);
    }
    // Both kinds share one envelope count, so they need equally many vectors unless one is
    // switched off.
    const size_t envelopes = std::max(plan.iid.size(), plan.icc.size());
    writer.write(!plan.ends.empty(), 1);
    // With variable borders, 1 to 4 envelopes are sent as 0 to 3. Even ones may number 0, 1, 2 or
    // 4, and 4 is sent as 3; there is no code for three.
    writer.write(static_cast<unsigned>(!plan.ends.empty() ? envelopes - 1
                                       : envelopes == 4   ? 3
                                                          : envelopes),
                 2);
    for (const int end : plan.ends)
        writer.write(static_cast<unsigned>(end - 1), 5);
    const auto write = [&](const std::vector<CodedValues>& vectors, SbrCodebook time, SbrCodebook frequency) {
        for (const CodedValues& values : vectors) {
            // Here the direction stands right before its vector, unlike in writeDirections.
            writer.write(values.timeDelta, 1);
            for (const int delta : values.deltas)
                writeSymbol(writer, values.timeDelta ? time : frequency, delta);
        }
    };
    const bool fine = plan.iidMode >= 3;
    write(plan.iid, fine ? iidFineTimeBook : iidTimeBook, fine ? iidFineFrequencyBook : iidFrequencyBook);
    write(plan.icc, iccTimeBook, iccFrequencyBook);
    if (plan.extension) {
        // The length of the extension in bytes, then its two bytes.
        writer.write(2, 4);
        writer.write(0x5a5a, 16);
    }
}

} // namespace

std::vector<uint8_t> writeSbr(const SbrPlan& plan) {
    BitWriter writer;
    writer.write(13, 4); // SBR data without a checksum
    writer.write(plan.header.has_value(), 1);
    if (plan.header)
        writeHeader(writer, *plan.header);

    const auto& channels = plan.channels;
    writer.write(0, 1); // no reserved data
    if (channels.size() == 1) {
        writeGrid(writer, channels[0]);
        writeDirections(writer, channels[0]);
        writeFilterModes(writer, channels[0]);
        writeEnvelopes(writer, plan, channels[0], false);
        writeNoise(writer, channels[0], false);
    } else if (plan.coupled) {
        writer.write(1, 1);
        // A coupled pair shares the grid and the filter modes, so those of the second channel are
        // not written, but each channel has its own directions.
        writeGrid(writer, channels[0]);
        writeDirections(writer, channels[0]);
        writeDirections(writer, channels[1]);
        writeFilterModes(writer, channels[0]);
        // Levels and noise of the first channel come before the balance of the second, whereas
        // separate channels send both envelopes and then both noises.
        for (const bool balance : {false, true}) {
            writeEnvelopes(writer, plan, channels[balance], balance);
            writeNoise(writer, channels[balance], balance);
        }
    } else {
        writer.write(0, 1);
        for (const auto& channel : channels)
            writeGrid(writer, channel);
        for (const auto& channel : channels)
            writeDirections(writer, channel);
        for (const auto& channel : channels)
            writeFilterModes(writer, channel);
        for (const auto& channel : channels)
            writeEnvelopes(writer, plan, channel, false);
        for (const auto& channel : channels)
            writeNoise(writer, channel, false);
    }
    for (const auto& channel : channels)
        writeSinusoids(writer, channel);

    writer.write(plan.ps.has_value(), 1);
    if (plan.ps) {
        // Written apart first, because the size in whole bytes has to stand in front of the data.
        BitWriter extended;
        extended.write(2, 2); // parametric stereo
        writePs(extended, *plan.ps);
        const std::vector<uint8_t> bytes = extended.bytes();
        const auto size = static_cast<unsigned>(bytes.size());
        // Sizes up to 14 fit the four bits. From 15 on they hold 15 and a further byte holds the
        // rest: 20 becomes 15 and 5, and 15 itself 15 and 0.
        writer.write(std::min(size, 15u), 4);
        if (size >= 15)
            writer.write(size - 15, 8);
        for (const uint8_t byte : bytes)
            writer.write(byte, 8);
    }
    return writer.bytes();
}

} // namespace tonvale::test
