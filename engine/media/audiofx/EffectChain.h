#pragma once

#include <cstdint>
#include <functional>
#include <vector>

namespace tonvale {

// The player's way through the effects, in the order in which they were made.
// While all are off or neutral the samples stay as they are, bit for bit.
class EffectChain {
public:
    // Interleaved stereo, in place; one stream at a time.
    static void process(std::vector<int16_t>& samples, uint32_t sampleRate);
    static void restart(); // the next samples don't follow the last ones
    static void goOn();    // they do: a reset by the client, not carried out yet, would click

    // Calls a function, on the client's thread, whenever an effect was switched or set.
    class Watch {
    public:
        explicit Watch(std::function<void()> onChange);
        ~Watch();
        Watch(const Watch&) = delete;
        Watch& operator=(const Watch&) = delete;

    private:
        friend class EffectChain;
        std::function<void()> onChange_;
    };
    static void reportChange(); // for the effects
};

} // namespace tonvale
