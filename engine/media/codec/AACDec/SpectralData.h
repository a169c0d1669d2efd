#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// Reads a channel's spectral data and scales it in the same step. Bands without
// values become zero. False: a value overflows or a pulse lies outside.
[[nodiscard]] bool readSpectralData(BitReader& reader, const BandTable& table, ChannelStream& channel);

} // namespace tonvale::aac
