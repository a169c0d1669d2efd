/*
 * Builds the replicated range by copying lower bands upwards, patch by patch, through a linear
 * prediction filter that takes out tonal peaks. updateChirp first moves each noise band's filter
 * strength towards what the stream asks; generateHighBands then copies a band plainly where the
 * strength is zero and otherwise filters it with the predictor of its source band. The strengths
 * and the previous filter modes persist in the channel data, so this must run once per frame,
 * before adjustHighBands sets the levels.
 */
#include "SbrHf.h"

#include "SlotVector.h"

#include <algorithm>
#include <complex>
#include <optional>

namespace tonvale::aac {
namespace {

using Complex = std::complex<float>;

// Second-order linear prediction of a subband.
struct Predictor {
    Complex one, two;
};

Complex product(Complex a, Complex b) {
    return {a.real() * b.real() - a.imag() * b.imag(), a.real() * b.imag() + a.imag() * b.real()};
}

float sum(Float4 value) {
    return (value[0] + value[1]) + (value[2] + value[3]);
}

// Sum of x[n] x*[n - lag] over all slots; what lies before the matrix counts as silence.
Complex correlation(const float* re, const float* im, int lag) {
    // Reading up to two slots before the row is allowed because QmfMatrix keeps four zero slots
    // there.
    Float4 real{}, imaginary{};
    for (int n = 0; n < matrixSlots; n += 4) {
        const Float4 r = loadFour(re + n), i = loadFour(im + n);
        const Float4 pastR = loadFour(re + n - lag), pastI = loadFour(im + n - lag);
        real += r * pastR + i * pastI;
        imaginary += i * pastR - r * pastI;
    }
    return {sum(real), sum(imaginary)};
}

Predictor predictorOf(const float* re, const float* im) {
    const auto at = [&](int n) { return Complex(re[n], im[n]); };
    const auto term = [&](int n, int m) { return product(at(n), std::conj(at(m))); };
    constexpr int last = matrixSlots - 1;

    // The covariances run over slots 2 to 39, each shifted by its two lags.
    const float all = correlation(re, im, 0).real();
    const Complex next = correlation(re, im, 1);
    // Both sums come from the full energy by dropping end slots, which saves separate passes: lag
    // 1 covers slots 1 to 38, so 0 and 39 go; lag 2 covers 0 to 37, so 38 and 39 go.
    const float phi11 = all - std::norm(at(0)) - std::norm(at(last));
    const float phi22 = all - std::norm(at(last)) - std::norm(at(last - 1));
    const Complex phi01 = next - term(1, 0);
    const Complex phi12 = next - term(last, last - 1);
    // Needs no correction, as the products for slots 0 and 1 meet the silent lead and vanish.
    const Complex phi02 = correlation(re, im, 2);

    Predictor predictor;
    const float determinant = phi11 * phi22 - std::norm(phi12) / (1 + 1e-6f);
    // Rounding may push a pure tone's determinant just below zero.
    if (determinant > 0)
        predictor.two = (product(phi01, phi12) - phi02 * phi11) / determinant;
    // Uses the second coefficient, so it has to come after it. If that one stayed zero, this is
    // plain first-order prediction; a silent band keeps both at zero.
    if (phi11 > 0)
        predictor.one = -(phi01 + product(predictor.two, std::conj(phi12))) / phi11;
    // A coefficient of magnitude 4 or more discards the whole predictor, and the band is then
    // copied unfiltered.
    const bool stable = std::norm(predictor.one) < 16 && std::norm(predictor.two) < 16;
    return stable ? predictor : Predictor{};
}

void updateChirp(SbrChannelData& data, int noiseBands) {
    static constexpr float chirpTargets[4][4] = {
        {0, 0.6f, 0.9f, 0.98f}, {0.6f, 0.75f, 0.9f, 0.98f}, {0, 0.75f, 0.9f, 0.98f}, {0, 0.75f, 0.9f, 0.98f}};
    for (int i = 0; i < noiseBands; ++i) {
        // Rows are the previous mode, columns the new one.
        const float target = chirpTargets[data.previousFilterModes[i]][data.filterModes[i]];
        float& chirp = data.chirp[i];
        // Falls faster than it rises. From 0 a target of 0.98 gives 0.888, then 0.971; a target of
        // 0 then gives 0.243, 0.061 and 0.015, which the next line turns into 0.
        chirp = target < chirp ? 0.75f * target + 0.25f * chirp : 0.90625f * target + 0.09375f * chirp;
        chirp = chirp < 0.015625f ? 0 : std::min(chirp, 0.99609375f);
    }
    data.previousFilterModes = data.filterModes;
}

void predictInto(float* toRe, float* toIm, const float* re, const float* im, int count, Complex one,
                 Complex two) {
    // Float4 at a time; the rest of the last four lies within the row and is silent.
    for (int n = 0; n < count; n += 4) {
        const ComplexFour now{loadFour(re + n), loadFour(im + n)};
        const ComplexFour before{loadFour(re + n - 1), loadFour(im + n - 1)};
        const ComplexFour beforeThat{loadFour(re + n - 2), loadFour(im + n - 2)};
        const ComplexFour value =
            now + before * Rotation{one.real(), one.imag()} + beforeThat * Rotation{two.real(), two.imag()};
        storeFour(toRe + n, value.re);
        storeFour(toIm + n, value.im);
    }
}

} // namespace

void generateHighBands(QmfMatrix& matrix, const SbrFrameGrid& grid, const SbrBandTables& tables,
                       SbrChannelData& data) {
    updateChirp(data, tables.noiseBands);

    // The same slots that the envelopes of adjustHighBands will cover, from the first border to
    // the last.
    const int first = grid.borders[0] + adjustDelay;
    const int count = grid.borders[grid.envelopes] + adjustDelay - first;
    // Patches may share source bands, so a predictor is worked out once per source and frame, and
    // only when a filter needs it.
    std::array<std::optional<Predictor>, qmfBands> predictors;
    int band = tables.start, noiseBand = 0;
    for (int p = 0; p < tables.patches; ++p) {
        for (int i = 0; i < tables.patch[p].width; ++i, ++band) {
            // `band` only grows, so the search for its noise band goes on from where it stood.
            while (noiseBand + 1 < tables.noiseBands && band >= tables.noise[noiseBand + 1])
                ++noiseBand;
            const int source = tables.patch[p].source + i;
            const float chirp = data.chirp[noiseBand];
            if (chirp == 0) {
                std::copy_n(matrix.re(source) + first, count, matrix.re(band) + first);
                std::copy_n(matrix.im(source) + first, count, matrix.im(band) + first);
                continue;
            }
            auto& predictor = predictors[source];
            if (!predictor)
                predictor = predictorOf(matrix.re(source), matrix.im(source));
            // The strength enters once for the first coefficient and squared for the second, which
            // draws the filter's zeros towards the origin: near 1 it flattens fully, near 0 it
            // hardly acts.
            predictInto(matrix.re(band) + first, matrix.im(band) + first, matrix.re(source) + first,
                        matrix.im(source) + first, count, chirp * predictor->one,
                        chirp * chirp * predictor->two);
        }
    }
    // Bands that no patch reaches are cleared, or the adjuster would scale whatever the matrix
    // held there.
    for (; band < tables.end(); ++band) {
        std::fill_n(matrix.re(band) + first, count, 0.0f);
        std::fill_n(matrix.im(band) + first, count, 0.0f);
    }
}

} // namespace tonvale::aac
