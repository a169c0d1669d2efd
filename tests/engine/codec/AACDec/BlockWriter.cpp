/*
 * Plans random AAC blocks and writes them bit by bit. BlockPlanner::next draws the windows, then
 * each channel's bands, pulses and noise shaping; writeBlock turns that plan into a raw data
 * block, inAdts puts a header of seven bytes before it and blocksOfAdts takes such headers off
 * again. The planner keeps its generator, the last window sequence and a symbol counter per
 * codebook between calls, so blocks have to be written in the order they were planned. Planner and
 * writer share rules, such as the first scale of 100, that must change together.
 */
#include "BlockWriter.h"

#include "Codebooks.h"

#include <algorithm>
#include <cmath>

namespace tonvale::test {
namespace {

using namespace aac;

struct BookShape {
    int dimension; // values in a codeword
    int largest;
    bool isSigned; // else sign bits follow
};

// Serves codebooks 0 to 11 only, the range of the array; intensity codebooks must not get here.
BookShape shapeOf(int book) {
    static constexpr std::array largest{0, 1, 1, 2, 2, 4, 4, 7, 7, 12, 12, 16};
    return {book <= 4 ? 4 : 2, largest[book], book == 1 || book == 2 || book == 5 || book == 6};
}

// Codewords of one length count upwards, and going on to the next length doubles the counter: with
// one codeword of 1 bit and two of 2 bits they are 0, 10 and 11. The symbols have to be listed in
// that order. The symbol must be in the book, since finding it is all that ends the loop.
void writeSymbol(BitWriter& writer, const Codebook& book, int symbol) {
    uint32_t codeword = 0;
    auto candidate = book.symbols.begin();
    for (unsigned bits = 1;; ++bits, codeword <<= 1)
        for (int i = 0; i < book.codewordsOfLength[bits - 1]; ++i, ++codeword)
            if (*candidate++ == symbol) {
                writer.write(codeword, bits);
                return;
            }
}

// Takes whole codewords, so the number of values must be a multiple of the dimension. The values
// are the digits of the symbol: in codebook 1, with radix 3, {1, 0, -1, 0} becomes the digits 2,
// 1, 0, 1 and so symbol 64.
void writeValues(BitWriter& writer, int book, const std::vector<int>& values) {
    const BookShape shape = shapeOf(book);
    const int radix = shape.isSigned ? 2 * shape.largest + 1 : shape.largest + 1;
    for (size_t i = 0; i < values.size(); i += shape.dimension) {
        const std::span word(&values[i], shape.dimension);
        int symbol = 0;
        for (const int value : word)
            symbol = symbol * radix +
                     (shape.isSigned ? value + shape.largest : std::min(std::abs(value), shape.largest));
        writeSymbol(writer, spectralCodebooks[book - 1], symbol);
        for (const int value : word)
            if (!shape.isSigned && value != 0)
                writer.write(value < 0, 1);
        // Escapes come after all signs of the codeword. The ones tell how many bits beyond four
        // follow the zero: 27 gives 0 and then 11 in 4 bits, 8000 gives eight ones, 0 and then
        // 3904 in 12 bits.
        for (const int value : word)
            if (const auto magnitude = static_cast<unsigned>(std::abs(value));
                book == 11 && magnitude >= 16) {
                const auto bits = static_cast<unsigned>(std::bit_width(magnitude)) - 1;
                for (unsigned ones = 4; ones < bits; ++ones)
                    writer.write(1, 1);
                writer.write(0, 1);
                writer.write(magnitude - (1u << bits), bits);
            }
    }
}

void writeIcsInfo(BitWriter& writer, const IcsInfo& ics) {
    writer.write(0, 1);
    writer.write(static_cast<unsigned>(ics.sequence), 2);
    writer.write(ics.windowShape, 1);
    writer.write(static_cast<unsigned>(ics.bands), ics.isShort() ? 4 : 6);
    if (!ics.isShort()) {
        writer.write(0, 1); // no prediction
        return;
    }
    // One bit for each window after the first: 1 joins it to the group before, 0 opens a new one.
    // Groups of 3 and 5 give 1101111; the lengths have to add up to 8.
    for (int group = 0; group < ics.groups; ++group) {
        for (int window = 1; window < ics.groupLength[group]; ++window)
            writer.write(1, 1);
        if (group + 1 < ics.groups)
            writer.write(0, 1);
    }
}

void writeChannel(BitWriter& writer, const PlannedChannel& channel, bool commonWindow) {
    int lastScale = 100;
    int lastPosition = 0;
    writer.write(static_cast<unsigned>(lastScale), 8);
    if (!commonWindow)
        writeIcsInfo(writer, channel.ics);
    const unsigned stepBits = channel.ics.isShort() ? 3 : 5;
    for (const PlannedBand& band : channel.bands) { // a section for each
        writer.write(static_cast<unsigned>(band.codebook), 4);
        // A length of 1 is below the all-ones value in either width, so no second length field has
        // to follow.
        writer.write(1, stepBits);
    }
    for (const PlannedBand& band : channel.bands)
        if (band.codebook != codebook::zero) {
            // Scales and intensity positions are two separate chains of differences, the one from
            // 100, the other from 0. The 60 makes differences from -60 to 60 into symbols from 0
            // up: 100 to 104 is symbol 64.
            int& last = isIntensity(band.codebook) ? lastPosition : lastScale;
            writeSymbol(writer, scaleFactorCodebook, band.scale - last + 60);
            last = band.scale;
        }
    writer.write(channel.pulse.count > 0, 1);
    if (channel.pulse.count > 0) {
        writer.write(static_cast<unsigned>(channel.pulse.count - 1), 2);
        writer.write(static_cast<unsigned>(channel.pulse.startBand), 6);
        for (int i = 0; i < channel.pulse.count; ++i) {
            writer.write(channel.pulse.offset[i], 5);
            writer.write(channel.pulse.amplitude[i], 4);
        }
    }
    const TnsFilter& tns = channel.tns;
    writer.write(tns.order > 0, 1);
    if (tns.order > 0) {
        const bool isShort = channel.ics.isShort();
        writer.write(1, isShort ? 1 : 2);
        writer.write(1, 1); // four bits a coefficient
        writer.write(static_cast<unsigned>(tns.length), isShort ? 4 : 6);
        writer.write(static_cast<unsigned>(tns.order), isShort ? 3 : 5);
        writer.write(tns.downwards, 1);
        writer.write(tns.compressed, 1);
        // The codes must already fit the width, so -1 has to come as 7 when compressed and as 15
        // otherwise.
        for (int i = 0; i < tns.order; ++i)
            writer.write(tns.codes[i], tns.compressed ? 3 : 4);
        if (isShort)
            writer.write(0, 7); // the other windows
    }
    writer.write(0, 1); // no gain control
    for (const PlannedBand& band : channel.bands)
        if (!band.values.empty())
            writeValues(writer, band.codebook, band.values);
}

} // namespace

Bytes writeBlock(const PlannedBlock& block) {
    BitWriter writer;
    const bool pair = block.channels.size() == 2;
    writer.write(pair, 3);
    writer.write(0, 4); // tag
    if (pair) {
        writer.write(1, 1); // common window
        // The window is written once for both channels, from the first, so the second has to be
        // planned with the same one.
        writeIcsInfo(writer, block.channels[0].ics);
        writer.write(static_cast<unsigned>(block.msMode), 2);
        for (const bool used : block.msUsed)
            writer.write(used, 1);
    }
    for (const PlannedChannel& channel : block.channels)
        writeChannel(writer, channel, pair);
    writer.write(7, 3); // end
    return writer.bytes();
}

Bytes inAdts(const Bytes& block, int rate, int channels, int objectType) {
    BitWriter writer;
    writer.write(0xFFF1, 16);
    writer.write(static_cast<unsigned>(objectType - 1), 2);
    writer.write(static_cast<unsigned>(sampleRateIndex(static_cast<uint32_t>(rate))), 4);
    writer.write(0, 1);
    writer.write(static_cast<unsigned>(channels), 3);
    writer.write(0, 4);
    // The length counts the seven header bytes too and has 13 bits, so a block may have 8184 bytes
    // at most.
    writer.write(static_cast<unsigned>(block.size() + 7), 13);
    writer.write(0x7FF, 11);
    writer.write(0, 2);
    Bytes frame = writer.bytes();
    frame.insert(frame.end(), block.begin(), block.end());
    return frame;
}

std::vector<Bytes> blocksOfAdts(const Bytes& stream) {
    std::vector<Bytes> blocks;
    for (size_t place = 0; place + 7 <= stream.size();) {
        // The 13 bits of the length lie across three bytes: 371 is stored as 0, 46 and 3, and 46
        // << 3 | 3 is 371 again. The frames have to be whole and without a checksum, with a length
        // of at least 7, or the walk loses its way.
        const size_t length =
            (stream[place + 3] & 3u) << 11 | stream[place + 4] << 3 | stream[place + 5] >> 5;
        blocks.emplace_back(stream.begin() + place + 7, stream.begin() + place + length);
        place += length;
    }
    return blocks;
}

IcsInfo BlockPlanner::nextWindow() {
    using enum WindowSequence;
    // After a start or short window only short ones or a stop may follow, after the others only a
    // long one or a start. That is why the sequence outlives the call.
    const bool shortBefore = sequence == longStart || sequence == eightShort;
    sequence = shortBefore ? (random(0, 1) ? eightShort : longStop) : (random(0, 3) ? onlyLong : longStart);
    IcsInfo ics;
    ics.sequence = sequence;
    ics.windowShape = static_cast<uint8_t>(random(0, 1));
    ics.bands = random(1, ics.isShort() ? table.shortBands() : table.longBands());
    if (ics.isShort())
        for (int window = 1; window < 8; ++window) {
            if (random(0, 1))
                ++ics.groupLength[ics.groups - 1];
            else
                ics.groupLength[ics.groups++] = 1;
        }
    return ics;
}

std::vector<int> BlockPlanner::nextValues(int book, int count) {
    const BookShape shape = shapeOf(book);
    const int radix = shape.isSigned ? 2 * shape.largest + 1 : shape.largest + 1;
    std::vector<int> values;
    while (static_cast<int>(values.size()) < count) {
        // The counter goes on over bands, channels and blocks, so that each codeword gets its
        // turn. Splitting the symbol into digits undoes writeValues: 64 in codebook 1 gives 2, 1,
        // 0, 1 and, less 1 each, {1, 0, -1, 0}.
        size_t& symbol = nextSymbol[book];
        int divisor = static_cast<int>(spectralCodebooks[book - 1].symbols.size());
        for (int i = 0; i < shape.dimension; ++i) {
            divisor /= radix;
            int value = static_cast<int>(symbol) / divisor % radix;
            // Only codebook 11 reaches 16, its escape; it becomes a value from 16 to 4111, which
            // writeValues turns back into symbol digit 16.
            if (shape.isSigned)
                value -= shape.largest;
            else if (value == 16)
                value = 1 << random(4, 12) | random(0, 15);
            values.push_back(!shape.isSigned && random(0, 1) ? -value : value);
        }
        symbol = (symbol + 1) % spectralCodebooks[book - 1].symbols.size();
    }
    return values;
}

void BlockPlanner::planBands(PlannedChannel& channel, bool second) {
    const IcsInfo& ics = channel.ics;
    const auto edges = ics.isShort() ? table.shortEdges : table.longEdges;
    int lastScale = 100;
    for (int group = 0; group < ics.groups; ++group)
        for (int b = 0; b < ics.bands; ++b) {
            PlannedBand& band = channel.bands.emplace_back();
            band.codebook = random(0, second ? 13 : 11);
            if (band.codebook >= 12) {
                band.codebook += 2; // intensity
                band.scale = random(-8, 8);
                continue;
            }
            if (band.codebook == 0)
                continue;
            // As loud in every codebook, so that none hides behind the others.
            const double largest = band.codebook == 11 ? 4096 : shapeOf(band.codebook).largest;
            // Four steps of scale double the sound, and values count with the power 4/3. In
            // codebook 11 that takes 12 * 4 / 3 = 16 off the draw, for scales from 80 to 92; with
            // a largest value of 1 they are 144 to 156.
            const int level = 100 + static_cast<int>(4 * (random(11, 14) - std::log2(largest) * 4 / 3));
            // A difference between scales can be coded only up to 60 either way. Zero and
            // intensity bands leave lastScale alone, just as in writeChannel.
            band.scale = lastScale = std::clamp(level, lastScale - 60, lastScale + 60);
            band.values = nextValues(band.codebook, ics.groupLength[group] * (edges[b + 1] - edges[b]));
        }
}

PlannedBlock BlockPlanner::next() {
    PlannedBlock block;
    block.channels.resize(channels);
    const IcsInfo ics = nextWindow();
    for (PlannedChannel& channel : block.channels) {
        channel.ics = ics;
        planBands(channel, &channel != &block.channels[0]);
        // Not beyond the coded bands, where decoders differ.
        if (!ics.isShort() && ics.bands > 20 && random(0, 3) == 0) {
            channel.pulse.count = random(1, 4);
            channel.pulse.startBand = random(0, ics.bands - 20);
            for (int i = 0; i < channel.pulse.count; ++i) {
                channel.pulse.offset[i] = static_cast<uint8_t>(random(0, 15));
                channel.pulse.amplitude[i] = static_cast<uint8_t>(random(0, 15));
            }
        }
        if (random(0, 2) == 0) {
            // Both limits suit short windows too, where the length has 4 bits and the order 3.
            channel.tns.length = random(1, 15);
            channel.tns.order = random(1, 5);
            channel.tns.downwards = random(0, 1);
            channel.tns.compressed = random(0, 1);
            const int minusOne = channel.tns.compressed ? 7 : 15;
            for (uint8_t& code : channel.tns.codes) // gentle ones
                code = static_cast<uint8_t>(std::array{0, 1, 2, minusOne}[random(0, 3)]);
        }
    }
    if (channels == 2) {
        // Decoders differ over intensity stereo where all bands are middle and side.
        const bool intensity = std::ranges::any_of(
            block.channels[1].bands, [](const PlannedBand& band) { return isIntensity(band.codebook); });
        // Needs the planned bands, so it comes last: 0 is no middle and side, 1 a flag for each
        // band of each group, 2 all bands.
        block.msMode = random(0, intensity ? 1 : 2);
        if (block.msMode == 1)
            for (size_t i = 0; i < block.channels[0].bands.size(); ++i)
                block.msUsed.push_back(random(0, 1));
    }
    return block;
}

} // namespace tonvale::test
