#pragma once

#include "BitReader.h"
#include "FilterBank.h"
#include "FrameHeader.h"

namespace tonvale::mp3 {

// What the side information says of one granule of one channel.
struct GranuleInfo {
    uint32_t part23Length = 0; // bits of scale factors and coded lines
    int bigValues = 0;         // pairs
    int globalGain = 0;
    int scaleFactorCompress = 0;
    BlockType blockType = longBlock;
    bool mixed = false;
    int tableSelect[3] = {};
    int regionEnd[3] = {}; // lines
    int subblockGain[3] = {};
    bool preflag = false;
    int scaleFactorShift = 1;
    int count1Table = 0;

    bool sameBlocks(const GranuleInfo& other) const {
        return blockType == other.blockType && mixed == other.mixed;
    }
};

struct SideInfo {
    size_t mainDataBegin = 0;        // bytes back into the reservoir
    uint8_t sharedScaleFactors[2]{}; // per channel: a bit for each group that granule 1 takes from granule 0
    GranuleInfo granule[2][2];       // [granule][channel]
};

size_t sideInfoLength(const FrameHeader& header);
SideInfo readSideInfo(BitReader bits, const FrameHeader& header);

} // namespace tonvale::mp3
