/*
 * Decodes the Huffman-coded lines of one granule and writes them as requantised fixed values.
 * BandScales first works out an exponent for each band, so that decoding a small value is a mere
 * table lookup. LineReader then reads pairs, region by region with the region's own table, and
 * after them quadruples of values 0 and 1 up to the end of the granule's bits. It carries the bit
 * position from one region to the next, so the calls must follow the order of the lines.
 */
#include "SpectralLines.h"

#include "HuffmanTables.h"
#include "Requantizer.h"

#include <algorithm>

namespace tonvale::mp3 {
namespace {

constexpr uint8_t pretab[22] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 3, 3, 3, 2, 0};

// How the values of each scale-factor band turn into lines.
struct BandScales {
    int exponent[ScaleFactors::maxBands];
    const int32_t* small[ScaleFactors::maxBands];

    // Exponents count quarter powers of two. With global gain 180, gain -2, factor 3 and shift 1
    // the base is -32 and the exponent -32 - 6 = -38; a subblock gain of 1 takes off 8 more, which
    // is a quarter of the level.
    BandScales(const GranuleInfo& info, const ScaleFactors& factors, const BandLayout& layout, int gain) {
        const int base = info.globalGain - 210 + gain;
        for (size_t i = 0; i < layout.bands.size(); ++i) {
            const auto& band = layout.bands[i];
            const int factor = factors.value[i] + (info.preflag && band.window < 0 ? pretab[band.scale] : 0);
            exponent[i] = base - (factor << info.scaleFactorShift);
            if (band.window >= 0)
                exponent[i] -= 8 * info.subblockGain[band.window];
            small[i] = requantizedSmall(exponent[i]);
        }
    }
};

// Negates the value when the top bit of `signs` is set.
int32_t withSign(int32_t value, uint64_t signs) {
    // The shift gives 0 or -1, which saves a branch: 5 with -1 becomes (5 ^ -1) + 1 = -6 + 1 = -5.
    const auto negative = static_cast<int32_t>(static_cast<int64_t>(signs) >> 63);
    return (value ^ negative) - negative;
}

class LineReader {
public:
    LineReader(BitReader& bits, size_t end, const BandLayout& layout, const BandScales& scales,
               Spectrum& spectrum)
        : bits_(bits), end_(end), layout_(layout), scales_(scales), out_(&spectrum.line[0][0]) {}

    // Both return the line behind the last one that was read; codes beyond the end don't count.
    int readPairs(const PairTable& code, int line, int last);
    int readQuads(const HuffmanTable& table, int line);

private:
    int32_t readEscaped(BitReader& bits, int value, int linbits, int band);
    void put(int line, int32_t value) { out_[layout_.position[line]] = value; }

    BitReader bits_;
    size_t end_;
    const BandLayout& layout_;
    const BandScales& scales_;
    int32_t* out_;
};

int32_t LineReader::readEscaped(BitReader& bits, int value, int linbits, int band) {
    if (value == 0)
        return 0;
    // 15 is an escape: with linbits 4 and extra bits 1001 the value is 15 + 9 = 24. The extra bits
    // stand before the sign, and a 0 has neither.
    if (value == 15)
        value += static_cast<int>(bits.read(linbits));
    const int32_t line = requantized(value, scales_.exponent[band]);
    return bits.read(1) ? -line : line;
}

int LineReader::readPairs(const PairTable& code, int line, int last) {
    const HuffmanTable& table = *code.table;
    BitReader bits = bits_; // in registers, whatever is written
    for (; line < last && bits.position() < end_; line += 2) {
        const int band = layout_.bandOfPair[line / 2];
        bits.refill();
        const auto entry = table.find(bits);
        const int x = entry.symbol >> 4, y = entry.symbol & 15;
        if (code.linbits > 0 && (x == 15 || y == 15)) [[unlikely]] {
            bits.drop(entry.wordBits);
            put(line, readEscaped(bits, x, code.linbits, band));
            put(line + 1, readEscaped(bits, y, code.linbits, band));
            continue;
        }
        // The sign bits follow the code word directly, so they are taken from the window before
        // drop moves past them.
        const uint64_t signs = bits.window() << entry.wordBits;
        bits.drop(entry.allBits);
        const int32_t* small = scales_.small[band];
        put(line, withSign(small[x], signs));
        // A zero has no sign bit: y uses the first bit when x is 0, otherwise the second.
        put(line + 1, withSign(small[y], signs << (x != 0)));
    }
    // A pair whose code ran over the end is taken back, and its lines return to 0 because the
    // spectrum must stay 0 from the returned line on.
    if (bits.position() > end_) {
        line -= 2;
        put(line, 0);
        put(line + 1, 0);
    }
    bits_ = bits;
    return line;
}

// Doesn't store its position back into bits_, so nothing can be read after it.
int LineReader::readQuads(const HuffmanTable& table, int line) {
    BitReader bits = bits_;
    while (line < lineCount && bits.position() < end_) {
        bits.refill();
        const auto entry = table.find(bits);
        uint64_t signs = bits.window() << entry.wordBits;
        bits.drop(entry.allBits);
        if (bits.position() > end_)
            break;
        // The last quadruple may reach over the edge.
        const int last = std::min(line + 4, lineCount);
        // Bit 3 of the symbol belongs to the first line. Symbol 0101 sets the second and fourth;
        // the sign bits move on only past a 1.
        for (int shift = 3; line < last; --shift, ++line) {
            const int value = entry.symbol >> shift & 1;
            put(line, withSign(scales_.small[layout_.bandOfPair[line / 2]][value], signs));
            signs <<= value;
        }
    }
    return line;
}

} // namespace

std::optional<int> readSpectralLines(BitReader bits, size_t end, const GranuleInfo& info,
                                     const ScaleFactors& factors, const BandLayout& layout, int gain,
                                     Spectrum& spectrum) {
    const BandScales scales(info, factors, layout, gain);
    LineReader reader(bits, end, layout, scales, spectrum);
    int line = 0;
    const int pairsEnd = 2 * info.bigValues;
    for (int region = 0; region < 3; ++region) {
        // bigValues may claim more pairs than there are lines. Then line stops at lineCount, never
        // equals pairsEnd, and no quadruples are read.
        const int last = std::min(info.regionEnd[region], pairsEnd);
        if (last <= line)
            continue;
        const PairTable& code = pairTable(info.tableSelect[region]);
        if (info.tableSelect[region] == 0)
            line = last;
        else if (!code.table)
            return std::nullopt;
        else
            line = reader.readPairs(code, line, last);
        // The bits ran out inside this region, so nothing is left for the later ones.
        if (line < last)
            break;
    }
    if (line == pairsEnd)
        line = reader.readQuads(quadTable(info.count1Table), line);
    if (line == 0)
        return 0;
    // Lines of a short band are spread among its three windows, so the reach extends to the end of
    // all three. Window 1 starting at 16 with width 4 gives 16 + 2 * 4 = 24, which is 2 sub-bands
    // of 18 lines.
    const auto& band = layout.bands[layout.bandOfPair[(line - 1) / 2]];
    const int reach = band.window < 0 ? line : band.start + (3 - band.window) * band.width;
    return (reach + linesPerBand - 1) / linesPerBand;
}

} // namespace tonvale::mp3
