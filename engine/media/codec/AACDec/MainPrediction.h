#pragma once

#include "ChannelStream.h"

namespace tonvale::aac {

// The Main profile's prediction of each spectral line from its last two values.
// One object for each channel; it has to see every frame.
class MainPrediction {
public:
    void apply(const BandTable& table, ChannelStream& channel);

private:
    struct Predictor {
        float r0 = 0, r1 = 0;
        float cor0 = 0, cor1 = 0;
        float var0 = 1, var1 = 1;

        float step(float value, bool predict);
    };
    std::array<Predictor, frameLength> predictors_;
};

} // namespace tonvale::aac
