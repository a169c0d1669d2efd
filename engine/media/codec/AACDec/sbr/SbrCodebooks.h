#pragma once

#include "../BitReader.h"

#include <array>
#include <span>

namespace tonvale::aac {

struct SbrCodeword {
    uint8_t bits;
    int8_t symbol;
};

// The codebook's leaves from codeword 000… to 111…: their lengths alone then say
// what every codeword is.
using SbrCodebook = std::span<const SbrCodeword>;

// In the order in which readEnvelopes and readNoiseFloors number them.
enum SbrCodebookIndex : uint8_t {
    EnvelopeTime15,
    EnvelopeFrequency15,
    BalanceTime15,
    BalanceFrequency15,
    EnvelopeTime30,
    EnvelopeFrequency30,
    BalanceTime30,
    BalanceFrequency30,
    NoiseTime,
    NoiseBalanceTime,
};
extern const std::array<SbrCodebook, 10> sbrCodebooks;

extern const SbrCodebook iidTimeBook, iidFrequencyBook;
extern const SbrCodebook iidFineTimeBook, iidFineFrequencyBook;
extern const SbrCodebook iccTimeBook, iccFrequencyBook;

int readSymbol(BitReader& reader, SbrCodebook book);

} // namespace tonvale::aac
