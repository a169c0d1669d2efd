/*
 * Builds the lookup tables for the Huffman codes of value pairs and quadruples, once, at the first
 * request for each kind. A code is a list of 16-bit entries, word length in the high byte and
 * symbol in the low one; the words themselves follow from the order of the list. Short words are
 * found with one lookup of firstBits bits, longer ones through a second table appended to the same
 * vector.
 */
#include "HuffmanTables.h"

#include "HuffmanCodes.h"

#include <algorithm>
#include <array>
#include <bit>
#include <iterator>

namespace tonvale::mp3 {
namespace {

// Complete: the words use up all the room there is.
template <size_t N>
constexpr bool isComplete(const uint16_t (&words)[N]) {
    // A word of n bits takes 2^(20 - n) of the room, so three words of 1, 2 and 2 bits use it up
    // exactly.
    uint32_t room = 1 << 20;
    for (const uint16_t word : words)
        room -= (1 << 20) >> (word >> 8);
    return room == 0;
}
static_assert(isComplete(pairs1) && isComplete(pairs2) && isComplete(pairs3) && isComplete(pairs5) &&
              isComplete(pairs6) && isComplete(pairs7) && isComplete(pairs8) && isComplete(pairs9) &&
              isComplete(pairs10) && isComplete(pairs11) && isComplete(pairs12) && isComplete(pairs13) &&
              isComplete(pairs15) && isComplete(pairs16) && isComplete(pairs24) && isComplete(quadsA));

} // namespace

// The words have to come in ascending order of their codes, as nothing but the lengths before a
// word tells its position.
HuffmanTable::HuffmanTable(const uint16_t* words, size_t count, bool quads) : entries_(1 << firstBits) {
    // `code` is the word, left-aligned in 32 bits: each begins where the one before ends.
    uint64_t code = 0;
    for (size_t i = 0; i < count; ++i) {
        const int length = words[i] >> 8;
        const auto symbol = static_cast<uint8_t>(words[i]);
        // One sign bit follows for each value that isn't zero. A pair holds its values in two
        // nibbles, a quadruple in single bits.
        const int signs = quads ? std::popcount(symbol) : (symbol >> 4 != 0) + ((symbol & 15) != 0);
        size_t start = 0;
        int bits = firstBits, rest = length;
        uint64_t local = code;
        if (length > firstBits) {
            // Words with the same beginning stand together.
            const auto prefix = code >> (32 - firstBits);
            // Zero means that no word with this beginning has come yet. The first one sizes the
            // second table for the longest of the group.
            if (!entries_[prefix].nextBits) {
                int longest = 0;
                uint64_t other = code;
                for (size_t j = i; j < count && other >> (32 - firstBits) == prefix; ++j) {
                    longest = std::max(longest, words[j] >> 8);
                    other += uint64_t{1} << (32 - (words[j] >> 8));
                }
                entries_[prefix].next = static_cast<uint16_t>(entries_.size());
                entries_[prefix].nextBits = static_cast<uint8_t>(longest - firstBits);
                // This may move the entries, so they are reached by index and not through a kept
                // reference.
                entries_.resize(entries_.size() + (size_t{1} << (longest - firstBits)));
            }
            start = entries_[prefix].next;
            bits = entries_[prefix].nextBits;
            rest = length - firstBits;
            local = code << firstBits & 0xffffffff;
        }
        const Entry entry{0, 0, symbol, static_cast<uint8_t>(rest), static_cast<uint8_t>(rest + signs)};
        const size_t first = start + (local >> (32 - bits));
        // A word shorter than the index fills every entry that begins with it: with 3 index bits,
        // a word of 1 bit takes 4 entries.
        std::fill_n(entries_.begin() + static_cast<ptrdiff_t>(first), size_t{1} << (bits - rest), entry);
        // After the last word of a complete code this is 2^32, which needs the 64 bits.
        code += uint64_t{1} << (32 - length);
    }
}

const PairTable& pairTable(int select) {
    static const auto tables = [] {
        static const auto table = [](const auto& words) {
            return HuffmanTable(words, std::size(words), false);
        };
        // Static, because the pair tables keep pointers to these.
        static const HuffmanTable plain[] = {table(pairs1),  table(pairs2),  table(pairs3),  table(pairs5),
                                             table(pairs6),  table(pairs7),  table(pairs8),  table(pairs9),
                                             table(pairs10), table(pairs11), table(pairs12), table(pairs13),
                                             table(pairs15)};
        static const HuffmanTable wide[] = {table(pairs16), table(pairs24)};
        constexpr int plainSelect[] = {1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 12, 13, 15};
        constexpr int linbits[] = {1, 2, 3, 4, 6, 8, 10, 13, 4, 5, 6, 7, 8, 9, 11, 13};
        std::array<PairTable, 32> all;
        for (size_t i = 0; i < std::size(plain); ++i)
            all[plainSelect[i]].table = &plain[i];
        // 16 to 23 share one code and 24 to 31 the other, and differ only in linbits: 20 gets the
        // first code with 6.
        for (int i = 0; i < 16; ++i)
            all[16 + i] = {&wide[i / 8], linbits[i]};
        return all;
    }();
    return tables[select];
}

const HuffmanTable& quadTable(int select) {
    static const std::array<HuffmanTable, 2> tables = [] {
        // The second code has four bits for everything: the inverted values.
        uint16_t plain[16];
        // The word is i itself, as all have the same length: 0000 stands for 15, 1111 for 0.
        for (int i = 0; i < 16; ++i)
            plain[i] = static_cast<uint16_t>(4 << 8 | (15 - i));
        return std::array{HuffmanTable(quadsA, std::size(quadsA), true), HuffmanTable(plain, 16, true)};
    }();
    return tables[select];
}

} // namespace tonvale::mp3
