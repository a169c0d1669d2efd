#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// The rising half of the window: 1,024 values. With `steep` the short window's
// slope stands in the middle, between zeros and ones, as beside short windows.
const float* longSlope(int windowShape, bool steep);
// 128 values.
const float* shortSlope(int windowShape);

// The halves of a long window sequence: the first rises, the second is the
// falling half, read backwards.
inline const float* risingSlope(WindowSequence sequence, int previousShape) {
    return longSlope(previousShape, sequence == WindowSequence::longStop);
}
inline const float* fallingSlope(const IcsInfo& ics) {
    return longSlope(ics.windowShape, ics.sequence == WindowSequence::longStart);
}

} // namespace tonvale::aac
