#pragma once

#include "SbrBitstream.h"

namespace tonvale::aac {

// Fills the replicated range with copies from the core's bands, flattened as far
// as the stream asks.
void generateHighBands(QmfMatrix& matrix, const SbrFrameGrid& grid, const SbrBandTables& tables,
                       SbrChannelData& data);

// Gives the replicated range its transmitted envelope, noise and sinusoids.
void adjustHighBands(QmfMatrix& matrix, const SbrHeaderParams& header, const SbrBandTables& tables,
                     SbrChannelRecord& channel);

// The noise that both of them and their tests share: ISO/IEC 14496-3's 512 complex values.
struct ComplexNoise {
    float re, im;
};
extern const std::array<ComplexNoise, 512> noiseSamples;

} // namespace tonvale::aac
