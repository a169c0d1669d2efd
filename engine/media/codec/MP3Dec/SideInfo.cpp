/*
 * Turns the bits behind a frame header into the fields that steer the reading of scale factors and
 * lines. Nothing marks where a field starts, so the reads must keep the order and widths of the
 * stream; one wrong width shifts all that follows. readSideInfo takes what the whole frame shares,
 * then has readGranule read one channel of one granule at a time.
 */
#include "SideInfo.h"

#include "ScaleFactorBands.h"

namespace tonvale::mp3 {
namespace {

GranuleInfo readGranule(BitReader& bits, const FrameHeader& header) {
    const auto number = [&](int width) { return static_cast<int>(bits.read(width)); };
    GranuleInfo info;
    info.part23Length = bits.read(12);
    info.bigValues = number(9);
    info.globalGain = number(8);
    info.scaleFactorCompress = number(header.isLowSamplingFrequency() ? 9 : 4);
    if (bits.read(1)) { // switched windows
        info.blockType = static_cast<BlockType>(bits.read(2));
        info.mixed = bits.read(1);
        for (int i = 0; i < 2; ++i)
            info.tableSelect[i] = number(5);
        for (int& gain : info.subblockGain)
            gain = number(3);
        info.regionEnd[0] = switchedRegionEnd(header.sampleRateIndex, info.blockType);
        // Region 2 stays empty, since only two tables are coded here and tableSelect[2] remains 0.
        info.regionEnd[1] = info.regionEnd[2] = lineCount;
        // The reserved type: taken as carrying nothing.
        if (info.blockType == longBlock)
            info.part23Length = info.bigValues = info.scaleFactorCompress = 0;
    } else {
        for (int& table : info.tableSelect)
            table = number(5);
        // Both counts are stored less one: 7 and 3 mean 8 and 4 bands, so the regions end where
        // long bands 8 and 12 start.
        const int region0 = number(4) + 1, region1 = number(3) + 1;
        info.regionEnd[0] = longBandStart(header.sampleRateIndex, region0);
        info.regionEnd[1] = longBandStart(header.sampleRateIndex, region0 + region1);
        info.regionEnd[2] = lineCount;
    }
    if (!header.isLowSamplingFrequency())
        info.preflag = bits.read(1);
    info.scaleFactorShift = bits.read(1) ? 2 : 1;
    info.count1Table = number(1);
    return info;
}

} // namespace

// In bytes, what readSideInfo consumes: low mono takes 8 + 1 + 63 = 72 bits, hence 9.
size_t sideInfoLength(const FrameHeader& header) {
    if (header.isLowSamplingFrequency())
        return header.channels == 1 ? 9 : 17;
    return header.channels == 1 ? 17 : 32;
}

// The reader comes by value, so the caller's own position doesn't move.
SideInfo readSideInfo(BitReader bits, const FrameHeader& header) {
    const bool low = header.isLowSamplingFrequency();
    const bool mono = header.channels == 1;
    SideInfo info;
    info.mainDataBegin = bits.read(low ? 8 : 9);
    bits.skip(low ? (mono ? 1 : 2) : (mono ? 5 : 3)); // private
    for (int channel = 0; channel < header.channels && !low; ++channel)
        info.sharedScaleFactors[channel] = static_cast<uint8_t>(bits.read(4));
    for (int granule = 0; granule < (low ? 1 : 2); ++granule) {
        for (int channel = 0; channel < header.channels; ++channel)
            info.granule[granule][channel] = readGranule(bits, header);
    }
    return info;
}

} // namespace tonvale::mp3
