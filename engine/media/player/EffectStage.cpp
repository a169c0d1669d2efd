#include "EffectStage.h"

#include "EffectChain.h"

#include <algorithm>

namespace tonvale {
namespace {

// Sound before the first frame wanted, for echoes and filters to be as if they
// had always run; with the ring's capacity it makes the store.
constexpr size_t runUp = 48000;
constexpr size_t stored = OutputRing::capacity + runUp;

} // namespace

EffectStage::EffectStage(OutputRing& ring, uint32_t sampleRate)
    : ring_(ring), sampleRate_(sampleRate), original_(stored * 2) {}

size_t EffectStage::take(const int16_t* samples, size_t frames) {
    if (ring_.written() == 0) { // another song, or another place in it
        if (ring_.followsSound())
            EffectChain::goOn();
        else
            EffectChain::restart();
    }
    frames = std::min(frames, ring_.room());
    const size_t start = ring_.written() % stored;
    const size_t first = std::min(frames, stored - start);
    std::copy_n(samples, first * 2, &original_[start * 2]);
    std::copy_n(samples + first * 2, (frames - first) * 2, &original_[0]);
    work_.assign(samples, samples + frames * 2);
    return frames;
}

void EffectStage::make() {
    EffectChain::process(work_, sampleRate_);
}

void EffectStage::put() {
    ring_.write(work_.data(), work_.size() / 2);
}

void EffectStage::takeWaiting() {
    const uint64_t end = ring_.written();
    const uint64_t from = ring_.heard();
    workStart_ = from - std::min<uint64_t>(from, runUp);
    work_.clear();
    for (uint64_t at = workStart_; at < end;) {
        const size_t start = at % stored;
        const size_t count = std::min<uint64_t>(end - at, stored - start);
        work_.insert(work_.end(), &original_[start * 2], &original_[start * 2] + count * 2);
        at += count;
    }
}

void EffectStage::remake() {
    EffectChain::restart();
    make();
}

void EffectStage::putBack() {
    ring_.replace(workStart_, work_.data(), work_.size() / 2);
}

} // namespace tonvale
