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

// Which values of a codeword are followed by a sign bit.
struct Signs {
    uint8_t nonzero = 0; // first value in the highest of as many bits as there are values
    uint8_t count = 0;
};

Signs signsOf(std::initializer_list<int> values) {
    Signs signs;
    for (const int value : values) {
        signs.nonzero = static_cast<uint8_t>(signs.nonzero << 1 | (value != 0));
        signs.count += value != 0;
    }
    return signs;
}

// Everything a codeword turns into, by its symbol.
struct SpectralTables {
    std::array<float, largestValue + 1> power; // value^(4/3)
    std::array<float, 256> gain;               // by scale factor

    std::vector<HuffmanTable> codewords; // [codebook - 1]
    std::array<Float4, 81> signedQuads;
    std::array<Float4, 81> quads;
    std::array<Signs, 81> quadSigns;
    std::array<std::array<Int4, 16>, 16> quadSignBits; // [nonzero][the stream's next four bits]

    struct Pairs {
        std::array<uint64_t, 289> values{};
        std::array<Signs, 289> signs{};
    };
    std::array<Pairs, 4> pairs; // codebooks 5 and 6, 7 and 8, 9 and 10, 11
    std::array<std::array<uint64_t, 4>, 4> pairSignBits;

    SpectralTables() : codewords(spectralCodebooks.begin(), spectralCodebooks.end()) {
        for (int i = 0; i <= largestValue; ++i)
            power[i] = static_cast<float>(i * std::cbrt(static_cast<double>(i)));
        for (int i = 0; i < 256; ++i)
            gain[i] = static_cast<float>(spectrumUnit * std::exp2((i - 100) / 4.0));
        fillQuads();
        for (int i = 0; i < 81; ++i)
            pairs[0].values[i] = pair(signedPower(i / 9 - 4), signedPower(i % 9 - 4));
        fillPairs(pairs[1], 8);
        fillPairs(pairs[2], 13);
        fillPairs(pairs[3], 17);
        const auto signBits = std::bit_cast<std::array<uint64_t, 2>>(std::array{-0.f, 0.f, 0.f, -0.f});
        for (int next = 0; next < 4; ++next) {
            pairSignBits[0][next] = 0;
            pairSignBits[1][next] = next & 2 ? signBits[1] : 0;
            pairSignBits[2][next] = next & 2 ? signBits[0] : 0;
            pairSignBits[3][next] = (next & 2 ? signBits[0] : 0) | (next & 1 ? signBits[1] : 0);
        }
    }

private:
    float signedPower(int value) const { return value < 0 ? -power[-value] : power[value]; }

    void fillQuads() {
        for (int i = 0; i < 81; ++i) {
            const int w = i / 27, x = i / 9 % 3, y = i / 3 % 3, z = i % 3;
            signedQuads[i] = Float4{w - 1.f, x - 1.f, y - 1.f, z - 1.f};
            quads[i] = Float4{power[w], power[x], power[y], power[z]};
            quadSigns[i] = signsOf({w, x, y, z});
        }
        for (int nonzero = 0; nonzero < 16; ++nonzero)
            for (int next = 0; next < 16; ++next) {
                Int4 bits{};
                int taken = 0;
                for (int value = 0; value < 4; ++value)
                    if (nonzero & (8 >> value) && next & (8 >> taken++))
                        bits[value] = INT32_MIN;
                quadSignBits[nonzero][next] = bits;
            }
    }

    void fillPairs(Pairs& to, int size) const {
        for (int y = 0; y < size; ++y)
            for (int z = 0; z < size; ++z) {
                to.values[y * size + z] = pair(power[y], power[z]);
                to.signs[y * size + z] = signsOf({y, z});
            }
    }
};

const SpectralTables& spectralTables() {
    static const SpectralTables tables;
    return tables;
}

// One band's values: `out` is a multiple of four long and 16-byte aligned. The
// reader is copied so that the loop keeps it in registers.
struct BandReader {
    const SpectralTables& tables;
    BitReader& stream;
    int book;
    float gain;
    std::span<float> out;

    const HuffmanTable& codewords() const { return tables.codewords[book - 1]; }

    void signedQuads() const {
        BitReader reader = stream;
        const HuffmanTable& words = codewords();
        for (size_t i = 0; i < out.size(); i += 4) {
            const auto entry = words.find(reader.peek(32));
            reader.drop(entry.bits);
            store(&out[i], tables.signedQuads[entry.symbol] * gain);
        }
        stream = reader;
    }

    void quads() const {
        BitReader reader = stream;
        const HuffmanTable& words = codewords();
        for (size_t i = 0; i < out.size(); i += 4) {
            const uint32_t window = reader.peek(32);
            const auto entry = words.find(window);
            const Signs signs = tables.quadSigns[entry.symbol];
            const Int4 signBits = tables.quadSignBits[signs.nonzero][window << entry.bits >> 28];
            reader.drop(entry.bits + signs.count);
            store(&out[i], reinterpret_cast<Float4>(
                               reinterpret_cast<Int4>(tables.quads[entry.symbol] * gain) ^ signBits));
        }
        stream = reader;
    }

    template <bool Signed>
    void pairs(const SpectralTables::Pairs& values) const {
        BitReader reader = stream;
        const HuffmanTable& words = codewords();
        const auto next = [&] {
            const uint32_t window = reader.peek(32);
            const auto entry = words.find(window);
            if constexpr (Signed) {
                reader.drop(entry.bits);
                return values.values[entry.symbol];
            }
            const Signs signs = values.signs[entry.symbol];
            reader.drop(entry.bits + signs.count);
            return values.values[entry.symbol] ^
                   tables.pairSignBits[signs.nonzero][window << entry.bits >> 30];
        };
        for (size_t i = 0; i < out.size(); i += 4) {
            using Pairs [[gnu::vector_size(16)]] = uint64_t;
            const uint64_t first = next();
            const uint64_t second = next();
            store(&out[i], reinterpret_cast<Float4>(Pairs{first, second}) * gain);
        }
        stream = reader;
    }

    void escapedPairs() const {
        BitReader reader = stream;
        const HuffmanTable& words = codewords();
        for (size_t i = 0; i < out.size(); i += 2) {
            const int symbol = words.read(reader);
            const std::array magnitudes{symbol / 17, symbol % 17};
            std::array<bool, 2> negative;
            for (int value = 0; value < 2; ++value)
                negative[value] = magnitudes[value] != 0 && reader.flag();
            for (int value = 0; value < 2; ++value) {
                const int magnitude = magnitudes[value] == 16 ? readEscape(reader) : magnitudes[value];
                out[i + value] = (negative[value] ? -gain : gain) * tables.power[magnitude];
            }
        }
        stream = reader;
    }

    // N ones, a zero and N + 4 bits.
    static int readEscape(BitReader& reader) {
        unsigned bits = 4;
        while (bits < 24 && reader.flag())
            ++bits;
        return std::min((1 << bits) + static_cast<int>(reader.read(bits)), largestValue);
    }

    void read() const {
        switch (book) {
        case 1:
        case 2:
            return signedQuads();
        case 3:
        case 4:
            return quads();
        case 5:
        case 6:
            return pairs<true>(tables.pairs[0]);
        case 7:
        case 8:
            return pairs<false>(tables.pairs[1]);
        case 9:
        case 10:
            return pairs<false>(tables.pairs[2]);
        default:
            return escapedPairs();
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
        const auto edge = std::ranges::upper_bound(bands.longEdges, place);
        const auto band = edge - bands.longEdges.begin() - 1;
        if (band >= channel.ics.bands || !hasSpectrum(channel.codebooks[band]))
            continue;
        const float gain = tables.gain[std::min<int>(channel.scales[band], 255)];
        float& value = channel.spectrum[place];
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
        if (gain * tables.power[largest[book]] >= overflow)
            inRange &= std::ranges::all_of(out, [](float value) { return std::abs(value) < overflow; });
    });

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
