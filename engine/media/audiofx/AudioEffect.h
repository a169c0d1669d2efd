#pragma once

#include "Limiter.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <mutex>
#include <vector>

namespace tonvale {

// What all effects share: the switch, the lock between the client's main thread
// and the one that makes the sound, the limiter at the end. The lock covers
// settings only: seconds of sound are made at a time, and the client never waits.
class AudioEffect : public IKWAudioEffect {
public:
    int32_t Enable() final;
    int32_t Disable() final;
    int32_t Reset() final;
    int32_t SetParameters(const void* parameter, uint32_t parameterSize, const void* value,
                          uint32_t valueSize) final;

    void withdrawReset(); // unless sound has come since

    // Would it change the sound?
    bool isAudible();
    // Samples in 16-bit units; blocks of any length, never two calls at a time.
    void process(std::vector<float>& samples, float sampleRate);

protected:
    static constexpr int32_t badArgument = -6;

    // Below the lock.
    // `parameter`: one or two numbers. 0 or badArgument.
    virtual int32_t setParameter(const std::vector<int32_t>& parameter, int16_t value) = 0;
    virtual bool isNeutral() const = 0;
    virtual void prepare(float sampleRate) = 0; // after a change of rate or parameters

    // Without it, on the thread that calls process().
    virtual void apply(float* samples, size_t frames) = 0;
    virtual void clear() = 0; // delay lines

private:
    int32_t setEnabled(bool enabled);

    std::mutex mutex_;
    bool enabled_ = false;
    float sampleRate_ = 0;
    bool changed_ = true;  // prepare() is due
    bool cleared_ = false; // clear() is due
    Limiter limiter_;
};

std::unique_ptr<AudioEffect> makeReverb();
std::unique_ptr<AudioEffect> makeEqualizer();
std::unique_ptr<AudioEffect> makeBassBoost();
std::unique_ptr<AudioEffect> makeTrebleBoost();
std::unique_ptr<AudioEffect> makeVirtualizer();

} // namespace tonvale
