/*
 * Writes valid Layer III streams with random content, so that tests reach tables and settings an
 * encoder seldom picks. For each frame, Writer fills two bit streams side by side: the side
 * information, which describes each granule, and the main data with scale factors and Huffman
 * codes. A granule's main data is written first to a buffer of its own, because its length and
 * gain go into the side information. Every frame carries all its own main data, and the random
 * generator passed in decides everything that StreamKind leaves open.
 */
#include "LayerIIIWriter.h"

#include "BitWriter.h"
#include "HuffmanCodes.h"
#include "ScaleFactorBands.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <span>

namespace tonvale::mp3::test {
namespace {

using ::tonvale::test::BitWriter;

struct Word {
    uint32_t code = 0;
    int length = 0;
};

// Builds code words from a list ordered by code. An entry has the length in its high byte and the
// coded value in its low byte; next is the running code, aligned to the left of 32 bits. Lengths
// 1, 2 and 2 give the codes 0, 10 and 11. Values that are not listed keep length 0.
std::array<Word, 256> words(std::span<const uint16_t> entries) {
    std::array<Word, 256> all;
    uint64_t next = 0;
    for (const uint16_t entry : entries) {
        const int length = entry >> 8;
        all[entry & 255] = {static_cast<uint32_t>(next >> (32 - length)), length};
        next += uint64_t{1} << (32 - length);
    }
    return all;
}

struct PairCode {
    int select;
    int largestCoded;
    int linbits;
    std::array<Word, 256> words;
    // The extra bits extend the range beyond 15: 4 bits reach 15 + 15 = 30, while 13 bits are held
    // to 215.
    int largest() const { return largestCoded + std::min((1 << linbits) - 1, 200); }
};

// Tables 0, 4 and 14 are left out: 0 codes no values, and the standard doesn't define the other
// two. Tables 16 to 23 share one set of code words and 24 to 31 another, and differ only in their
// extra bits.
const std::vector<PairCode>& pairCodes() {
    static const auto codes = [] {
        std::vector<PairCode> all{
            {1, 1, 0, words(pairs1)},   {2, 2, 0, words(pairs2)},   {3, 2, 0, words(pairs3)},
            {5, 3, 0, words(pairs5)},   {6, 3, 0, words(pairs6)},   {7, 5, 0, words(pairs7)},
            {8, 5, 0, words(pairs8)},   {9, 5, 0, words(pairs9)},   {10, 7, 0, words(pairs10)},
            {11, 7, 0, words(pairs11)}, {12, 7, 0, words(pairs12)}, {13, 15, 0, words(pairs13)},
            {15, 15, 0, words(pairs15)}};
        const int linbits[] = {1, 2, 3, 4, 6, 8, 10, 13, 4, 5, 6, 7, 8, 9, 11, 13};
        for (int i = 0; i < 16; ++i)
            all.push_back({16 + i, 15, linbits[i], i < 8 ? words(pairs16) : words(pairs24)});
        return all;
    }();
    return codes;
}

// Keeps references to the kind and the generator, so both must outlive it.
class Writer {
public:
    Writer(const StreamKind& kind, std::mt19937& random) : kind_(kind), random_(random) {}

    std::vector<uint8_t> frame() {
        const bool low = kind_.version > 0;
        const int channels = kind_.mode == 3 ? 1 : 2;
        const int granules = low ? 1 : 2;
        // 320 or 160 kbit/s.
        const int rates[3][3] = {{44100, 48000, 32000}, {22050, 24000, 16000}, {11025, 12000, 8000}};
        const int length = (low ? 72 * 160000 : 144 * 320000) / rates[kind_.version][kind_.sampleRateBits];
        const int sideBytes = low ? (channels == 1 ? 9 : 17) : (channels == 1 ? 17 : 32);
        // The main data is shared out evenly: at 44100 Hz in stereo, (1044 - 4 - 32) * 8 / 4 =
        // 2016 bits for each granule and channel. The cap of 4000 keeps the length within its
        // field of 12 bits.
        budget_ = std::min(4000, (length - 4 - sideBytes) * 8 / (granules * channels));

        BitWriter side, main;
        // Main data begins 0 bytes back, so no frame needs the one before. The next write fills
        // the private bits, whose number depends on version and channels.
        side.write(0, low ? 8 : 9);
        side.write(0, low ? channels : channels == 1 ? 5 : 3);
        // A set bit lets the second granule reuse a group of scale factors from the first. Short
        // blocks can't do that, so they get 0.
        const uint32_t shared = kind_.blockType == 2 ? 0 : upTo(15);
        for (int channel = 0; channel < channels && !low; ++channel)
            side.write(shared, 4);
        for (int granule = 0; granule < granules; ++granule) {
            // The first granule has nothing to reuse and is passed 0, so it writes every group.
            for (int channel = 0; channel < channels; ++channel)
                granuleOf(side, main, granule ? shared : 0, channel == 1);
        }

        std::vector<uint8_t> out{0xff, static_cast<uint8_t>(low ? (kind_.version == 1 ? 0xf3 : 0xe3) : 0xfb),
                                 static_cast<uint8_t>(0xe0 | kind_.sampleRateBits << 2),
                                 static_cast<uint8_t>(kind_.mode << 6 | kind_.modeExtension << 4)};
        const auto sideData = side.bytes(static_cast<size_t>(sideBytes));
        const auto mainData = main.bytes(static_cast<size_t>(length - 4 - sideBytes));
        out.insert(out.end(), sideData.begin(), sideData.end());
        out.insert(out.end(), mainData.begin(), mainData.end());
        return out;
    }

private:
    uint32_t upTo(uint32_t largest) { return std::uniform_int_distribution<uint32_t>(0, largest)(random_); }

    // Turns compress into runs of scale factors with equal bit counts, the way a decoder reads it,
    // and fills them with random values. The counts must match the block type exactly, or the
    // Huffman codes behind them would be read from the wrong bit.
    void scaleFactors(BitWriter& main, uint32_t compress, uint32_t shared, bool intensity) {
        const bool isShort = kind_.blockType == 2;
        std::vector<std::pair<int, int>> runs; // count, bits
        if (kind_.version == 0) {
            const int lengths[16][2] = {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {3, 0}, {1, 1}, {1, 2}, {1, 3},
                                        {2, 1}, {2, 2}, {2, 3}, {3, 1}, {3, 2}, {3, 3}, {4, 2}, {4, 3}};
            const auto [lower, upper] = lengths[compress];
            if (isShort)
                runs = {{kind_.mixed ? 17 : 18, lower}, {18, upper}};
            else
                runs = {{shared & 8 ? 0 : 6, lower},
                        {shared & 4 ? 0 : 5, lower},
                        {shared & 2 ? 0 : 5, upper},
                        {shared & 1 ? 0 : 5, upper}};
        } else if (intensity) {
            const int c = static_cast<int>(compress) / 2; // below 180
            const int counts[3][3] = {{7, 7, 7}, {12, 12, 12}, {6, 15, 12}};
            const auto& count = counts[isShort ? 1 + kind_.mixed : 0];
            runs = {{count[0], c / 36}, {count[1], c % 36 / 6}, {count[2], c % 6}};
        } else {
            const int c = static_cast<int>(compress); // below 400
            const int counts[3][4] = {{6, 5, 5, 5}, {9, 9, 9, 9}, {6, 9, 9, 9}};
            const auto& count = counts[isShort ? 1 + kind_.mixed : 0];
            // For example, 359 gives the bit counts 4, 2, 1 and 3.
            runs = {{count[0], c / 80}, {count[1], c / 16 % 5}, {count[2], c / 4 % 4}, {count[3], c % 4}};
        }
        for (const auto& [count, bits] : runs) {
            // With all bits set, a position means that the band is not intensity coded.
            const uint32_t largest = (1u << bits) - (intensity && kind_.version > 0 ? 2 : 1);
            for (int i = 0; i < count; ++i)
                main.write(upTo(largest), bits);
        }
    }

    struct Region {
        const PairCode* code;
        int end; // line
    };
    // Gives each region a random code table. The last one ends at lineCount, so every line of a
    // pair lies in some region.
    std::array<Region, 3> regions(int end0, int end1) {
        std::array<Region, 3> all{{{nullptr, end0}, {nullptr, end1}, {nullptr, lineCount}}};
        for (Region& region : all)
            region.code = &pairCodes()[upTo(static_cast<uint32_t>(pairCodes().size()) - 1)];
        return all;
    }

    // The 60 bits spare are for one more pair: extra bits and signs take up to 2 * (13 + 1) = 28,
    // the code word the rest.
    bool hasRoom(const BitWriter& data) const { return static_cast<int>(data.size()) + 60 < budget_; }

    // Returns the largest value.
    int pair(BitWriter& data, const PairCode& code) {
        int value[2], coded[2];
        for (int i = 0; i < 2; ++i) {
            // Two times out of three the values are at most 2, as small values are common in real
            // music too.
            const int largest = upTo(2) ? std::min(2, code.largest()) : code.largest();
            value[i] = static_cast<int>(upTo(static_cast<uint32_t>(largest)));
            coded[i] = std::min(value[i], 15);
        }
        const Word& word = code.words[coded[0] << 4 | coded[1]];
        data.write(word.code, word.length);
        for (int i = 0; i < 2; ++i) {
            // The order is fixed: the code word, then for each value its extra bits and its sign.
            // With 4 extra bits, 17 is coded as 15 followed by 2. Exactly 15 still needs the extra
            // bits, all zero, and a value of 0 has no sign.
            if (coded[i] == 15)
                data.write(static_cast<uint32_t>(value[i] - 15), code.linbits);
            if (value[i])
                data.write(upTo(1), 1);
        }
        return std::max(value[0], value[1]);
    }

    void quadruple(BitWriter& data, uint32_t table) {
        static const auto quads = words(quadsA);
        const uint32_t value = upTo(15);
        // The second table has no code lengths to look up: each code is the four bits inverted. In
        // both tables a sign follows for each line that is not zero.
        if (table)
            data.write(15 - value, 4);
        else
            data.write(quads[value].code, quads[value].length);
        for (int i = 0; i < std::popcount(value); ++i)
            data.write(upTo(1), 1);
    }

    void granuleOf(BitWriter& side, BitWriter& main, uint32_t shared, bool right) {
        // An intensity-coded right channel ends early.
        const bool sparse = right && kind_.mode == 1 && kind_.modeExtension & 1;
        const bool low = kind_.version > 0, switched = kind_.blockType != 0;
        BitWriter data;
        // The oracles know other rules for intensity positions that don't have three bits.
        const uint32_t compress = low && sparse ? 258 + upTo(1) : upTo(low ? 359 : 15);
        scaleFactors(data, compress, shared, sparse);

        const int rate = kind_.version * 3 + kind_.sampleRateBits;
        const uint32_t region0 = upTo(15), region1 = upTo(7);
        // The fields hold one less than the number of bands: 5 and 3 put the ends at the starts of
        // bands 6 and 10. Switched blocks have only two regions, so the second already ends at
        // lineCount and the third is never reached.
        const auto regions =
            switched
                ? this->regions(switchedRegionEnd(rate, static_cast<BlockType>(kind_.blockType)), lineCount)
                : this->regions(longBandStart(rate, static_cast<int>(region0) + 1),
                                longBandStart(rate, static_cast<int>(region0 + region1) + 2));
        const int wanted = static_cast<int>(upTo(sparse ? 60 : 280));
        // Starting at 1 keeps the gain finite when no pair is written or all are zero.
        int pairs = 0, largest = 1;
        for (; pairs < wanted && hasRoom(data); ++pairs) {
            const auto region =
                std::ranges::find_if(regions, [&](const Region& r) { return 2 * pairs < r.end; });
            largest = std::max(largest, pair(data, *region->code));
        }
        const uint32_t quadTable = upTo(1);
        // Each round goes on with a chance of 20 in 21, so the silent rest begins at varying
        // lines.
        for (int line = 2 * pairs; line + 4 <= lineCount && hasRoom(data) && upTo(20) && !sparse; line += 4)
            quadruple(data, quadTable);

        // Loud enough to measure, too soft to clip.
        const double gain = 210 + 4 * std::log2(0.02 / std::pow(largest, 4.0 / 3));
        // Counted in bits and including the scale factors, so it can be written only now that data
        // is complete.
        side.write(static_cast<uint32_t>(data.size()), 12);
        side.write(static_cast<uint32_t>(pairs), 9);
        side.write(static_cast<uint32_t>(gain), 8);
        side.write(compress, low ? 9 : 4);
        side.write(switched, 1);
        if (switched) {
            side.write(static_cast<uint32_t>(kind_.blockType), 2);
            side.write(kind_.mixed, 1);
        }
        for (int i = 0; i < (switched ? 2 : 3); ++i)
            side.write(static_cast<uint32_t>(regions[i].code->select), 5);
        if (switched) {
            for (int i = 0; i < 3; ++i)
                side.write(upTo(2), 3); // gain of a window
        } else {
            side.write(region0, 4);
            side.write(region1, 3);
        }
        if (!low)
            side.write(upTo(1), 1); // preflag
        side.write(upTo(1), 1);     // scale of the scale factors
        side.write(quadTable, 1);
        main.append(data);
    }

    const StreamKind& kind_;
    std::mt19937& random_;
    int budget_ = 0;
};

} // namespace

// The generator moves on with each frame, so a second call gives a different stream, and the same
// seed and order of calls give the same one again.
std::vector<uint8_t> randomLayerIII(const StreamKind& kind, int frames, std::mt19937& random) {
    std::vector<uint8_t> stream;
    Writer writer(kind, random);
    for (int i = 0; i < frames; ++i) {
        const auto frame = writer.frame();
        stream.insert(stream.end(), frame.begin(), frame.end());
    }
    return stream;
}

} // namespace tonvale::mp3::test
