#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace tonvale::aac {

// A Huffman codebook of ISO/IEC 14496-3, annex 4.A.
struct Codebook {
    static constexpr unsigned longestCodeword = 19;
    std::array<uint16_t, longestCodeword> codewordsOfLength; // from 1 bit on
    std::span<const uint16_t> symbols;                       // in the order of their codewords
};

// Symbol: the difference plus 60.
extern const Codebook& scaleFactorCodebook;

// Codebooks 1 to 11. Symbol: the index in the standard's table, where the last
// value of the quadruple or pair changes fastest.
extern const std::array<Codebook, 11>& spectralCodebooks;

} // namespace tonvale::aac
