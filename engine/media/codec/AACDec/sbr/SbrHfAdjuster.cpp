/*
 * Scales the copied bands in place to the transmitted energies, then adds noise or sinusoids. For
 * each envelope adjustHighBands measures the energy that is there, LevelFinder turns it and the
 * transmitted values into gain, noise and sinusoid amplitudes, and levelsOverTime spreads gain and
 * noise over the slots. generateHighBands must have filled the same slots before, as the gains
 * multiply what the matrix holds. Level histories, noise position, sinusoid phase and the
 * sinusoids' bands live in the channel data and carry over from frame to frame, so each frame has
 * to pass through once and in order.
 */
#include "SbrHf.h"

#include "SlotVector.h"

#include <algorithm>
#include <cmath>

namespace tonvale::aac {
namespace {

constexpr float highestBoost = 2.5118864f; // 4 dB
constexpr float highestGain = 1e10f;       // as energy
constexpr float silence = 1;               // keeps gains finite over an empty band; one 16-bit step

// Levels by QMF band of the replicated range. Energies until they are limited, then amplitudes.
struct BandLevels {
    std::array<float, maxSbrBands> gain{}, noise{}, sinusoid{};
};

struct Envelope {
    int index;
    int first, count; // matrix slots
    bool highResolution;
    bool transient;
};

// Which QMF bands carry a sinusoid, by band of the replicated range.
std::array<bool, maxSbrBands> sinusoidBands(const SbrBandTables& tables, const SbrChannelData& data,
                                            bool mayStart) {
    // A sinusoid sits in the middle QMF band of its high-resolution band: edges 20 and 25 put it
    // in band 22. Before the transient envelope it sounds only if that band already had one at the
    // end of the previous frame; without a transient the index is negative, so it may start at
    // once.
    std::array<bool, maxSbrBands> bands{};
    for (int i = 0; i < tables.highBands; ++i) {
        const int middle = (tables.high[i] + tables.high[i + 1]) / 2;
        if (data.sinusoids[i] && (mayStart || data.previousSinusoidBands[middle]))
            bands[middle - tables.start] = true;
    }
    return bands;
}

std::array<float, maxSbrBands> energies(const QmfMatrix& matrix, const SbrBandTables& tables,
                                        const Envelope& envelope, bool perBand) {
    // Mean energy per slot. Unless `perBand` is set, the QMF bands of one envelope band all get
    // their common average, so that they later share one gain and keep their differences.
    std::array<float, maxSbrBands> energy{};
    for (int m = 0; m < tables.width; ++m) {
        const float* re = matrix.re(tables.start + m) + envelope.first;
        const float* im = matrix.im(tables.start + m) + envelope.first;
        // Envelopes are an even number of slots long.
        Float4 sum{};
        int n = 0;
        for (; n + 4 <= envelope.count; n += 4)
            sum += loadFour(re + n) * loadFour(re + n) + loadFour(im + n) * loadFour(im + n);
        float total = (sum[0] + sum[1]) + (sum[2] + sum[3]);
        for (; n < envelope.count; ++n)
            total += re[n] * re[n] + im[n] * im[n];
        energy[m] = total / static_cast<float>(envelope.count);
    }
    if (perBand)
        return energy;
    const auto edges = tables.edges(envelope.highResolution);
    for (size_t k = 0; k + 1 < edges.size(); ++k) {
        const auto from = energy.begin() + (edges[k] - tables.start),
                   to = energy.begin() + (edges[k + 1] - tables.start);
        float sum = 0;
        for (auto band = from; band != to; ++band)
            sum += *band;
        std::fill(from, to, sum / static_cast<float>(std::max<std::ptrdiff_t>(to - from, 1)));
    }
    return energy;
}

// Works out one envelope's levels. The arrays below are scratch space that spread refills on each
// call of find, and limit relies on them.
class LevelFinder {
public:
    LevelFinder(const SbrBandTables& tables, const SbrHeaderParams& header)
        : tables_(tables), header_(header) {}

    BandLevels find(const SbrChannelRecord& channel, const Envelope& envelope,
                    const std::array<bool, maxSbrBands>& sinusoids,
                    const std::array<float, maxSbrBands>& current) {
        spread(channel, envelope, sinusoids);
        BandLevels levels;
        for (int m = 0; m < tables_.width; ++m) {
            // Splits the wanted energy so that noise and the rest add up to it again. With 1000
            // wanted and a share of 0.25, 800 stays and 200 is noise.
            const float withoutNoise = wanted_[m] / (1 + noiseShare_[m]);
            const float noise = withoutNoise * noiseShare_[m];
            // What the copied signal itself must supply. Next to a sinusoid, which takes the main
            // part, only the noise's share is left to it; in a transient no noise is added, so it
            // supplies everything. With the numbers above and a current energy of 399, the gain is
            // 200 / 400 = 0.5 beside a sinusoid, 1000 / 400 = 2.5 in a transient and 800 / 400 = 2
            // otherwise.
            const float target = besideSinusoid_[m] ? noise : envelope.transient ? wanted_[m] : withoutNoise;
            levels.gain[m] = target / (silence + current[m]);
            levels.sinusoid[m] = sinusoids[m] ? withoutNoise : 0;
            levels.noise[m] = noise;
        }
        // limit also takes the square roots, so the limiter bands must cover the whole range
        // without overlap; a band left out would keep energies for amplitudes.
        for (int i = 0; i < tables_.limiterBands; ++i)
            limit(levels, envelope, current, tables_.limiter[i] - tables_.start,
                  tables_.limiter[i + 1] - tables_.start);
        return levels;
    }

private:
    // The transmitted values of the bands that each QMF band belongs to.
    void spread(const SbrChannelRecord& channel, const Envelope& envelope,
                const std::array<bool, maxSbrBands>& sinusoids) {
        const auto edges = tables_.edges(envelope.highResolution);
        for (size_t k = 0; k + 1 < edges.size(); ++k) {
            const int from = edges[k] - tables_.start, to = edges[k + 1] - tables_.start;
            // One sinusoid changes the gains of its whole envelope band, not just those of the QMF
            // band it sits in.
            const bool sinusoid =
                std::find(sinusoids.begin() + from, sinusoids.begin() + to, true) != sinusoids.begin() + to;
            std::fill(wanted_.begin() + from, wanted_.begin() + to, channel.levels.energy[envelope.index][k]);
            std::fill(besideSinusoid_.begin() + from, besideSinusoid_.begin() + to, sinusoid);
        }
        const SbrFrameGrid& grid = channel.grid;
        // The second noise floor serves the envelopes that start at or after the middle noise
        // border.
        const int floor = grid.noiseFloors == 2 && grid.borders[envelope.index] >= grid.noiseBorders[1];
        for (int k = 0; k < tables_.noiseBands; ++k)
            std::fill(noiseShare_.begin() + (tables_.noise[k] - tables_.start),
                      noiseShare_.begin() + (tables_.noise[k + 1] - tables_.start),
                      channel.levels.noise[floor][k]);
    }

    void limit(BandLevels& levels, const Envelope& envelope, const std::array<float, maxSbrBands>& current,
               int from, int to) const {
        static constexpr float allowedGains[] = {0.50119f, 1, 1.99526f}; // -3, 0 and 3 dB
        float wantedSum = 0, currentSum = 0;
        for (int m = from; m < to; ++m) {
            wantedSum += wanted_[m];
            currentSum += current[m];
        }
        // Caps each gain relative to the average gain of the limiter band, so that a nearly empty
        // QMF band isn't blown up. A limiterGains of 3 lies outside the table and leaves just the
        // general cap.
        float highest = highestGain;
        if (header_.limiterGains < std::size(allowedGains) && currentSum > 0)
            highest = std::min(highest, wantedSum / currentSum * allowedGains[header_.limiterGains]);

        float reached = 0;
        for (int m = from; m < to; ++m) {
            if (levels.gain[m] > highest) {
                // Noise shrinks by the same factor as the gain, which keeps their proportion.
                levels.noise[m] *= highest / levels.gain[m];
                levels.gain[m] = highest;
            }
            // Counts only what will really be added: noise is left out where a sinusoid replaces
            // it and in transients, as in adjustHighBands.
            reached += current[m] * levels.gain[m] + levels.sinusoid[m];
            if (levels.sinusoid[m] == 0 && !envelope.transient)
                reached += levels.noise[m];
        }
        // Makes up for the energy that the cap took away, up to 4 dB. Take 100 wanted in each of
        // two bands with current energies 0 and 99, no noise and limiterGains 1: the gains 100 and
        // 1 meet a cap of 200 / 99 = 2.02, 99 is reached, and the boost of 2.02 lifts the second
        // band's gain to 2.02.
        const float boost = reached > 0 ? std::min(wantedSum / reached, highestBoost) : 1;
        for (int m = from; m < to; ++m) {
            levels.gain[m] = std::sqrt(levels.gain[m] * boost);
            levels.noise[m] = std::sqrt(levels.noise[m] * boost);
            levels.sinusoid[m] = std::sqrt(levels.sinusoid[m] * boost);
        }
    }

    const SbrBandTables& tables_;
    const SbrHeaderParams& header_;
    std::array<float, maxSbrBands> wanted_{}, noiseShare_{};
    std::array<bool, maxSbrBands> besideSinusoid_{};
};

using SlotLevels = std::array<float, matrixSlots + 4>;

// A band's level slot by slot, gliding from its last four values when smooth, and
// `beyond` for the slots up to the next multiple of four.
void levelsOverTime(SlotLevels& slots, std::array<float, 4>& history, float level, int count, bool smooth,
                    float beyond) {
    static constexpr float smoothingWeights[] = {0.33333333333333f, 0.30150283239582f, 0.21816949906249f,
                                                 0.11516383427084f, 0.03183050093751f};
    std::fill_n(slots.begin(), count, level);
    std::fill_n(slots.begin() + count, 3, beyond);
    // The filter looks back four slots, so from the fifth slot on it would see the new level
    // alone, and as the weights add up to 1 that is the level itself. Slot 0 takes a third of the
    // new level and the rest from the history; slot 3 takes just the last weight from history[0].
    for (int n = 0; n < std::min(count, 4); ++n) {
        if (smooth) {
            slots[n] = 0;
            for (int back = 0; back < 5; ++back)
                slots[n] += smoothingWeights[back] * (back <= n ? level : history[back - n - 1]);
        }
    }
    // Keeps the plain levels, not the smoothed ones, and does so without smoothing too, since the
    // next envelope may need them. After two slots of level L, a history of a, b, c, d becomes L,
    // L, a, b.
    std::copy_backward(history.begin(), history.end() - std::min(count, 4), history.end());
    std::fill_n(history.begin(), std::min(count, 4), level);
}

// Turns by a quarter each slot: +re, +im, -re, -im. Odd bands turn the other way, with the
// imaginary sign flipped.
void addSinusoid(float* re, float* im, int count, float level, unsigned phase, bool oddBand) {
    for (int n = 0; n < count; ++n, ++phase) {
        const float value = phase & 2 ? -level : level;
        if (phase & 1)
            im[n] += oddBand ? -value : value;
        else
            re[n] += value;
    }
}

} // namespace

void adjustHighBands(QmfMatrix& matrix, const SbrHeaderParams& header, const SbrBandTables& tables,
                     SbrChannelRecord& channel) {
    auto& [grid, data, transmitted] = channel;
    const int transient = grid.transientEnvelope();
    const bool smoothing = header.smoothingMode == 0;
    bool startHistory = data.reset;
    if (data.reset)
        data.noisePosition = 1;

    LevelFinder finder(tables, header);
    std::array<bool, maxSbrBands> sinusoids{};
    for (int l = 0; l < grid.envelopes; ++l) {
        // Borders count from the frame's start, the matrix from adjustDelay slots earlier. A
        // transient at the very end of the previous frame makes this frame's first envelope the
        // transient one.
        const Envelope envelope{l, grid.borders[l] + adjustDelay, grid.borders[l + 1] - grid.borders[l],
                                grid.highResolution[l] != 0,
                                l == transient || (l == 0 && data.startsWithTransient)};
        // Found before an empty envelope is skipped, because the last envelope's bands are handed
        // to the next frame below.
        sinusoids = sinusoidBands(tables, data, l >= transient);
        if (envelope.count <= 0)
            continue; // only a damaged grid has one
        const auto current = energies(matrix, tables, envelope, header.interpolation);
        const BandLevels levels = finder.find(channel, envelope, sinusoids, current);

        for (int m = 0; m < tables.width; ++m) {
            // After a reset the old levels belong to other bands, so the first envelope that isn't
            // empty acts as its own past and smoothing has no effect on it.
            if (startHistory) {
                data.gainHistory[m].fill(levels.gain[m]);
                data.noiseHistory[m].fill(levels.noise[m]);
            }
            SlotLevels gain, noise;
            const bool smooth = smoothing && !envelope.transient;
            // The gain loop works on four slots at a time and may reach into the next envelope; a
            // gain of 1 leaves those slots as they are.
            levelsOverTime(gain, data.gainHistory[m], levels.gain[m], envelope.count, smooth, 1);
            levelsOverTime(noise, data.noiseHistory[m], levels.noise[m], envelope.count, smooth, 0);

            const int band = tables.start + m;
            float* re = matrix.re(band) + envelope.first;
            float* im = matrix.im(band) + envelope.first;
            for (int n = 0; n < envelope.count; n += 4) {
                const Float4 factor = loadFour(&gain[n]);
                storeFour(re + n, loadFour(re + n) * factor);
                storeFour(im + n, loadFour(im + n) * factor);
            }
            // Noise neither joins a sinusoid nor a transient.
            if (levels.sinusoid[m] > 0) {
                addSinusoid(re, im, envelope.count, levels.sinusoid[m], data.sinusoidPhase, band % 2 != 0);
            } else if (!envelope.transient) {
                // The noise table is walked band by band within a slot, then slot by slot, so slot
                // n of band m uses entry noisePosition + n * width + m, modulo 512.
                unsigned position = data.noisePosition + m;
                for (int n = 0; n < envelope.count; ++n, position += tables.width) {
                    const ComplexNoise& value = noiseSamples[position % noiseSamples.size()];
                    re[n] += noise[n] * value.re;
                    im[n] += noise[n] * value.im;
                }
            }
        }
        startHistory = false;
        // Both advance by the envelope's length even if no band used them, so noise and sinusoids
        // continue without a jump in the next envelope or frame.
        data.noisePosition = (data.noisePosition + envelope.count * tables.width) % noiseSamples.size();
        data.sinusoidPhase = (data.sinusoidPhase + envelope.count) % 4;
    }

    // Stored by absolute QMF band, so the bands still match if the next frame's range starts
    // elsewhere.
    data.previousSinusoidBands.fill(false);
    std::copy_n(sinusoids.begin(), tables.width, data.previousSinusoidBands.begin() + tables.start);
    data.startsWithTransient = transient == grid.envelopes;
}

} // namespace tonvale::aac
