#pragma once

#include "FilterBank.h"
#include "FilterBankTables.h"

#include <cstring>

// The filter banks, written once for any number of lanes. `Lanes` is a vector of
// 32-bit integers that wrap around; see FilterBankPlain.cpp for what it offers.
//
// The file that uses vector instructions includes this, so nothing here may call
// an inline function with external linkage, of the standard library or our own:
// the linker could hand that file's copy to everybody.
namespace tonvale::mp3 {

// Nine-point inverse DCT: out[n] = sum of in[k] * cos((2n + 1) * k * pi / 18).
template <class Lanes>
inline void kwMP3Decidct9(const Lanes* in, Lanes* out) {
    constexpr auto c = [](int degrees) { return fixedPoint(cosine(degrees * pi / 180), cosineBits); };
    constexpr int32_t c10 = c(10), c20 = c(20), c30 = c(30), c40 = c(40), c50 = c(50), c70 = c(70),
                      c80 = c(80);
    const auto times = [](Lanes x, int32_t factor) { return x.template scaled<cosineBits>(factor); };

    // Even inputs are symmetric around out[4], odd ones antisymmetric.
    const Lanes a = in[2] + in[4], b = in[2] + in[8];
    const Lanes half = in[0] + in[6].half();
    const Lanes e0 = times(a, c40) + times(b, c80);
    const Lanes e2 = times(b, c40) - times(a, c20);
    const Lanes rest = in[0] - in[6];
    const Lanes even[5] = {half + e0, rest + (in[2] - in[4] - in[8]).half(), half + e2, half - e0 - e2,
                           rest - in[2] + in[4] + in[8]};

    const Lanes d = in[1] + in[5], f = in[1] + in[7];
    const Lanes middle = times(in[3], c30);
    const Lanes odd[4] = {times(d, c50) + times(f, c70) + middle, times(in[1] - in[5] - in[7], c30),
                          times(f, c10) - times(d, c70) - middle, times(d, c10) - times(f, c50) - middle};
    for (int n = 0; n < 4; ++n) {
        out[n] = even[n] + odd[n];
        out[8 - n] = even[n] - odd[n];
    }
    out[4] = even[4];
}

// The inverse MDCT's kernel for 18 lines, except for the factors that imdctWin holds.
template <class Lanes>
inline void transformLong(const Lanes* line, Lanes* out) {
    Lanes sum[linesPerBand];
    sum[0] = line[0];
    for (int k = 1; k < linesPerBand; ++k)
        sum[k] = line[k] + line[k - 1];
    Lanes even[9], odd[9];
    for (int k = 0; k < 9; ++k) {
        even[k] = sum[2 * k];
        odd[k] = k ? sum[2 * k + 1] + sum[2 * k - 1] : sum[1];
    }
    Lanes evenOut[9], oddOut[9];
    kwMP3Decidct9(even, evenOut);
    kwMP3Decidct9(odd, oddOut);
    for (int n = 0; n < 9; ++n) {
        const Lanes o = oddOut[n].template scaled<secantBits>(tables.secant18[n]);
        out[n] = evenOut[n] + o;
        out[17 - n] = evenOut[n] - o;
    }
}

// The same for the six lines of one short window.
template <class Lanes>
inline void transformShort(const Lanes* line, Lanes* out) {
    constexpr auto c = [](int degrees) { return fixedPoint(cosine(degrees * pi / 180), cosineBits); };
    constexpr int32_t c15 = c(15), c30 = c(30), c45 = c(45), c75 = c(75);
    const auto times = [](Lanes x, int32_t factor) { return x.template scaled<cosineBits>(factor); };
    Lanes sum[6];
    sum[0] = line[0];
    for (int k = 1; k < 6; ++k)
        sum[k] = line[3 * k] + line[3 * k - 3];
    const Lanes side = times(sum[2], c30), half = sum[0] + sum[4].half();
    const Lanes even[3] = {half + side, sum[0] - sum[4], half - side};
    const Lanes middle = times(sum[3], c45);
    const Lanes odd[3] = {times(sum[1], c15) + middle + times(sum[5], c75),
                          times(sum[1] - sum[3] - sum[5], c45),
                          times(sum[1], c75) - middle + times(sum[5], c15)};
    for (int n = 0; n < 3; ++n) {
        out[n] = even[n] + odd[n];
        out[5 - n] = even[n] - odd[n];
    }
}

// Spreads a kernel's N outputs over the 2N samples of the inverse MDCT, windows
// them and leaves them with a sample's fraction bits.
template <int N, class Lanes>
inline Lanes windowed(const Lanes* out, const int32_t* window, int i) {
    return out[kernelOutput(N, i)].template scaled<windowBits + lineFractionBits - fractionBits>(window[i]);
}

template <class Lanes>
inline void inverseMdctLong(const Lanes* line, const int32_t* window, Lanes* samples) {
    Lanes out[linesPerBand];
    transformLong(line, out);
    for (int i = 0; i < 2 * linesPerBand; ++i)
        samples[i] = windowed<18>(out, window, i);
}

template <class Lanes>
inline void inverseMdctShort(const Lanes* line, Lanes* samples) {
    for (int i = 0; i < 2 * linesPerBand; ++i)
        samples[i] = Lanes::all(0);
    for (int w = 0; w < 3; ++w) {
        Lanes out[6];
        transformShort(line + w, out);
        for (int i = 0; i < 12; ++i)
            samples[6 + 6 * w + i] =
                samples[6 + 6 * w + i] + windowed<6>(out, tables.imdctWin[shortBlock], i);
    }
}

// The butterflies across the first `boundaries` edges between sub-bands.
template <class Lanes>
inline void AliasReduce(Spectrum& spectrum, int boundaries) {
    for (int band = 0; band < boundaries; band += Lanes::count) {
        const Lanes inside = Lanes::load(tables.laneMask + bandCount - boundaries + band);
        for (int i = 0; i < 8; ++i) {
            int32_t* below = &spectrum.line[linesPerBand - 1 - i][band];
            int32_t* above = &spectrum.line[i][band + 1];
            const Lanes b = Lanes::load(below), a = Lanes::load(above);
            const Lanes newBelow = b.template scaled<cosineBits>(tables.aliasCs[i]) -
                                   a.template scaled<cosineBits>(tables.aliasCa[i]);
            const Lanes newAbove = a.template scaled<cosineBits>(tables.aliasCs[i]) +
                                   b.template scaled<cosineBits>(tables.aliasCa[i]);
            select(inside, newBelow, b).store(below);
            select(inside, newAbove, a).store(above);
        }
    }
}

// Negates every odd slot of the odd sub-bands.
template <class Lanes>
inline void FreqInvert(Lanes* slots, int band) {
    const Lanes odd = Lanes::load(tables.oddBands + band);
    for (int i = 1; i < linesPerBand; i += 2)
        slots[i] = (slots[i] ^ odd) - odd;
}

template <class Lanes>
void hybridBank(Spectrum& spectrum, const GranuleShape& shape, Overlap& overlap, int32_t* slots) {
    int bands = shape.bands;
    if (shape.type != shortBlock || shape.mixed) {
        // A butterfly carries the topmost lines into the sub-band above.
        const int boundaries = shape.type == shortBlock ? 1 : bands < bandCount ? bands : bandCount - 1;
        AliasReduce<Lanes>(spectrum, boundaries);
        bands = bands > boundaries + 1 ? bands : boundaries + 1;
    }

    constexpr int wholeVectors = 24;
    for (int band = 0; band < bandCount; band += Lanes::count) {
        Lanes out[wholeVectors];
        for (Lanes& slot : out)
            slot = Lanes::all(0);
        if (band < overlap.bands) {
            for (int i = 0; i < linesPerBand; ++i)
                out[i] = Lanes::load(&overlap.sample[i][band]);
        }
        if (band < bands) {
            Lanes line[linesPerBand], samples[2 * linesPerBand];
            for (int i = 0; i < linesPerBand; ++i)
                line[i] = Lanes::load(&spectrum.line[i][band]);
            if (shape.type == shortBlock)
                inverseMdctShort(line, samples);
            else
                inverseMdctLong(line, tables.imdctWin[shape.type], samples);
            if (shape.mixed && band < 2) {
                Lanes low[2 * linesPerBand];
                inverseMdctLong(line, tables.imdctWin[longBlock], low);
                const Lanes isLow = Lanes::load(tables.laneMask + bandCount - 2 + band);
                for (int i = 0; i < 2 * linesPerBand; ++i)
                    samples[i] = select(isLow, low[i], samples[i]);
            }
            for (int i = 0; i < linesPerBand; ++i) {
                out[i] = out[i] + samples[i];
                samples[linesPerBand + i].store(&overlap.sample[i][band]);
            }
        } else if (band < overlap.bands) {
            for (int i = 0; i < linesPerBand; ++i)
                Lanes::all(0).store(&overlap.sample[i][band]);
        }
        for (int i = 0; i < linesPerBand; ++i)
            out[i] = out[i].clamped(sampleLimit);
        FreqInvert(out, band);
        for (int i = 0; i < wholeVectors; i += 8)
            Lanes::storeTransposed(out + i, slots + band * SubbandFrame::stride + i, SubbandFrame::stride);
    }
    overlap.bands = bands;
}

// x[m] = sum of x[k] * cos(m * (2k + 1) * pi / 2N), by halves: sums give the even
// outputs, differences over 2 cos the sums of neighbouring odd ones.
template <int N, class Lanes>
[[gnu::always_inline]] inline void cosineTransform(Lanes* x) {
    if constexpr (N > 1) {
        constexpr int half = N / 2;
        Lanes sum[half], difference[half + 1];
        for (int k = 0; k < half; ++k) {
            sum[k] = x[k] + x[N - 1 - k];
            difference[k] = (x[k] - x[N - 1 - k]).template scaled<secantBits>(tables.secant32[half + k]);
        }
        cosineTransform<half>(sum);
        cosineTransform<half>(difference);
        difference[half] = Lanes::all(0);
        for (int k = 0; k < half; ++k) {
            x[2 * k] = sum[k];
            x[2 * k + 1] = difference[k] + difference[k + 1];
        }
    }
}

template <class Lanes>
inline void kwMP3DecDCT32(const int32_t* in, int32_t* out) {
    Lanes x[bandCount];
    for (int i = 0; i < bandCount; ++i)
        x[i] = Lanes::load(in + i * SubbandFrame::stride);
    cosineTransform<bandCount>(x);
    for (int i = 0; i < bandCount; ++i)
        x[i].store(out + i * PolyphaseHistory::stride);
}

// Output j and output 32 - j of a slot are filters over the same two rows of
// transformed slots: row 16 + j now, two, four ... slots ago, and row 16 - j one,
// three, five ... slots ago.
template <class Lanes>
inline void applyWindow(const int32_t (*rows)[PolyphaseHistory::stride], int slot, Lanes* samples) {
    constexpr int shift = fractionBits + polyCoefBits - 15;
    const int now = slot + PolyphaseHistory::reach;
    for (int j = 0; j <= 16; ++j) {
        const int32_t* even = rows[j < 16 ? 16 + j : 0] + now;
        const int32_t* odd = rows[16 - j] + now;
        typename Lanes::Sum low, high;
        for (int tap = 0; tap < 16; tap += 2) {
            const typename Lanes::Factor e(even - tap), o(odd - tap - 1);
            low.add(e, tables.polyCoef[j][0][tap]);
            low.add(o, tables.polyCoef[j][0][tap + 1]);
            if (j > 0 && j < 16) {
                high.add(e, tables.polyCoef[j][1][tap]);
                high.add(o, tables.polyCoef[j][1][tap + 1]);
            }
        }
        samples[j] = low.template rounded<shift>().clamped16();
        if (j > 0 && j < 16)
            samples[bandCount - j] = high.template rounded<shift>().clamped16();
    }
}

template <class Lanes>
void polyphaseBank(const SubbandFrame& frame, PolyphaseHistory& history, int channels, uint8_t* pcm) {
    const int words = bandCount / 2 * channels; // a word is two 16-bit samples
    for (int channel = 0; channel < channels; ++channel) {
        for (int slot = 0; slot < frame.slots; slot += Lanes::count)
            kwMP3DecDCT32<Lanes>(&frame.sample[channel][0][slot],
                                 &history.slot[channel][0][PolyphaseHistory::reach + slot]);
    }
    for (int slot = 0; slot < frame.slots; slot += Lanes::count) {
        Lanes samples[2][bandCount], word[bandCount];
        for (int channel = 0; channel < channels; ++channel)
            applyWindow(history.slot[channel], slot, samples[channel]);
        for (int i = 0; i < words; ++i)
            word[i] = channels == 2 ? pairOf16(samples[0][i], samples[1][i])
                                    : pairOf16(samples[0][2 * i], samples[0][2 * i + 1]);
        int32_t block[Lanes::count * bandCount];
        for (int i = 0; i < words; i += 8)
            Lanes::storeTransposed(word + i, block + i, words);
        const int valid = frame.slots - slot < Lanes::count ? frame.slots - slot : Lanes::count;
        std::memcpy(pcm + slot * words * 4, block, static_cast<size_t>(valid * words) * 4);
    }
    for (int channel = 0; channel < channels; ++channel) {
        for (auto& row : history.slot[channel])
            std::memmove(row, row + frame.slots, PolyphaseHistory::reach * sizeof row[0]);
    }
}

} // namespace tonvale::mp3
