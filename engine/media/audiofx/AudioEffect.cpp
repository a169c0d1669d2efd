#include "AudioEffect.h"

#include <algorithm>
#include <cstring>

namespace tonvale {

// An effect that comes or goes is blended over this many frames, about 20 ms.
static constexpr size_t blendFrames = 1024;

int32_t AudioEffect::Enable() {
    std::lock_guard lock(mutex_);
    enabled_ = true;
    return 0;
}

int32_t AudioEffect::Disable() {
    std::lock_guard lock(mutex_);
    enabled_ = false;
    return 0;
}

int32_t AudioEffect::Reset() {
    std::lock_guard lock(mutex_);
    clear();
    limiter_.reset();
    heard_ = wanted(); // the next sound is a new song: nothing to blend from
    return 0;
}

int32_t AudioEffect::SetParameters(const void* parameter, uint32_t parameterSize, const void* value,
                                   uint32_t valueSize) {
    if (!parameter || !value || (parameterSize != 4 && parameterSize != 8) || valueSize != 2)
        return badArgument;
    std::vector<int32_t> numbers(parameterSize / 4);
    std::memcpy(numbers.data(), parameter, parameterSize);
    int16_t number = 0;
    std::memcpy(&number, value, sizeof number);
    std::lock_guard lock(mutex_);
    const int32_t result = setParameter(numbers, number);
    changed_ = changed_ || result == 0;
    return result;
}

bool AudioEffect::isAudible() {
    std::lock_guard lock(mutex_);
    return wanted() || heard_;
}

void AudioEffect::process(std::vector<float>& samples, float sampleRate) {
    std::lock_guard lock(mutex_);
    const bool hear = wanted();
    if (!hear && !heard_)
        return;
    if (hear && (changed_ || sampleRate != sampleRate_)) {
        prepare(sampleRate);
        sampleRate_ = sampleRate;
        changed_ = false;
    }
    const size_t frames = samples.size() / 2;
    const size_t blended = hear == heard_ ? 0 : std::min(frames, blendFrames);
    dry_.assign(samples.begin(), samples.begin() + ptrdiff_t(blended * 2));
    apply(samples.data(), hear ? frames : blended);
    for (size_t i = 0; i < blended; ++i) {
        const float part = float(i + 1) / float(blended);
        const float wet = hear ? part : 1 - part;
        for (size_t at = 2 * i; at < 2 * i + 2; ++at)
            samples[at] = samples[at] * wet + dry_[at] * (1 - wet);
    }
    limiter_.process(samples.data(), frames, sampleRate);
    if (!hear)
        clear();
    heard_ = hear;
}

} // namespace tonvale
