/*
 * Builds a lookup table for a prefix code, indexed by the next bits of the stream. The first 512
 * entries take codewords of up to 9 bits; longer ones land in equal-sized tables appended behind,
 * reached through link entries. Codewords aren't stored but counted up in symbol order, shortest
 * first, so the second loop has to go on exactly where the first stops.
 */
#include "HuffmanTable.h"

#include <algorithm>
#include <bit>

namespace tonvale::aac {

HuffmanTable::HuffmanTable(const Codebook& book, std::span<const uint8_t> signs) : entries_(1u << firstBits) {
    const auto entryOf = [&](uint16_t symbol, unsigned bits) {
        const int signBits = signs.empty() ? 0 : std::popcount(signs[symbol]);
        return Entry{symbol, static_cast<uint8_t>(bits), static_cast<uint8_t>(bits + signBits)};
    };
    const auto symbolsUpTo = [&](unsigned bits) {
        size_t count = 0;
        for (unsigned length = 1; length <= bits; ++length)
            count += book.codewordsOfLength[length - 1];
        return count;
    };
    unsigned longest = Codebook::longestCodeword;
    while (book.codewordsOfLength[longest - 1] == 0)
        --longest;

    uint32_t codeword = 0; // left-aligned in 32 bits
    auto symbol = book.symbols.begin();
    for (unsigned bits = 1; bits <= std::min(longest, firstBits); ++bits)
        for (int i = 0; i < book.codewordsOfLength[bits - 1]; ++i, ++symbol) {
            const uint32_t first = codeword >> (32 - firstBits);
            // Every index that begins with the codeword gets its entry: a 3-bit codeword fills 1
            // << 6 = 64 places.
            std::fill_n(entries_.begin() + first, 1u << (firstBits - bits), entryOf(*symbol, bits));
            codeword += 1u << (32 - bits);
        }
    if (symbolsUpTo(firstBits) == book.symbols.size())
        return;

    // One table as wide as the longest codeword needs, for each first index left.
    const unsigned linkBits = longest - firstBits;
    for (uint32_t index = codeword >> (32 - firstBits); index < 1u << firstBits; ++index) {
        // A length of 0 marks the link for find(). The size is read before the resize, as it is
        // where the new table starts.
        entries_[index] = {static_cast<uint16_t>(entries_.size()), 0, static_cast<uint8_t>(linkBits)};
        entries_.resize(entries_.size() + (1u << linkBits));
    }
    const uint32_t firstLinked = codeword >> (32 - firstBits);
    for (unsigned bits = firstBits + 1; bits <= longest; ++bits)
        for (int i = 0; i < book.codewordsOfLength[bits - 1]; ++i, ++symbol) {
            // Counted from the first linked codeword: with longest = 11, linkBits is 2 and a
            // 10-bit codeword fills 2 places.
            const uint32_t place = (codeword >> (32 - longest)) - (firstLinked << linkBits);
            std::fill_n(entries_.begin() + (1u << firstBits) + place, 1u << (longest - bits),
                        entryOf(*symbol, bits));
            codeword += 1u << (32 - bits);
        }
}

} // namespace tonvale::aac
