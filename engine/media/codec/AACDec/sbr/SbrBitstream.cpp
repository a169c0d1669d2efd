/*
 * Reads the SBR data of a single channel or a channel pair into SbrChannelRecords and turns the
 * quantised values into energies and noise levels. The order of the reads is the order of the
 * bitstream: grid, directions of the differences, filter modes, envelopes, noise floors,
 * sinusoids. The grid must come first because it says how many envelopes and noise floors follow.
 * Values coded as time differences build on the previous ones kept in SbrChannelData, so the
 * records have to live on from frame to frame.
 */
#include "SbrBitstream.h"

#include "SbrCodebooks.h"

#include <algorithm>
#include <cmath>

namespace tonvale::aac {
namespace {

// A pair may send its sum and balance instead of left and right. Balance values
// come in double steps.
enum class Content { Level, Balance };

constexpr int centre = 12;          // balance of equal channels
constexpr int highestExponent = 64; // far beyond any sound, and its square still a float

// Sums of differences from a damaged stream can leave the range of int8_t; a plain cast would wrap
// them round to the other sign.
int8_t limited(int value) {
    return static_cast<int8_t>(std::clamp(value, -128, 127));
}

// The flags for every envelope and noise floor come together ahead of the values, so they are
// stored until those are read.
void readDeltaDirections(BitReader& reader, const SbrFrameGrid& grid, SbrChannelData& data) {
    for (int i = 0; i < grid.envelopes; ++i)
        data.envelopeTimeDelta[i] = reader.flag();
    for (int i = 0; i < grid.noiseFloors; ++i)
        data.noiseTimeDelta[i] = reader.flag();
}

void readFilterModes(BitReader& reader, const SbrBandTables& tables, SbrChannelData& data) {
    for (int i = 0; i < tables.noiseBands; ++i)
        data.filterModes[i] = static_cast<uint8_t>(reader.read(2));
}

// Cleared first, because a frame without the flag has no sinusoids and must not inherit those of
// the last one.
void readSinusoids(BitReader& reader, const SbrBandTables& tables, SbrChannelData& data) {
    data.sinusoids.fill(false);
    if (!reader.flag())
        return;
    for (int i = 0; i < tables.highBands; ++i)
        data.sinusoids[i] = reader.flag();
}

// The band of the other resolution that a time difference refers to.
int referenceBand(const SbrBandTables& tables, int band, bool highResolution) {
    // Takes the band of the other resolution that holds this band's lower edge. With low edges 10,
    // 12, 14 and high edges 10, 11, 12, 13, 14, high band 3 starts at 13 and refers to low band 1;
    // low band 1 starts at 12 and refers to high band 2.
    const int edge = tables.edges(highResolution)[band];
    const auto reference = tables.edges(!highResolution);
    const auto above = std::ranges::upper_bound(reference, edge);
    return std::max(static_cast<int>(above - reference.begin()) - 1, 0);
}

// Fills one row of values per envelope, each coded either against the envelope before it or from
// band to band after a plain start value. For the first envelope of a frame, the one before is the
// last of the previous frame.
void readEnvelopes(BitReader& reader, const SbrFrameGrid& grid, const SbrBandTables& tables,
                   SbrChannelData& data, Content content) {
    const bool coarse = grid.amplitudeResolution == 1;
    const bool balance = content == Content::Balance;
    // Relies on the order of SbrCodebookIndex: the frequency book follows its time book, and the
    // balance books come two after the level books.
    const int first = (coarse ? EnvelopeTime30 : EnvelopeTime15) + (balance ? 2 : 0);
    const SbrCodebook timeBook = sbrCodebooks[first], frequencyBook = sbrCodebooks[first + 1];
    // 7 bits for fine levels, 6 for coarse levels or fine balance, 5 for coarse balance.
    const unsigned startBits = 7 - coarse - balance;
    const int step = balance ? 2 : 1;

    for (int l = 0; l < grid.envelopes; ++l) {
        const bool highResolution = grid.highResolution[l];
        const int bands = highResolution ? tables.highBands : tables.lowBands;
        EnvelopeValues& values = data.envelopes[l];
        if (data.envelopeTimeDelta[l]) {
            for (int k = 0; k < bands; ++k) {
                const int from = highResolution == data.previousHighResolution
                                     ? k
                                     : referenceBand(tables, k, highResolution);
                values[k] = limited(data.previousEnvelope[from] + step * readSymbol(reader, timeBook));
            }
        } else {
            int value = step * static_cast<int>(reader.read(startBits));
            for (int k = 0; k < bands; ++k) {
                if (k > 0)
                    value += step * readSymbol(reader, frequencyBook);
                // Only the stored value is limited; the running sum goes on unlimited.
                values[k] = limited(value);
            }
        }
        // Has to follow each envelope, not the frame, as the next envelope may be a difference
        // from this one. The resolution goes with it, since it decides how the bands are matched.
        data.previousEnvelope = values;
        data.previousHighResolution = highResolution;
    }
}

void readNoiseFloors(BitReader& reader, const SbrFrameGrid& grid, const SbrBandTables& tables,
                     SbrChannelData& data, Content content) {
    const bool balance = content == Content::Balance;
    const SbrCodebook timeBook = sbrCodebooks[balance ? NoiseBalanceTime : NoiseTime];
    // Differences along frequency have no noise books of their own and use the coarse envelope
    // books.
    const SbrCodebook frequencyBook = sbrCodebooks[balance ? BalanceFrequency30 : EnvelopeFrequency30];
    const int step = balance ? 2 : 1;

    for (int l = 0; l < grid.noiseFloors; ++l) {
        NoiseValues& values = data.noiseFloors[l];
        if (data.noiseTimeDelta[l]) {
            for (int k = 0; k < tables.noiseBands; ++k)
                values[k] = limited(data.previousNoise[k] + step * readSymbol(reader, timeBook));
        } else {
            int value = step * static_cast<int>(reader.read(5));
            for (int k = 0; k < tables.noiseBands; ++k) {
                if (k > 0)
                    value += step * readSymbol(reader, frequencyBook);
                values[k] = limited(value);
            }
        }
        data.previousNoise = values;
    }
}

void dequantise(const SbrFrameGrid& grid, const SbrBandTables& tables, const SbrChannelData& data,
                SbrLevels& levels) {
    // One coarse step or two fine steps double the energy: the value 10 gives 64 * 1,024 = 65,536
    // when coarse and 64 * 32 = 2,048 when fine.
    const float stepsPerOctave = grid.amplitudeResolution == 1 ? 1 : 2;
    for (int l = 0; l < grid.envelopes; ++l) {
        const int bands = grid.highResolution[l] ? tables.highBands : tables.lowBands;
        for (int k = 0; k < bands; ++k)
            levels.energy[l][k] =
                64 * std::exp2(std::min<float>(data.envelopes[l][k] / stepsPerOctave, highestExponent));
    }
    // Noise runs the other way, a larger value being less noise: 0 gives 64, 6 gives 1. Negative
    // values count as 0.
    for (int l = 0; l < grid.noiseFloors; ++l)
        for (int k = 0; k < tables.noiseBands; ++k)
            levels.noise[l][k] = std::exp2(static_cast<float>(6 - std::max<int>(data.noiseFloors[l][k], 0)));
}

// Splits a level between two channels.
void uncouple(float& left, float& right, int balance) {
    // The ratio of right to left. At balance 12 it is 1 and both keep the sent level; at 10 it is
    // 4, so a level of 100 becomes 40 and 160. The sent level is thus the mean of the two.
    const float towardsRight = std::exp2(static_cast<float>(centre - std::clamp(balance, 0, 2 * centre)));
    const float both = 2 * left;
    left = both / (1 + towardsRight);
    right = both - left;
}

// Needs the left channel's energies dequantised and the right one's balance still as integers. The
// left grid serves both, since coupled channels share it.
void uncoupleEnvelopes(const SbrBandTables& tables, SbrChannelRecord& left, SbrChannelRecord& right) {
    const SbrFrameGrid& grid = left.grid;
    const int stepsPerOctave = grid.amplitudeResolution == 1 ? 1 : 2;
    for (int l = 0; l < grid.envelopes; ++l) {
        const int bands = grid.highResolution[l] ? tables.highBands : tables.lowBands;
        for (int k = 0; k < bands; ++k)
            uncouple(left.levels.energy[l][k], right.levels.energy[l][k],
                     right.data.envelopes[l][k] / stepsPerOctave);
    }
}

void uncoupleNoiseFloors(const SbrBandTables& tables, SbrChannelRecord& left, SbrChannelRecord& right) {
    for (int l = 0; l < left.grid.noiseFloors; ++l)
        for (int k = 0; k < tables.noiseBands; ++k)
            uncouple(left.levels.noise[l][k], right.levels.noise[l][k], right.data.noiseFloors[l][k]);
}

void skipReserved(BitReader& reader, unsigned bits) {
    if (reader.flag())
        reader.read(bits);
}

} // namespace

// When the grid is refused, the data and levels are still those of the frame before.
bool readSingleChannel(BitReader& reader, const SbrBandTables& tables, int amplitudeResolution,
                       SbrChannelRecord& channel) {
    auto& [grid, data, levels] = channel;
    skipReserved(reader, 4);
    if (!readFrameGrid(reader, amplitudeResolution, grid))
        return false;
    readDeltaDirections(reader, grid, data);
    readFilterModes(reader, tables, data);
    readEnvelopes(reader, grid, tables, data, Content::Level);
    readNoiseFloors(reader, grid, tables, data, Content::Level);
    dequantise(grid, tables, data, levels);
    readSinusoids(reader, tables, data);
    return true;
}

// A coupled pair sends everything of the left channel before the balances of the right. An
// uncoupled one alternates, with both envelopes first and then both noise floors.
bool readChannelPair(BitReader& reader, const SbrBandTables& tables, int amplitudeResolution,
                     SbrChannelRecord& left, SbrChannelRecord& right) {
    skipReserved(reader, 8);
    const bool coupled = reader.flag();
    if (!readFrameGrid(reader, amplitudeResolution, left.grid))
        return false;
    if (coupled)
        right.grid = left.grid;
    else if (!readFrameGrid(reader, amplitudeResolution, right.grid))
        return false;
    readDeltaDirections(reader, left.grid, left.data);
    readDeltaDirections(reader, right.grid, right.data);
    readFilterModes(reader, tables, left.data);
    if (coupled) {
        right.data.filterModes = left.data.filterModes;
        readEnvelopes(reader, left.grid, tables, left.data, Content::Level);
        readNoiseFloors(reader, left.grid, tables, left.data, Content::Level);
        readEnvelopes(reader, right.grid, tables, right.data, Content::Balance);
        readNoiseFloors(reader, right.grid, tables, right.data, Content::Balance);
        dequantise(left.grid, tables, left.data, left.levels);
        uncoupleEnvelopes(tables, left, right);
        uncoupleNoiseFloors(tables, left, right);
    } else {
        readFilterModes(reader, tables, right.data);
        for (SbrChannelRecord* channel : {&left, &right})
            readEnvelopes(reader, channel->grid, tables, channel->data, Content::Level);
        // Dequantising waits for this loop because it needs a channel's envelopes and noise floors
        // together.
        for (SbrChannelRecord* channel : {&left, &right}) {
            readNoiseFloors(reader, channel->grid, tables, channel->data, Content::Level);
            dequantise(channel->grid, tables, channel->data, channel->levels);
        }
    }
    readSinusoids(reader, tables, left.data);
    readSinusoids(reader, tables, right.data);
    return true;
}

// The count is in bytes, and 15 means that 8 more bits are added: 15 followed by 3 is 18 bytes, or
// 144 bits.
size_t extendedDataBits(BitReader& reader) {
    if (!reader.flag())
        return 0;
    size_t bytes = reader.read(4);
    if (bytes == 15)
        bytes += reader.read(8);
    return 8 * bytes;
}

} // namespace tonvale::aac
