#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace soundtouch {
class SoundTouch;
}

namespace tonvale {

// Makes interleaved stereo sound last longer or shorter, at the same pitch.
class TimeStretch {
public:
    // `tempo`: 2 is twice as fast.
    TimeStretch(uint32_t sampleRate, double tempo);
    ~TimeStretch();

    void process(std::vector<int16_t>& samples); // in place; some of it comes out later
    void finish(std::vector<int16_t>& samples);  // appends what is left

private:
    void take(std::vector<int16_t>& samples);

    std::unique_ptr<soundtouch::SoundTouch> stretcher_;
    std::vector<float> work_;
};

} // namespace tonvale
