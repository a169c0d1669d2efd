#pragma once

#include "OutputRing.h"
#include "tonvale/KWMsgObject.h"

#include <memory>
#include <stop_token>

namespace tonvale {

// A sound device that drains an OutputRing from a thread of its own. Calls come
// from the player's threads, one at a time.
class AudioOutput {
public:
    virtual ~AudioOutput() = default;

    // Ready for 16-bit stereo at this rate, standing still. 0, or noSoundDevice.
    // `ring` is used until the next open().
    [[nodiscard]] virtual int32_t open(uint32_t sampleRate, OutputRing& ring, std::stop_token stop) = 0;
    // After OutputRing::reportLost(): the same on whatever device is there now. The ring keeps its sound.
    [[nodiscard]] virtual int32_t reopen(std::stop_token stop) = 0;
    virtual void run(bool on) = 0;
    virtual void clear() = 0; // drops what the device holds, and calls OutputRing::clear()
};

std::unique_ptr<AudioOutput> makePulseOutput();

} // namespace tonvale
