/*
 * Computes the coefficients of peak and shelf filters and runs them over stereo samples. A setter
 * has to come before process(), or the section passes sound unchanged. Setters leave the filter's
 * state alone, so coefficients can change in the middle of a stream; reset() clears the state and
 * keeps the coefficients.
 */
#include "Biquad.h"

#include <cmath>
#include <numbers>

namespace tonvale {
namespace {

// The bilinear transforms of the analogue prototypes, as in the "Audio EQ
// Cookbook" (W3C note).
struct Prototype {
    Prototype(float sampleRate, float frequency, float gain, double quality) {
        const double angle = 2 * std::numbers::pi * frequency / sampleRate;
        // Divided by 40, not 20, because the formulas apply the amplitude twice: 20 dB gives 3.16,
        // and the peak reaches its square, 10.
        amplitude = std::pow(10, gain / 40);
        cosine = std::cos(angle);
        alpha = std::sin(angle) / (2 * quality);
    }
    double amplitude, cosine, alpha;
};

} // namespace

// Dividing by a0 here spares process() a division per sample. The values stay double until this
// last step.
void Biquad::set(double b0, double b1, double b2, double a0, double a1, double a2) {
    b0_ = float(b0 / a0);
    b1_ = float(b1 / a0);
    b2_ = float(b2 / a0);
    a1_ = float(a1 / a0);
    a2_ = float(a2 / a0);
}

// At a gain of 0 dB `a` is 1, numerator and denominator are equal, and the filter changes nothing.
void Biquad::setPeak(float sampleRate, float frequency, float gain, float quality) {
    const auto [a, c, alpha] = Prototype(sampleRate, frequency, gain, quality);
    set(1 + alpha * a, -2 * c, 1 - alpha * a, 1 + alpha / a, -2 * c, 1 - alpha / a);
}

void Biquad::setLowShelf(float sampleRate, float frequency, float gain) {
    // This quality gives the steepest shelf that has no bump beside its slope.
    const auto [a, c, alpha] = Prototype(sampleRate, frequency, gain, std::numbers::sqrt2 / 2);
    const double slope = 2 * std::sqrt(a) * alpha;
    set(a * ((a + 1) - (a - 1) * c + slope), 2 * a * ((a - 1) - (a + 1) * c),
        a * ((a + 1) - (a - 1) * c - slope), (a + 1) + (a - 1) * c + slope, -2 * ((a - 1) + (a + 1) * c),
        (a + 1) + (a - 1) * c - slope);
}

void Biquad::setHighShelf(float sampleRate, float frequency, float gain) {
    const auto [a, c, alpha] = Prototype(sampleRate, frequency, gain, std::numbers::sqrt2 / 2);
    const double slope = 2 * std::sqrt(a) * alpha;
    set(a * ((a + 1) + (a - 1) * c + slope), -2 * a * ((a - 1) + (a + 1) * c),
        a * ((a + 1) + (a - 1) * c - slope), (a + 1) - (a - 1) * c + slope, 2 * ((a - 1) - (a + 1) * c),
        (a + 1) - (a - 1) * c - slope);
}

void Biquad::process(float* samples, size_t frames) {
    // Local copies, since writes through `samples` could, for all the compiler knows, change the
    // members and force a reload each time.
    float first[2] = {first_[0], first_[1]}, second[2] = {second_[0], second_[1]};
    for (size_t i = 0; i < frames; ++i) {
        for (int channel = 0; channel < 2; ++channel) {
            const float in = samples[2 * i + channel];
            const float out = b0_ * in + first[channel];
            // Has to come before the next line, as it needs the second state of the previous
            // frame.
            first[channel] = b1_ * in - a1_ * out + second[channel];
            second[channel] = b2_ * in - a2_ * out;
            samples[2 * i + channel] = out;
        }
    }
    for (int channel = 0; channel < 2; ++channel) {
        first_[channel] = first[channel];
        second_[channel] = second[channel];
    }
}

void Biquad::reset() {
    for (int channel = 0; channel < 2; ++channel)
        first_[channel] = second_[channel] = 0;
}

} // namespace tonvale
