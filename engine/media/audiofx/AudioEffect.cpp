/*
 * Keeps an effect's settings apart from its sound, which belong to two threads. The setters store
 * values and flags under the mutex; process() picks the flags up at its next audible call,
 * recomputes coefficients with the lock held, then filters without it. So a setter waits for
 * prepare() at the longest, not for a block of sound.
 */
#include "AudioEffect.h"

#include "EffectChain.h"

#include <cstring>
#include <utility>

namespace tonvale {

int32_t AudioEffect::Enable() {
    return setEnabled(true);
}

int32_t AudioEffect::Disable() {
    return setEnabled(false);
}

int32_t AudioEffect::setEnabled(bool enabled) {
    std::unique_lock lock(mutex_);
    // The old state is compared with the new one, so switching twice the same way, or switching a
    // neutral effect, reports nothing.
    const bool heard = std::exchange(enabled_, enabled) != enabled && !isNeutral();
    // Released before the report: a watcher that asks isAudible() would lock the same mutex again.
    lock.unlock();
    if (heard)
        EffectChain::reportChange();
    return 0;
}

int32_t AudioEffect::Reset() {
    std::lock_guard lock(mutex_);
    cleared_ = true;
    return 0;
}

void AudioEffect::withdrawReset() {
    std::lock_guard lock(mutex_);
    cleared_ = false;
}

int32_t AudioEffect::SetParameters(const void* parameter, uint32_t parameterSize, const void* value,
                                   uint32_t valueSize) {
    if (!parameter || !value || (parameterSize != 4 && parameterSize != 8) || valueSize != 2)
        return badArgument;
    std::vector<int32_t> numbers(parameterSize / 4);
    std::memcpy(numbers.data(), parameter, parameterSize);
    int16_t number = 0;
    std::memcpy(&number, value, sizeof number);
    std::unique_lock lock(mutex_);
    const int32_t result = setParameter(numbers, number);
    // A refused parameter must not cancel a change that still waits for prepare().
    changed_ = changed_ || result == 0;
    const bool heard = result == 0 && enabled_;
    lock.unlock();
    if (heard)
        EffectChain::reportChange();
    return result;
}

bool AudioEffect::isAudible() {
    std::lock_guard lock(mutex_);
    return enabled_ && !isNeutral();
}

void AudioEffect::process(std::vector<float>& samples, float sampleRate) {
    std::unique_lock lock(mutex_);
    // Both flags stay set on this way out, so a change or reset made while the effect is silent is
    // carried out once it is heard.
    if (!enabled_ || isNeutral())
        return;
    const bool isCleared = std::exchange(cleared_, false);
    if (changed_ || sampleRate != sampleRate_) {
        prepare(sampleRate);
        sampleRate_ = sampleRate;
        changed_ = false;
    }
    lock.unlock();
    if (isCleared) {
        clear();
        limiter_.reset();
    }
    apply(samples.data(), samples.size() / 2);
    limiter_.process(samples.data(), samples.size() / 2, sampleRate);
}

} // namespace tonvale
