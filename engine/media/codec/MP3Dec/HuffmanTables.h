#pragma once

#include "BitReader.h"

#include <cstdint>
#include <vector>

namespace tonvale::mp3 {

// A code as a look-up table. The first eight bits find short words at once and
// for longer ones the table that goes on.
class HuffmanTable {
public:
    // One word with the signs behind it: what it stands for, how many bits the
    // word takes (behind the first eight for a long one), and how many with the signs.
    struct Entry {
        uint16_t next = 0; // where the table for a longer word starts
        uint8_t nextBits = 0;
        uint8_t symbol = 0;
        uint8_t wordBits = 0;
        uint8_t allBits = 0;
    };

    HuffmanTable() = default;
    // Entries as in HuffmanCodes.h.
    HuffmanTable(const uint16_t* words, size_t count, bool quads);

    // Leaves the reader before the rest of the word; it needs a refill() before.
    const Entry& find(BitReader& bits) const {
        const Entry* entry = &entries_[bits.window() >> (64 - firstBits)];
        if (entry->nextBits) [[unlikely]] {
            bits.drop(firstBits);
            entry = &entries_[entry->next + (bits.window() >> (64 - entry->nextBits))];
        }
        return *entry;
    }
    bool empty() const { return entries_.empty(); }

private:
    static constexpr int firstBits = 8;
    std::vector<Entry> entries_;
};

// The 32 selections for pairs of lines; 0, 4 and 14 have no table.
struct PairTable {
    const HuffmanTable* table = nullptr;
    int linbits = 0; // of a value that a 15 stands for
};
const PairTable& pairTable(int select);
const HuffmanTable& quadTable(int select);

} // namespace tonvale::mp3
