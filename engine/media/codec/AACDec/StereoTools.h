#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// Both do nothing for elements other than a pair with a common window. Main
// prediction goes between them, as in the encoder.

// Middle and side back to left and right.
void decodeMidSide(const BandTable& table, ChannelElement& element);
// The right channel's bands that are only a louder or softer copy of the left.
void decodeIntensity(const BandTable& table, ChannelElement& element);

} // namespace tonvale::aac
