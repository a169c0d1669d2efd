#pragma once

#include "OutputRing.h"

#include <vector>

namespace tonvale {

// Puts sound through the effects on its way into the ring. It keeps the sound as
// it came, so that a changed effect is heard at once: what waits in the ring, up
// to 5.6 s of it, is made anew. On the render thread.
class EffectStage {
public:
    EffectStage(OutputRing& ring, uint32_t sampleRate);

    // New sound, in three steps, of which only the second takes long.
    size_t take(const int16_t* samples, size_t frames); // the frames that will find room
    void make();
    void put();

    // After a change of the effects, likewise.
    void takeWaiting();
    void remake();
    void putBack();

private:
    OutputRing& ring_;
    const uint32_t sampleRate_;
    std::vector<int16_t> original_; // frame n of the ring at n modulo the size
    std::vector<int16_t> work_;
    uint64_t workStart_ = 0; // the ring's frame that comes first in work_
};

} // namespace tonvale
