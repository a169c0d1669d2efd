#pragma once

#include "PsDecorrelator.h"
#include "PsParameters.h"
#include "Qmf.h"

namespace tonvale::aac {

// The subbands of one output channel.
struct PsChannel {
    alignas(16) float re[qmfBands][slotsPerFrame];
    alignas(16) float im[qmfBands][slotsPerFrame];

    SubbandRows rows() const { return {re[0], im[0], slotsPerFrame}; }
};

// How much of the mono and the diffuse signal goes to each side.
enum PsWeight { LeftMono, RightMono, LeftDiffuse, RightDiffuse };
using PsMixing = std::array<float, 4>;

// Makes two channels out of one: the 20-band configuration, without phase differences.
class PsDecoder {
public:
    PsParameters parameters;

    void decode(const QmfMatrix& mono);

    PsChannel left, right;

private:
    static constexpr int splitBands = 3; // QMF bands that the hybrid filters divide further
    static constexpr int hybridLead = 4; // slots that they need from before the matrix

    void splitLowBands(const QmfMatrix& mono);
    void prepareMixing();
    void applyRotation();

    std::array<PsSubband, psSubbands> subbands_, diffuse_;
    PsDecorrelator decorrelator_;
    alignas(16) float history_[splitBands][2][hybridLead]{};
    alignas(16) float mixing_[psBands][4][slotsPerFrame];
    std::array<PsMixing, psBands> lastMixing_{}; // silence: the first image fades in
};

} // namespace tonvale::aac
