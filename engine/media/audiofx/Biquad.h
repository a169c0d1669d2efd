#pragma once

#include <cstddef>

namespace tonvale {

// One second-order filter section over both channels of interleaved stereo.
class Biquad {
public:
    // Gains in decibels; frequencies in Hz, below half the sample rate.
    void setPeak(float sampleRate, float frequency, float gain, float quality);
    void setLowShelf(float sampleRate, float frequency, float gain);
    void setHighShelf(float sampleRate, float frequency, float gain);

    void process(float* samples, size_t frames);
    void reset();

private:
    void set(double b0, double b1, double b2, double a0, double a1, double a2);

    float b0_ = 1, b1_ = 0, b2_ = 0, a1_ = 0, a2_ = 0;
    float first_[2] = {}, second_[2] = {}; // state of each channel
};

} // namespace tonvale
