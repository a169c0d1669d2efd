#pragma once

#include "SbrRecords.h"

#include <span>

namespace tonvale::aac {

// The prototype filter of both banks, c[0] to c[639] of ISO/IEC 14496-3.
float qmfPrototype(int index);

// 32 bands from the core's samples. The subband values have the standard's scale
// for 16-bit samples.
class QmfAnalysis {
public:
    // 1,024 samples; fills the matrix's 32 newest slots,
    // bands at and above `bands` with zeros.
    void run(const float* samples, int bands, QmfMatrix& matrix);

private:
    static constexpr int history = 12; // slots; the filter looks back nine
    alignas(16) float delay_[coreBands][history + slotsPerFrame]{};
};

// 32 slots of 64 bands; the rows lie `rowLength` apart.
struct SubbandRows {
    const float* re;
    const float* im;
    int rowLength;
};

// Twice as many samples back from 64 bands.
class QmfSynthesis {
public:
    // 2,048 samples, `stride` apart.
    void run(const SubbandRows& subbands, int16_t* output, int stride);

private:
    static constexpr int history = 12;
    alignas(16) float delay_[2 * qmfBands][history + slotsPerFrame]{};
};

} // namespace tonvale::aac
