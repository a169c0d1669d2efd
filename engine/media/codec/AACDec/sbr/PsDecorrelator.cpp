/*
 * Derives the diffuse signal that the stereo decoder spreads between the sides. The lowest 30
 * subbands run through a chain of three all-pass links, the others are merely delayed. Separately,
 * the power of each parameter band is followed from slot to slot, and where it falls quickly
 * behind a peak, a factor turns the diffuse signal down. Four subbands or bands are computed side
 * by side, hence the transposing around the recursive loops. Filters, delays and peaks carry over,
 * so one object must see the frames of one signal in order.
 */
#include "PsDecorrelator.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

constexpr float inaudible = 1e-15f;

// Recursive filters would otherwise creep through silence in denormal numbers,
// which are slow.
void settle(Float4& value) {
    for (int i = 0; i < 4; ++i)
        if (std::abs(value[i]) < inaudible)
            value[i] = 0;
}

} // namespace

int psBandOf(int subband) {
    // Subbands 0 and 3 share a band, as do 1 and 2, because their centres mirror each other around
    // zero.
    static constexpr uint8_t hybrid[hybridSubbands] = {1, 0, 0, 1, 2, 3, 4, 5, 6, 7};
    static constexpr uint8_t lastQmfBand[] = {3, 4, 5, 6, 7, 8, 10, 13, 17, 22, 34, 63}; // of bands 8 to 19
    if (subband < hybridSubbands)
        return hybrid[subband];
    const int qmfBand = subband - hybridSubbands + 3;
    // Finds the first group that ends at or above the band: subband 18 is QMF band 11, the first
    // end not below it is 13 at index 7, and the result is 15. Subbands above 70 would lead past
    // the last band.
    return 8 + static_cast<int>(std::ranges::lower_bound(lastQmfBand, qmfBand) - std::begin(lastQmfBand));
}

struct PsDecorrelator::Tables {
    struct Group {
        ComplexFour inputPhase, linkPhase[links];
        Float4 gain[links];
    };
    // Thirty subbands fill seven groups and half of the eighth. The two lanes left over keep zero
    // phases and gains, so their output is zero.
    std::array<Group, (allPassSubbands + 3) / 4> groups{};

    Tables() {
        // Centres of the hybrid subbands, in eighths of a QMF band.
        constexpr int centres[hybridSubbands] = {-3, -1, 1, 3, 5, 7, 10, 14, 18, 22};
        constexpr double inputDelay = 0.39;
        constexpr double linkDelays[links] = {0.43, 0.75, 0.347};
        constexpr double filter_a[links] = {0.65143905753106, 0.56471812200776, 0.48954165955695};
        for (int i = 0; i < allPassSubbands; ++i) {
            const int beyondHybrid = std::max(i - hybridSubbands, 0);
            // Subband 10 is QMF band 3, whose centre is 3.5.
            const double centre = i < hybridSubbands ? centres[i] / 8.0 : beyondHybrid + 3.5;
            Group& group = groups[i / 4];
            const auto set = [&](ComplexFour& phase, double delay) {
                // The delay lines hold whole slots; a turn by the phase at the subband's centre
                // stands in for the fraction of a slot.
                const Rotation rotation = Rotation::of(-delay * centre);
                phase.re[i % 4] = rotation.re;
                phase.im[i % 4] = rotation.im;
            };
            set(group.inputPhase, inputDelay);
            for (int m = 0; m < links; ++m) {
                set(group.linkPhase[m], linkDelays[m]);
                // Feedback gets weaker with frequency: full up to subband 10, then 5 percent less
                // per subband, down to a twentieth at subband 29.
                group.gain[m][i % 4] = static_cast<float>(filter_a[m] * (1 - 0.05 * beyondHybrid));
            }
        }
    }
};

// allPass has to come before delay. Its last group also writes zeros to subbands 30 and 31, which
// delay then fills with their real content. The factors come from the mono signal and are applied
// last, to the output of both.
void PsDecorrelator::decorrelate(const std::array<PsSubband, psSubbands>& mono,
                                 std::array<PsSubband, psSubbands>& diffuse) {
    findAttacks(mono);
    allPass(mono, diffuse);
    delay(mono, diffuse);
    for (int i = 0; i < psSubbands; ++i) {
        const float* factor = damping_[psBandOf(i)];
        for (int n = 0; n < slotsPerFrame; n += 4) {
            storeFour(diffuse[i].re + n, loadFour(diffuse[i].re + n) * loadFour(factor + n));
            storeFour(diffuse[i].im + n, loadFour(diffuse[i].im + n) * loadFour(factor + n));
        }
    }
}

void PsDecorrelator::findAttacks(const std::array<PsSubband, psSubbands>& mono) {
    constexpr float peakDecay = 0.76592833836465f, smoothing = 0.25f, sensitivity = 1.5f;
    alignas(16) float power[psBands][slotsPerFrame]{};
    for (int i = 0; i < psSubbands; ++i) {
        float* sum = power[psBandOf(i)];
        for (int n = 0; n < slotsPerFrame; n += 4) {
            const Float4 re = loadFour(mono[i].re + n), im = loadFour(mono[i].im + n);
            storeFour(sum + n, loadFour(sum + n) + re * re + im * im);
        }
    }

    for (int band = 0; band < psBands; band += 4) {
        Attack& attack = attacks_[band / 4];
        for (int slot = 0; slot < slotsPerFrame; slot += 4) {
            // After transposing, each row is one slot of four bands. The filters depend on the
            // slot before, so they can run in parallel over bands but not over slots.
            Float4 rows[4];
            for (int i = 0; i < 4; ++i)
                rows[i] = loadFour(power[band + i] + slot);
            transpose(rows);
            for (Float4& now : rows) {
                const Float4 decayed = attack.peak * peakDecay;
                // The peak follows a rise at once and falls by about a quarter per slot.
                attack.peak = decayed > now ? decayed : now;
                attack.difference += smoothing * (attack.peak - now - attack.difference);
                attack.power += smoothing * (now - attack.power);
                const Float4 steep = sensitivity * attack.difference;
                // After silence, a single slot of power 1 gives factor 1. In the silent slot that
                // follows, the peak is 0.766, the smoothed difference 0.191 and the smoothed power
                // 0.1875, so the factor is 0.1875 / 0.287, about 0.65. In full silence both sides
                // are zero and the factor stays 1.
                now = steep > attack.power ? attack.power / steep : Float4{1, 1, 1, 1};
            }
            transpose(rows);
            for (int i = 0; i < 4; ++i)
                storeFour(damping_[band + i] + slot, rows[i]);
        }
        settle(attack.peak);
        settle(attack.difference);
        settle(attack.power);
    }
}

void PsDecorrelator::allPass(const std::array<PsSubband, psSubbands>& mono,
                             std::array<PsSubband, psSubbands>& diffuse) {
    static const Tables tables;
    for (size_t g = 0; g < filters_.size(); ++g) {
        const Tables::Group& table = tables.groups[g];
        AllPass& filter = filters_[g];
        const int first = static_cast<int>(4 * g);

        // The first two entries are the end of the last frame, so reading at slot gives the input
        // of two slots ago.
        ComplexFour input[2 + slotsPerFrame];
        std::ranges::copy(filter.input, input);
        for (int slot = 0; slot < slotsPerFrame; slot += 4) {
            Float4 re[4], im[4];
            for (int i = 0; i < 4; ++i) {
                re[i] = loadFour(mono[first + i].re + slot);
                im[i] = loadFour(mono[first + i].im + slot);
            }
            transpose(re);
            transpose(im);
            for (int i = 0; i < 4; ++i)
                input[2 + slot + i] = {re[i], im[i]};
        }

        ComplexFour line[links][firstLinkDelay + links - 1 + slotsPerFrame];
        for (int m = 0; m < links; ++m)
            std::copy_n(filter.link[m], firstLinkDelay + m, line[m]);
        for (int slot = 0; slot < slotsPerFrame; ++slot) {
            ComplexFour value = input[slot] * table.inputPhase;
            for (int m = 0; m < links; ++m) {
                const Float4 gain = table.gain[m];
                // What was written 3 + m slots earlier. The same gain is used forwards and
                // backwards, which is what makes the link all-pass: it changes the timing but not
                // the strength of a tone.
                const ComplexFour past = line[m][slot] * table.linkPhase[m];
                const ComplexFour next{past.re - gain * value.re, past.im - gain * value.im};
                line[m][slot + firstLinkDelay + m] = {value.re + gain * next.re, value.im + gain * next.im};
                value = next;
            }
            // The result can take the place of the input just read, since later slots read further
            // on. The last two inputs are not overwritten and are saved below.
            input[slot] = value;
        }

        std::copy_n(input + slotsPerFrame, 2, filter.input);
        for (int m = 0; m < links; ++m) {
            std::copy_n(line[m] + slotsPerFrame, firstLinkDelay + m, filter.link[m]);
            // Only these lines feed back into themselves; the input delay forgets a value after
            // two slots.
            for (ComplexFour& value : filter.link[m]) {
                settle(value.re);
                settle(value.im);
            }
        }
        for (int slot = 0; slot < slotsPerFrame; slot += 4) {
            Float4 re[4], im[4];
            for (int i = 0; i < 4; ++i) {
                re[i] = input[slot + i].re;
                im[i] = input[slot + i].im;
            }
            transpose(re);
            transpose(im);
            for (int i = 0; i < 4; ++i) {
                storeFour(diffuse[first + i].re + slot, re[i]);
                storeFour(diffuse[first + i].im + slot, im[i]);
            }
        }
    }
}

void PsDecorrelator::delay(const std::array<PsSubband, psSubbands>& mono,
                           std::array<PsSubband, psSubbands>& diffuse) {
    // The old slots must go out before the end of the new row replaces them in past.
    const auto delayRow = [](const float* from, float* to, float* past, int slots) {
        std::copy_n(past, slots, to);
        std::copy_n(from, slotsPerFrame - slots, to + slots);
        std::copy_n(from + slotsPerFrame - slots, slots, past);
    };
    for (int i = allPassSubbands; i < psSubbands; ++i) {
        auto& past = delayed_[i - allPassSubbands];
        // Subbands 30 to 41, QMF bands 23 to 34, wait 14 slots; all higher ones wait a single slot
        // and use only the first entry of their row.
        const int slots = i < allPassSubbands + longDelaySubbands ? longDelay : shortDelay;
        delayRow(mono[i].re, diffuse[i].re, past[0], slots);
        delayRow(mono[i].im, diffuse[i].im, past[1], slots);
    }
}

} // namespace tonvale::aac
