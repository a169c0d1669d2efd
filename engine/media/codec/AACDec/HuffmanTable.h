#pragma once

#include "BitReader.h"
#include "Codebooks.h"

#include <vector>

namespace tonvale::aac {

// Finds the codeword at the head of 32 bits: the first 9 bits nearly always
// decide, the others go on to a table behind the first.
class HuffmanTable {
public:
    struct Entry {
        uint16_t symbol = 0;   // of a link: where its table starts
        uint8_t bits = 0;      // length of the codeword; of a link: 0
        uint8_t withSigns = 0; // ... and of its sign bits; of a link: how many bits index its table
    };

    // `signs`, by symbol: a bit for each value whose sign follows the codeword. An entry
    // counts them, so that the next codeword is found without a look at a second table.
    explicit HuffmanTable(const Codebook& book, std::span<const uint8_t> signs = {});

    Entry find(uint32_t window) const {
        const Entry entry = entries_[window >> (32 - firstBits)];
        if (entry.bits != 0) [[likely]]
            return entry;
        return entries_[entry.symbol + (window << firstBits >> (32 - entry.withSigns))];
    }

    int read(BitReader& reader) const {
        const Entry entry = find(reader.peek(32));
        reader.drop(entry.bits);
        return entry.symbol;
    }

private:
    static constexpr unsigned firstBits = 9;
    std::vector<Entry> entries_;
};

} // namespace tonvale::aac
