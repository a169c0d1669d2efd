/*
 * Unpacks a Layer II frame. Sampling rate and bit rate choose an allocation table, which turns the
 * allocation bits into a number of quantiser levels for each sub-band and channel. Factor
 * selections, scale factors and samples follow, and these passes read only where there are levels,
 * so they can't change places. Samples come in threes, one triple for three slots.
 */
#include "BitReader.h"
#include "Crc16.h"
#include "LayersIAndII.h"
#include "LinearSamples.h"

#include <array>
#include <bit>

namespace tonvale::mp3 {
namespace {

// Neighbouring sub-bands that choose among the same quantisers: allocation n > 0
// means levels[n - 1].
struct BandGroup {
    int firstBand;
    // Enough to choose among 2^n - 1 entries of levels or none; 0 bits mark the end of a table.
    int allocationBits;
    uint16_t levels[15];
};

// The standard's allocation tables; the last group only ends the one before.
using AllocationTable = std::array<BandGroup, 5>;

constexpr BandGroup lowest{
    0, 4, {3, 7, 15, 31, 63, 127, 255, 511, 1023, 2047, 4095, 8191, 16383, 32767, 65535}};
constexpr BandGroup low{3, 4, {3, 5, 7, 9, 15, 31, 63, 127, 255, 511, 1023, 2047, 4095, 8191, 65535}};
constexpr BandGroup middle{11, 3, {3, 5, 7, 9, 15, 31, 65535}};
constexpr BandGroup high{23, 2, {3, 5, 65535}};
constexpr AllocationTable tableA{lowest, low, middle, high, {27, 0, {}}};
constexpr AllocationTable tableB{lowest, low, middle, high, {30, 0, {}}};

constexpr BandGroup sparseLow{
    0, 4, {3, 5, 9, 15, 31, 63, 127, 255, 511, 1023, 2047, 4095, 8191, 16383, 32767}};
constexpr BandGroup sparse{2, 3, {3, 5, 9, 15, 31, 63, 127}};
constexpr AllocationTable tableC{sparseLow, sparse, {8, 0, {}}};
constexpr AllocationTable tableD{sparseLow, sparse, {12, 0, {}}};

constexpr AllocationTable lowSamplingFrequencyTable{
    {{0, 4, {3, 5, 7, 9, 15, 31, 63, 127, 255, 511, 1023, 2047, 4095, 8191, 16383}},
     {4, 3, {3, 5, 9, 15, 31, 63, 127}},
     {11, 2, {3, 5, 9}},
     {30, 0, {}}}};

// Goes by the bit rate of one channel. At 44,100 Hz in stereo, 192,000 bit/s make 96,000 and give
// tableB, 128,000 make 64,000 and give tableA, 64,000 make 32,000 and give tableC.
const AllocationTable& allocationTable(const FrameHeader& header) {
    if (header.isLowSamplingFrequency())
        return lowSamplingFrequencyTable;
    const AllocationTable& best = header.sampleRate == 48000 ? tableA : tableB;
    const uint32_t bitRate = header.bitRate / static_cast<uint32_t>(header.channels);
    if (header.isFreeFormat || bitRate > 80'000)
        return best;
    if (bitRate > 48'000)
        return tableA;
    return header.sampleRate == 32000 ? tableD : tableC;
}

// Three samples of one sub-band.
struct Triple {
    uint32_t code[3];
};

Triple readTriple(BitReader& bits, int levels) {
    // Few levels waste bits one by one, so three samples share a word.
    const auto grouped = [&](int width, uint32_t base) {
        // With base 3 a word of 14 is 2 + 1 * 3 + 1 * 9, so the codes are 2, 1 and 1. Three codes
        // reach only 26 but five bits reach 31; the last remainder keeps the third code below the
        // base even then.
        const uint32_t word = bits.read(width);
        return Triple{{word % base, word / base % base, word / base / base % base}};
    };
    switch (levels) {
    case 3:
        return grouped(5, 3);
    case 5:
        return grouped(7, 5);
    case 9:
        return grouped(10, 9);
    default:
        // The other counts are 2^n - 1 and take n bits: 7 levels take 3, 65535 take 16.
        const int width = std::bit_width(static_cast<unsigned>(levels));
        Triple triple;
        for (uint32_t& code : triple.code)
            code = bits.read(width);
        return triple;
    }
}

} // namespace

bool kwMP3DecLayerII(const FrameHeader& header, std::span<const uint8_t> frame, SubbandFrame& out) {
    if (header.channels == 1 && header.bitRate > 320'000)
        return false;
    const size_t start = header.headerLength() * 8;
    BitReader bits(frame, start);
    const int bound = jointStereoBound(header);

    int levels[2][bandCount] = {}; // 0: nothing coded
    // Ends as the number of sub-bands the table covers, 8 for tableC and 30 for tableB. Those
    // above keep zero levels.
    int limit = 0;
    const AllocationTable& table = allocationTable(header);
    for (const BandGroup* group = table.data(); group->allocationBits > 0; ++group) {
        for (limit = group->firstBand; limit < group[1].firstBand; ++limit) {
            for (int channel = 0; channel < header.channels; ++channel) {
                if (channel == 1 && limit >= bound) {
                    levels[1][limit] = levels[0][limit];
                    continue;
                }
                const uint32_t allocation = bits.read(group->allocationBits);
                levels[channel][limit] = allocation > 0 ? group->levels[allocation - 1] : 0;
            }
        }
    }

    // Shared sub-bands still have a selection and scale factors for each channel; only their
    // samples are common.
    int selection[2][bandCount] = {};
    for (int band = 0; band < limit; ++band) {
        for (int channel = 0; channel < header.channels; ++channel) {
            if (levels[channel][band] > 0)
                selection[channel][band] = static_cast<int>(bits.read(2));
        }
    }
    if (header.hasCrc) {
        // A frame that ends within the fields read so far would let the sum run past its bytes.
        if (bits.position() > bits.size())
            return false;
        const int stored = frame[4] << 8 | frame[5];
        // Covers the allocations and selections, so it has to be taken before the scale factors
        // move the reader on. It carries on from the header's sum and begins behind the four
        // header bytes and the two of the stored sum.
        if (crc16(&frame[6], bits.position() - start, header.headerCrc) != stored)
            return false;
    }

    SampleScale scale[2][bandCount][3];
    for (int band = 0; band < limit; ++band) {
        for (int channel = 0; channel < header.channels; ++channel) {
            const int steps = levels[channel][band];
            if (steps == 0)
                continue;
            // Which of the three parts of the frame bring a scale factor, and which repeat one.
            constexpr int source[4][3] = {{0, 1, 2}, {0, 0, 2}, {0, 0, 0}, {0, 1, 1}};
            int index[3] = {};
            for (int part = 0; part < 3; ++part) {
                const int from = source[selection[channel][band]][part];
                // A repeated index comes from an earlier part, so it is already there. Selection 1
                // reads factors for parts 0 and 2, and part 1 repeats that of part 0.
                index[part] = from == part ? static_cast<int>(bits.read(6)) : index[from];
                scale[channel][band][part] = SampleScale(steps, index[part]);
            }
        }
    }

    out.slots = header.slots();
    // A part of the frame is 12 slots long, so the triple at slot 21 is scaled with the factor of
    // part 1.
    for (int slot = 0; slot < out.slots; slot += 3) {
        for (int band = 0; band < bandCount; ++band) {
            Triple triple{};
            for (int channel = 0; channel < header.channels; ++channel) {
                const int steps = levels[channel][band];
                if (steps > 0 && (channel == 0 || band < bound))
                    triple = readTriple(bits, steps);
                for (int i = 0; i < 3; ++i)
                    out.sample[channel][band][slot + i] =
                        steps > 0 ? scale[channel][band][slot / 12](triple.code[i]) : 0;
            }
        }
    }
    return true;
}

} // namespace tonvale::mp3
