#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// Middle and side back to left and right, and intensity stereo, for a pair with a
// common window; nothing for other elements.
void decodeStereo(const BandTable& table, ChannelElement& element);

} // namespace tonvale::aac
