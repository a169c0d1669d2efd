#pragma once

#include "BitReader.h"
#include "ScaleFactorBands.h"
#include "ScaleFactors.h"
#include "SideInfo.h"

#include <optional>

namespace tonvale::mp3 {

// Reads the coded lines up to bit `end` and writes them, requantised, where they
// belong in an all-zero spectrum. `gain` is added to every exponent, in steps of
// 2^(1/4). Returns how many sub-bands may hold lines; nothing when there is no
// such code table.
std::optional<int> readSpectralLines(BitReader bits, size_t end, const GranuleInfo& info,
                                     const ScaleFactors& factors, const BandLayout& layout, int gain,
                                     Spectrum& spectrum);

} // namespace tonvale::mp3
