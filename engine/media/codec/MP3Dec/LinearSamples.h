#pragma once

#include "FrameHeader.h"

// What layers I and II share: samples of a number of equal steps, scaled by one
// of 64 factors.
namespace tonvale::mp3 {

// How to turn a code word of a quantiser into a sub-band sample.
class SampleScale {
public:
    // `levels` is odd: 3, 5, 9 or 2^n - 1. `index` is the scale factor's.
    SampleScale(int levels, int index);
    SampleScale() = default;

    int32_t operator()(uint32_t code) const {
        const int64_t steps = 2 * int64_t{code} - (levels_ - 1);
        return static_cast<int32_t>((steps * factor_ + (int64_t{1} << (shift_ - 1))) >> shift_);
    }

private:
    int levels_ = 1;
    int shift_ = 1;
    int32_t factor_ = 0;
};

// From this sub-band on, joint stereo codes one sample for both channels.
int jointStereoBound(const FrameHeader& header);

} // namespace tonvale::mp3
