/*
 * Converts between samples and subbands: the analysis makes 32 bands from core samples, the
 * synthesis makes 16-bit samples from 64 bands. Both keep a delay line with one row per position
 * and the slots along it, so that four successive slots are computed at once. Each call moves the
 * line on by a frame and reads back into the frame before, so an object serves one channel, in
 * order. The tables are built on first use and shared.
 */
#include "Qmf.h"

#include "SlotFft.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

// Louder than any 16-bit signal; keeps damaged streams within the floats' range.
constexpr float loudest = 65536;

// Both banks are Fourier transforms at odd multiples of half a step, of real
// values on the time side: half their length does, with these rotations around it.
struct AnalysisTables {
    SlotFft<4> fft;
    float window[coreBands][2][5]; // by position, half and slots back / 2
    Rotation before[coreBands];
    Rotation after[coreBands];

    AnalysisTables() {
        for (int n = 0; n < coreBands; ++n) {
            for (int j = 0; j < 5; ++j) {
                // Takes every second value of the prototype, as this bank has half the bands of
                // the synthesis: n = 31 ends at 62 + 64 + 512 = 638.
                window[n][0][j] = qmfPrototype(2 * n + 128 * j);
                window[n][1][j] = qmfPrototype(2 * n + 64 + 128 * j);
            }
            before[n] = Rotation::of(n / 64.0);
            after[n] = Rotation::of(-(2 * n + 1) / 256.0, 2);
        }
    }
};

struct SynthesisTables {
    SlotFft<8> fft;
    float window[qmfBands][10];
    Rotation before[qmfBands];
    Rotation after[qmfBands];

    SynthesisTables() {
        for (int n = 0; n < qmfBands; ++n) {
            for (int j = 0; j < 10; ++j)
                window[n][j] = qmfPrototype(n + 64 * j);
            before[n] = Rotation::of(-255.0 * (2 * n + 1) / 256, 1.0 / 64);
            after[n] = Rotation::of(n / 128.0);
        }
    }
};

// Makes room for a frame at the end of each row and keeps the history right before it.
template <size_t Rows, size_t Length>
void dropOldest(float (&delay)[Rows][Length]) {
    for (auto& row : delay)
        std::copy_n(row + slotsPerFrame, Length - slotsPerFrame, row);
}

// One of the 64 output phases in all slots.
void windowed(const float* even, const float* odd, const float (&window)[10], float* sums) {
    Float4 factors[10];
    for (int j = 0; j < 10; ++j)
        factors[j] = Float4{} + window[j];
    for (int slot = 0; slot < slotsPerFrame; slot += 4) {
        Float4 sum{};
#pragma GCC unroll 5
        for (int j = 0; j < 10; j += 2)
            sum += loadFour(even + slot - j) * factors[j] + loadFour(odd + slot - j - 1) * factors[j + 1];
        store(sums + slot, sum);
    }
}

// 1.6 becomes 32770.1, is cut to 32770 and gives 2; -1.6 becomes 32766.9 and gives -2. Limiting
// comes before the conversion, so 40000 ends as 32767 instead of wrapping around.
void writeSamples(Float4 samples, int16_t* to, int stride) {
    // Rounds to the nearest, as the shifted values are never negative.
    Float4 shifted = samples + 32768.5f;
    shifted = shifted > 0.0f ? shifted : Float4{};
    shifted = shifted < 65535.0f ? shifted : Float4{} + 65535.0f;
    const Int4 values = __builtin_convertvector(shifted, Int4) - 32768;
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i)
        to[i * stride] = static_cast<int16_t>(values[i]);
}

} // namespace

// Fills the matrix from overlapSlots on and leaves the slots before that as they are. The
// transform yields 32 bands, so `bands` must not exceed that, or the rows in between would be
// neither computed nor cleared.
void QmfAnalysis::run(const float* samples, int bands, QmfMatrix& matrix) {
    static const AnalysisTables analysis;
    dropOldest(delay_);
    for (int slot = 0; slot < slotsPerFrame; ++slot)
        for (int i = 0; i < coreBands; ++i)
            delay_[i][history + slot] = std::clamp(samples[coreBands * slot + i], -loudest, loudest);

    for (int slot = 0; slot < slotsPerFrame; slot += 4) {
        const auto windowed = [&](int n) {
            // Position n counts back from the newest sample of the slot, while the rows run
            // forwards in time. Slots an even number back form the real part, odd ones the
            // imaginary part.
            const float* newest = delay_[coreBands - 1 - n] + history + slot;
            ComplexFour sum{};
            for (int j = 0; j < 5; ++j) {
                sum.re += loadFour(newest - 2 * j) * analysis.window[n][0][j];
                sum.im += loadFour(newest - 2 * j - 1) * analysis.window[n][1][j];
            }
            return sum * analysis.before[n];
        };
        // Even bands come first; the upper half holds the odd ones' conjugates from the top down.
        analysis.fft.run(windowed, [&](int k, ComplexFour value) {
            // Outputs 0, 1, 2 are bands 0, 2, 4; output 16 is band 31 and output 31 is band 1. The
            // sign of the imaginary part has to be put right before the final rotation.
            const int band = k < coreBands / 2 ? 2 * k : 2 * (coreBands - k) - 1;
            if (band >= bands)
                return;
            if (k >= coreBands / 2)
                value.im = -value.im;
            value = value * analysis.after[band];
            storeFour(matrix.re(band) + overlapSlots + slot, value.re);
            storeFour(matrix.im(band) + overlapSlots + slot, value.im);
        });
    }
    for (int band = bands; band < qmfBands; ++band) {
        std::fill_n(matrix.re(band) + overlapSlots, slotsPerFrame, 0.0f);
        std::fill_n(matrix.im(band) + overlapSlots, slotsPerFrame, 0.0f);
    }
}

void QmfSynthesis::run(const SubbandRows& subbands, int16_t* output, int stride) {
    static const SynthesisTables synthesis;
    dropOldest(delay_);
    for (int slot = 0; slot < slotsPerFrame; slot += 4) {
        const auto rotated = [&](int n) {
            // The reverse of the order in the analysis: input 32 takes band 63, input 63 takes
            // band 1. Here the rotation comes first and the conjugate after it.
            const int band = n < qmfBands / 2 ? 2 * n : 2 * (qmfBands - n) - 1;
            const int offset = band * subbands.rowLength + slot;
            ComplexFour value{loadFour(subbands.re + offset), loadFour(subbands.im + offset)};
            value = value * synthesis.before[band];
            if (n >= qmfBands / 2)
                value.im = -value.im;
            return value;
        };
        synthesis.fft.run(rotated, [&](int n, ComplexFour value) {
            value = value * synthesis.after[n];
            // The 64 complex results are 128 real values: the real parts go to the first 64 rows,
            // the negated imaginary parts to the other 64.
            storeFour(delay_[n] + history + slot, value.re);
            storeFour(delay_[n + qmfBands] + history + slot, -value.im);
        });
    }

    // Needs the complete frame in the delay line, hence a loop of its own after the transforms.
    for (int n = 0; n < qmfBands; n += 4) {
        alignas(16) float sums[4][slotsPerFrame];
        for (int i = 0; i < 4; ++i)
            windowed(delay_[n + i] + history, delay_[n + i + qmfBands] + history, synthesis.window[n + i],
                     sums[i]);
        for (int slot = 0; slot < slotsPerFrame; slot += 4) {
            Float4 samples[4] = {load(sums[0] + slot), load(sums[1] + slot), load(sums[2] + slot),
                                 load(sums[3] + slot)};
            // Before this, each vector is one output position in four slots; afterwards it is four
            // neighbouring positions of one slot, as they lie in the output.
            transpose(samples);
            for (int s = 0; s < 4; ++s)
                writeSamples(samples[s], output + (qmfBands * (slot + s) + n) * stride, stride);
        }
    }
}

} // namespace tonvale::aac
