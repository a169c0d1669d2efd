#pragma once

#include "OutputRing.h"
#include "tonvale/KWMsgObject.h"

#include <functional>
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

    // True: the ring has sound, which is heard at once, or behind what the ring gave
    // before. Also after it ran dry. False: silence, at once.
    virtual void run(bool on) = 0;
    // The device may hold a good deal of sound: after the ring's volume has changed, or
    // its samples by `change`, what isn't heard yet is taken from the ring again.
    virtual void renew(const std::function<void()>& change = {}) = 0;
    virtual void clear() = 0; // calls OutputRing::clear(), for another sound from elsewhere

    // How long after a call its effect is heard.
    virtual std::chrono::microseconds reactionTime() = 0;
    // Frames heard since the ring was cleared.
    virtual uint64_t heardFrames() = 0;
};

std::unique_ptr<AudioOutput> makePulseOutput();

} // namespace tonvale
