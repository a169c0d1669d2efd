/*
 * Base of the effects that are set by one number from 0 to 1000. It checks and stores the number
 * and treats 0 as neutral; derived classes turn strength() into coefficients.
 */
#pragma once

#include "AudioEffect.h"

namespace tonvale {

// An effect with one parameter: its strength.
class StrengthEffect : public AudioEffect {
protected:
    // Takes no lock itself; prepare(), which runs below it, is the place to call this.
    float strength() const { return float(strength_) / strongest; } // 0 to 1

private:
    // A refused value leaves the previous strength in force.
    int32_t setParameter(const std::vector<int32_t>& parameter, int16_t value) final {
        constexpr int32_t strengthParameter = 1;
        if (parameter.size() != 1 || parameter[0] != strengthParameter || value < 0 || value > strongest)
            return badArgument;
        strength_ = value;
        return 0;
    }
    bool isNeutral() const final { return strength_ == 0; }

    static constexpr int16_t strongest = 1000;
    int16_t strength_ = 0;
};

} // namespace tonvale
