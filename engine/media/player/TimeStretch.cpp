#include "TimeStretch.h"

#include <SoundTouch.h>
#include <algorithm>
#include <cmath>

namespace tonvale {

TimeStretch::TimeStretch(uint32_t sampleRate, double tempo)
    : stretcher_(std::make_unique<soundtouch::SoundTouch>()) {
    stretcher_->setChannels(2);
    stretcher_->setSampleRate(sampleRate);
    stretcher_->setTempo(tempo);
}

TimeStretch::~TimeStretch() = default;

void TimeStretch::process(std::vector<int16_t>& samples) {
    work_.assign(samples.begin(), samples.end());
    samples.clear();
    stretcher_->putSamples(work_.data(), unsigned(work_.size() / 2));
    take(samples);
}

void TimeStretch::finish(std::vector<int16_t>& samples) {
    stretcher_->flush();
    take(samples);
}

void TimeStretch::take(std::vector<int16_t>& samples) {
    work_.resize(size_t(stretcher_->numSamples()) * 2);
    stretcher_->receiveSamples(work_.data(), unsigned(work_.size() / 2));
    std::ranges::transform(work_, std::back_inserter(samples), [](float sample) {
        return int16_t(std::lrintf(std::clamp(sample, -32768.0F, 32767.0F)));
    });
}

} // namespace tonvale
