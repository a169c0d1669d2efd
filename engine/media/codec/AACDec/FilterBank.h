#pragma once

#include "ChannelStream.h"

#include <span>

namespace tonvale::aac {

// Turns the spectra of one channel into sound, frame after frame.
class FilterBank {
public:
    using Frame = std::array<float, frameLength>;

    // `spectrum` is used up; `samples` have 16-bit range but are not limited to it.
    void synthesise(const IcsInfo& ics, Frame& spectrum, Frame& samples);

    // What the next frame's first half is added to.
    const Frame& overlap() const { return tail_; }
    int previousShape() const { return shape_; }
    void clear() { tail_.fill(0); }

private:
    void addShortWindows(const IcsInfo& ics, Frame& spectrum, Frame& samples);

    alignas(32) Frame tail_{};
    int shape_ = 0;
};

// The spectrum of two windowed frames, as an encoder would see them.
void analyse(std::span<const float, 2 * frameLength> windowed, FilterBank::Frame& spectrum);

} // namespace tonvale::aac
