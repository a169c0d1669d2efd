/*
 * Decodes Huffman-coded spectral values into scaled floats, one band at a time. Tables built once
 * map a codeword's symbol straight to its values raised to 4/3, so a band mostly needs lookups, a
 * gain and sign flips. readSpectralData picks each band's codebook and gain and lets a BandReader
 * advance the shared bit reader, then clears what lies above the coded bands and adds pulses last.
 * Bands have to be read in stream order, as each starts where the one before stopped.
 */
#include "SpectralData.h"

#include "HuffmanTable.h"
#include "Simd.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace tonvale::aac {
namespace {

constexpr int largestValue = 8191;
// Far beyond the loudest sound: only damaged streams come here.
constexpr float overflow = 2147483648.f * spectrumUnit;

// Two floats side by side.
uint64_t pair(float first, float second) {
    return std::bit_cast<uint64_t>(std::array{first, second});
}

// A bit for each value of a codeword, the first value in the highest.
uint8_t marks(std::initializer_list<bool> values) {
    unsigned bits = 0;
    for (const bool value : values)
        bits = bits << 1 | value;
    return static_cast<uint8_t>(bits);
}

// Everything a codeword turns into, by its symbol.
struct SpectralTables {
    std::array<float, largestValue + 1> power; // value^(4/3)
    std::array<float, 256> gain;               // by scale factor

    std::vector<HuffmanTable> codewords; // [codebook - 1]
    std::array<Float4, 81> signedQuads;
    std::array<Float4, 81> quads;
    std::array<uint8_t, 81> quadSigns;                 // which values are followed by a sign bit
    std::array<std::array<Int4, 16>, 16> quadSignBits; // [signs][the stream's next four bits]

    struct Pairs {
        std::array<uint64_t, 289> values{};
        std::array<uint8_t, 289> signs{};
        std::array<uint8_t, 289> escapes{}; // which values stand behind the signs
    };
    std::array<Pairs, 4> pairs; // codebooks 5 and 6, 7 and 8, 9 and 10, 11
    std::array<std::array<uint64_t, 4>, 4> pairSignBits;

    SpectralTables() {
        for (int i = 0; i <= largestValue; ++i)
            power[i] = static_cast<float>(i * std::cbrt(static_cast<double>(i)));
        // Four steps of the scale factor double the gain: 100 gives spectrumUnit, 104 twice and 96
        // half of it.
        for (int i = 0; i < 256; ++i)
            gain[i] = static_cast<float>(spectrumUnit * std::exp2((i - 100) / 4.0));
        fillQuads();
        // Symbols count both values from -4 to 4 in base 9: symbol 40 is 4 * 9 + 4, the pair 0, 0.
        for (int i = 0; i < 81; ++i)
            pairs[0].values[i] = pair(signedPower(i / 9 - 4), signedPower(i % 9 - 4));
        fillPairs(pairs[1], 8);
        fillPairs(pairs[2], 13);
        fillPairs(pairs[3], 17);
        // signsOf hands out spans of the sign tables, so the fills above have to come first. Books
        // are appended from 1 on, which gives [codebook - 1].
        for (int book = 1; book <= codebook::escape; ++book)
            codewords.emplace_back(spectralCodebooks[book - 1], signsOf(book));
        const auto signBits = std::bit_cast<std::array<uint64_t, 2>>(std::array{-0.f, 0.f, 0.f, -0.f});
        // Indexed by which values are nonzero, then by the next two bits. With signs 1 only the
        // second value has a sign, in the upper bit, so next = 2 negates it; with signs 3 the
        // upper bit is for the first value and the lower for the second.
        for (int next = 0; next < 4; ++next) {
            pairSignBits[0][next] = 0;
            pairSignBits[1][next] = next & 2 ? signBits[1] : 0;
            pairSignBits[2][next] = next & 2 ? signBits[0] : 0;
            pairSignBits[3][next] = (next & 2 ? signBits[0] : 0) | (next & 1 ? signBits[1] : 0);
        }
    }

private:
    std::span<const uint8_t> signsOf(int book) const {
        if (book < 5)
            return book < 3 ? std::span<const uint8_t>{} : quadSigns;
        return pairs[(book - 5) / 2].signs; // codebooks 5 and 6 have them in their codewords: none
    }

    float signedPower(int value) const { return value < 0 ? -power[-value] : power[value]; }

    void fillQuads() {
        for (int i = 0; i < 81; ++i) {
            // The symbol is a base-3 number with w as highest digit: 50 = 27 + 18 + 3 + 2 gives 1,
            // 2, 1, 2. In signedQuads that is 0, 1, 0, 1, where the power would change nothing.
            const int w = i / 27, x = i / 9 % 3, y = i / 3 % 3, z = i % 3;
            signedQuads[i] = Float4{w - 1.f, x - 1.f, y - 1.f, z - 1.f};
            quads[i] = Float4{power[w], power[x], power[y], power[z]};
            quadSigns[i] = marks({w != 0, x != 0, y != 0, z != 0});
        }
        for (int signs = 0; signs < 16; ++signs)
            for (int next = 0; next < 16; ++next) {
                Int4 bits{};
                int taken = 0;
                // `taken` advances only for nonzero values, as zeros have no sign bit. Signs 1011
                // with next 0110 leave w positive, make y and z negative and ignore the last bit,
                // which is not part of this codeword's signs.
                for (int value = 0; value < 4; ++value)
                    if (signs & (8 >> value) && next & (8 >> taken++))
                        bits[value] = INT32_MIN;
                quadSignBits[signs][next] = bits;
            }
    }

    void fillPairs(Pairs& to, int size) const {
        for (int y = 0; y < size; ++y)
            for (int z = 0; z < size; ++z) {
                to.values[y * size + z] = pair(power[y], power[z]);
                to.signs[y * size + z] = marks({y != 0, z != 0});
                to.escapes[y * size + z] = marks({y == 16, z == 16});
            }
    }
};

const SpectralTables& spectralTables() {
    static const SpectralTables tables;
    return tables;
}

// One band's values: `out` is a multiple of four long and 16-byte aligned. The
// reader is copied so that the loop keeps it in registers, and filled once for four
// values: that is enough for all but the escapes, which see to themselves.
struct BandReader {
    const SpectralTables& tables;
    BitReader& stream;
    int book;
    float gain;
    std::span<float> out;

    template <bool Signed>
    void quads() const {
        BitReader reader = stream;
        const HuffmanTable& words = tables.codewords[book - 1];
        for (size_t i = 0; i < out.size(); i += 4) {
            reader.refill();
            const auto window = static_cast<uint32_t>(reader.window() >> 32);
            const auto entry = words.find(window);
            reader.drop(entry.withSigns);
            if constexpr (Signed) {
                store(&out[i], tables.signedQuads[entry.symbol] * gain);
            } else {
                // Shifting out the codeword leaves its sign bits on top: after one of 5 bits, bits
                // 6 to 9 of the window are the index. The XOR may follow the scaling, since the
                // gain is positive and only the sign bit changes.
                const Int4 signBits =
                    tables.quadSignBits[tables.quadSigns[entry.symbol]][window << entry.bits >> 28];
                store(&out[i], reinterpret_cast<Float4>(
                                   reinterpret_cast<Int4>(tables.quads[entry.symbol] * gain) ^ signBits));
            }
        }
        stream = reader;
    }

    enum class Form { Signed, Unsigned, Escaped };

    template <Form form>
    void pairs(const SpectralTables::Pairs& pairs) const {
        BitReader reader = stream;
        const HuffmanTable& words = tables.codewords[book - 1];
        const auto next = [&] {
            // A copy taken before the drop: the signs are still looked up in it after readEscapes
            // has moved the reader on.
            const auto window = static_cast<uint32_t>(reader.window() >> 32);
            const auto entry = words.find(window);
            reader.drop(entry.withSigns);
            uint64_t values = pairs.values[entry.symbol];
            // Escapes follow the signs in the stream, so they are read after the drop; the sign
            // flip below then applies to the replaced values.
            if constexpr (form == Form::Escaped)
                if (const uint8_t escapes = pairs.escapes[entry.symbol]) [[unlikely]]
                    values = readEscapes(reader, escapes, values);
            if constexpr (form != Form::Signed)
                values ^= tables.pairSignBits[pairs.signs[entry.symbol]][window << entry.bits >> 30];
            return values;
        };
        for (size_t i = 0; i < out.size(); i += 4) {
            using Pairs [[gnu::vector_size(16)]] = uint64_t;
            reader.refill();
            const uint64_t first = next();
            // The first pair's escapes may have used up bits that the second codeword needs.
            if constexpr (form == Form::Escaped)
                reader.refill();
            const uint64_t second = next();
            store(&out[i], reinterpret_cast<Float4>(Pairs{first, second}) * gain);
        }
        stream = reader;
    }

    uint64_t readEscapes(BitReader& reader, uint8_t escapes, uint64_t values) const {
        auto pair = std::bit_cast<std::array<float, 2>>(values);
        for (int i = 0; i < 2; ++i)
            if (escapes & (2 >> i))
                pair[i] = tables.power[readEscape(reader)];
        return std::bit_cast<uint64_t>(pair);
    }

    // N ones, a zero and N + 4 bits.
    static int readEscape(BitReader& reader) {
        unsigned bits = 4;
        // The limit ends a long run of ones in damaged data and keeps the sum within an int. Two
        // ones, a zero and 000101 give 64 + 5 = 69.
        while (bits < 24 && reader.flag())
            ++bits;
        return std::min((1 << bits) + static_cast<int>(reader.read(bits)), largestValue);
    }

    void read() const {
        switch (book) {
        case 1:
        case 2:
            return quads<true>();
        case 3:
        case 4:
            return quads<false>();
        case 5:
        case 6:
            return pairs<Form::Signed>(tables.pairs[0]);
        case 7:
        case 8:
            return pairs<Form::Unsigned>(tables.pairs[1]);
        case 9:
        case 10:
            return pairs<Form::Unsigned>(tables.pairs[2]);
        default:
            return pairs<Form::Escaped>(tables.pairs[3]);
        }
    }
};

bool hasSpectrum(int book) {
    return book != codebook::zero && book <= codebook::escape;
}

// Pulses change the values before scaling, so take the scaling back for them.
bool addPulses(const SpectralTables& tables, const BandTable& bands, ChannelStream& channel) {
    if (channel.pulse.startBand >= bands.longBands())
        return false;
    size_t place = bands.longEdges[channel.pulse.startBand];
    for (int i = 0; i < channel.pulse.count; ++i) {
        place += channel.pulse.offset[i];
        if (place >= frameLength)
            return false;
        // The last edge not above `place` starts its band: with edges 0, 4, 8, place 4 finds 8 and
        // steps back to band 1.
        const auto edge = std::ranges::upper_bound(bands.longEdges, place);
        const auto band = edge - bands.longEdges.begin() - 1;
        if (band >= channel.ics.bands || !hasSpectrum(channel.codebooks[band]))
            continue;
        const float gain = tables.gain[std::min<int>(channel.scales[band], 255)];
        float& value = channel.spectrum[place];
        // Undoes gain * q^(4/3) by rounding (|value| / gain)^(3/4) to q: 3 with a pulse of 2
        // becomes 5. A zero takes the negative sign.
        const auto before = static_cast<int>(std::lround(std::pow(std::abs(value) / gain, 0.75)));
        const float after = gain * tables.power[std::min(before + channel.pulse.amplitude[i], largestValue)];
        value = value > 0 ? after : -after;
    }
    return true;
}

} // namespace

bool readSpectralData(BitReader& reader, const BandTable& table, ChannelStream& channel) {
    // The largest value of each codebook.
    static constexpr std::array largest{0, 1, 1, 2, 2, 4, 4, 7, 7, 12, 12, largestValue};
    const SpectralTables& tables = spectralTables();
    bool inRange = true;
    forEachBand(channel.ics, table, [&](int index, int, size_t start, size_t end) {
        const std::span<float> out(&channel.spectrum[start], end - start);
        const int book = channel.codebooks[index];
        if (!hasSpectrum(book)) {
            std::ranges::fill(out, 0.f);
            return;
        }
        // Beyond the table every value but zero overflows, as it does at its end.
        const float gain = tables.gain[std::min<int>(channel.scales[index], 255)];
        BandReader{tables, reader, book, gain, out}.read();
        // Scans only bands that could overflow: codebook 1, with values up to 1, from scale factor
        // 224 on, where the gain is 2^31 units; codebook 11 already from 155.
        if (gain * tables.power[largest[book]] >= overflow)
            inRange &= std::ranges::all_of(out, [](float value) { return std::abs(value) < overflow; });
    });

    // The loop above stops at ics.bands, so whatever the buffer held beyond is cleared here, for
    // short blocks in each of the 8 windows of 128.
    const size_t windowLength = channel.ics.isShort() ? 128 : frameLength;
    const auto edges = channel.ics.isShort() ? table.shortEdges : table.longEdges;
    for (size_t window = 0; window < frameLength; window += windowLength)
        std::fill_n(channel.spectrum.data() + window + edges[channel.ics.bands],
                    windowLength - edges[channel.ics.bands], 0.f);

    if (inRange && channel.pulse.count > 0 && !channel.ics.isShort())
        return addPulses(tables, table, channel);
    return inRange;
}

} // namespace tonvale::aac
