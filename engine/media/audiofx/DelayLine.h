/*
 * A ring buffer for delays: one index marks both the oldest sample and the place the next push()
 * overwrites, so oldest() has to be read first.
 */
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

namespace tonvale {

class DelayLine {
public:
    // Keeps at least one sample, so the index is valid even for length 0.
    void resize(size_t length) {
        samples_.assign(std::max<size_t>(length, 1), 0);
        at_ = 0;
    }
    void clear() { std::ranges::fill(samples_, 0.0F); }

    float oldest() const { return samples_[at_]; }
    void push(float sample) {
        samples_[at_] = sample;
        if (++at_ == samples_.size())
            at_ = 0;
    }

private:
    std::vector<float> samples_ = {0};
    size_t at_ = 0;
};

} // namespace tonvale
