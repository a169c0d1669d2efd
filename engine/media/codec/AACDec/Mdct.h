#pragma once

namespace tonvale::aac {

// The transforms between lines and sound. All arrays are aligned to 32 bytes.
struct Mdct {
    // The inverse transform of one window, whose lines are used up. Everything else has as many
    // values as there are lines: the window's slopes, of which `fall` is read backwards; `tail`, which
    // the windows before have left and this one leaves; and the sound that has become complete.
    using Inverse = void(float* lines, const float* rise, const float* fall, float* tail, float* sound);
    Inverse* ofLong;  // 1,024 lines
    Inverse* ofShort; // 128 lines

    // The DCT-IV of 1,024 values, in place and scaled as the inverse wants it.
    void (*transform)(float* values);
};

extern const Mdct plainMdct;

// The fastest one that this processor can run. All give the same bits.
const Mdct& mdct();

} // namespace tonvale::aac
