#pragma once

#include "ScaleFactorBands.h"
#include "ScaleFactors.h"
#include "SideInfo.h"

namespace tonvale::mp3 {

// Mid/side coded lines are requantised by 2^(-2/4), so that sum and difference need no factor.
inline constexpr int midSideGain = -2;

inline bool isMidSide(const FrameHeader& header) {
    return header.jointStereo && header.modeExtension & 2;
}
inline bool isIntensity(const FrameHeader& header) {
    return header.jointStereo && header.modeExtension & 1;
}

// Turns what a joint-stereo granule codes into left and right. `right` are side
// information and scale factors of the second channel.
void decodeStereo(const FrameHeader& header, const GranuleInfo& right, const ScaleFactors& rightFactors,
                  const BandLayout& layout, Spectrum (&spectrum)[2]);

} // namespace tonvale::mp3
