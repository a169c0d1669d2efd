#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// Gives a channel's noise the shape in time that the encoder took out.
void shapeNoise(const BandTable& table, int objectType, ChannelStream& channel);

// The encoder's side of it: takes the shape out of `spectrum`.
void unshapeNoise(const BandTable& table, int objectType, const ChannelStream& channel,
                  std::array<float, frameLength>& spectrum);

} // namespace tonvale::aac
