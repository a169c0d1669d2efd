#pragma once

#include "../BitReader.h"
#include "SbrBandTables.h"

namespace tonvale::aac {

// What a payload says about one channel element; the right channel is used by
// pairs only.
struct SbrChannelRecord {
    SbrFrameGrid grid;
    SbrChannelData data;
    SbrLevels levels;
};

// False for a grid that can't be. `amplitudeResolution` is the latest header's.
[[nodiscard]] bool readFrameGrid(BitReader& reader, int amplitudeResolution, SbrFrameGrid& grid);

// Both leave the reader at the element's extended data flag.
[[nodiscard]] bool readSingleChannel(BitReader& reader, const SbrBandTables& tables, int amplitudeResolution,
                                     SbrChannelRecord& channel);
[[nodiscard]] bool readChannelPair(BitReader& reader, const SbrBandTables& tables, int amplitudeResolution,
                                   SbrChannelRecord& left, SbrChannelRecord& right);

// Bits of extended data that follow; 0 for none.
size_t extendedDataBits(BitReader& reader);

} // namespace tonvale::aac
