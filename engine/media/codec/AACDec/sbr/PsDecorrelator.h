#pragma once

#include "PsParameters.h"
#include "SlotVector.h"

namespace tonvale::aac {

// Ten hybrid subbands of QMF bands 0 to 2, then QMF bands 3 to 63.
inline constexpr int hybridSubbands = 10;
inline constexpr int psSubbands = hybridSubbands + 61;

struct PsSubband {
    alignas(16) float re[slotsPerFrame];
    alignas(16) float im[slotsPerFrame];
};

// The parameter band of a subband.
int psBandOf(int subband);

// Makes a signal that sounds like its input but has nothing in common with it.
class PsDecorrelator {
public:
    // `diffuse` is ready to be mixed: attacks are already held back.
    void decorrelate(const std::array<PsSubband, psSubbands>& mono,
                     std::array<PsSubband, psSubbands>& diffuse);

private:
    static constexpr int allPassSubbands = 30;
    static constexpr int longDelaySubbands = 12;
    static constexpr int longDelay = 14, shortDelay = 1;
    static constexpr int links = 3;
    static constexpr int firstLinkDelay = 3; // then 4 and 5 slots

    struct AllPass { // four subbands side by side
        ComplexFour input[2]{};
        ComplexFour link[links][firstLinkDelay + links - 1]{};
    };
    struct Tables;

    void findAttacks(const std::array<PsSubband, psSubbands>& mono);
    void allPass(const std::array<PsSubband, psSubbands>& mono, std::array<PsSubband, psSubbands>& diffuse);
    void delay(const std::array<PsSubband, psSubbands>& mono, std::array<PsSubband, psSubbands>& diffuse);

    std::array<AllPass, (allPassSubbands + 3) / 4> filters_;
    float delayed_[psSubbands - allPassSubbands][2][longDelay]{};
    struct Attack { // four parameter bands side by side
        Float4 peak{}, power{}, difference{};
    };
    std::array<Attack, psBands / 4> attacks_;
    alignas(16) float damping_[psBands][slotsPerFrame];
};

} // namespace tonvale::aac
