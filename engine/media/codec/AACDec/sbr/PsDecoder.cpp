/*
 * Turns one channel of QMF subbands into a left and a right one, frame by frame. The lowest three
 * bands are cut finer, a decorrelator derives a diffuse companion from all subbands, and both
 * signals are added with weights that depend on slot and parameter band. The steps hand their data
 * on through members, so decode calls them in the order in which those are filled. Filter history,
 * decorrelator and last weights live on between calls: decode must run once per frame, in order,
 * after the frame's parameters, if it has any, were read.
 */
#include "PsDecoder.h"

#include <algorithm>

namespace tonvale::aac {
namespace {

constexpr int taps = 13;

// Hybrid filters: QMF band 0 is split into six subbands, bands 1 and 2 into two.
struct HybridTables {
    // By subband, then tap; tap 6 is the middle one.
    Rotation split6[6][taps];

    HybridTables() {
        constexpr double p8_13_20[] = {0.00746082949812,
                                       0.02270420949825,
                                       0.04546865930473,
                                       0.07266113929591,
                                       0.09885108575264,
                                       0.11793710567217,
                                       0.125};
        // Of eight equal parts, those two pairs that lie beyond the band's edge are folded back.
        constexpr int parts[6][2] = {{6, -1}, {7, -1}, {0, -1}, {1, -1}, {2, 5}, {3, 4}};
        // Angles count from the middle tap, where they are zero, and the magnitudes are mirrored
        // around it: tap 8 takes entry 12 - 8 = 4. Subbands 4 and 5 hold the sum of two parts'
        // taps, so one filter run yields both parts together.
        for (int i = 0; i < 6; ++i) {
            for (int j = 0; j < taps; ++j) {
                split6[i][j] = {};
                for (const int part : parts[i]) {
                    // -1 stands for no second part.
                    if (part < 0)
                        continue;
                    const Rotation tap =
                        Rotation::of((part + 0.5) * (j - 6) / 4, p8_13_20[j < 7 ? j : 12 - j]);
                    split6[i][j].re += tap.re;
                    split6[i][j].im += tap.im;
                }
            }
        }
    }
};

// How strongly the mono and the diffuse signal go to each side, by the
// quantised intensity difference and coherence.
class MixingTables {
public:
    MixingTables() {
        constexpr int normal[] = {0, 2, 4, 7, 10, 14, 18, 25};
        constexpr int fine[] = {0, 2, 4, 6, 8, 10, 13, 16, 19, 22, 25, 30, 35, 40, 45, 50};
        for (int icc = 0; icc < 8; ++icc) {
            for (int iid = -15; iid <= 15; ++iid) {
                // Positive differences make the left side louder. Coarse steps end at 7, so the
                // coarse entries beyond them stay zero.
                const int step = std::abs(iid), sign = iid < 0 ? -1 : 1;
                if (step < 8)
                    set(0, iid, icc, sign * normal[step]);
                set(1, iid, icc, sign * fine[step]);
            }
        }
    }

    const PsMixing& find(bool mixingB, bool fineIid, int iid, int icc) const {
        return values_[mixingB][fineIid][iid + 15][icc];
    }

private:
    void set(int fineIid, int iid, int icc, double decibels) {
        constexpr double coherences[] = {1, 0.937, 0.84118, 0.60092, 0.36764, 0, -0.589, -1};
        constexpr double root = std::numbers::sqrt2;
        const double coherence = coherences[icc];
        const double ratio = std::pow(10, decibels / 20);
        // The squares of both add up to 2 whatever the difference. At 0 dB both are 1; at 25 dB
        // the ratio is about 17.8, which makes left about 1.41 and right about 0.08.
        const double right = root / std::sqrt(1 + ratio * ratio), left = ratio * right;

        // A: turns both sides apart until they are as alike as the coherence says.
        const double alpha = std::acos(coherence) / 2;
        // Leans the turn according to the levels. With equal levels beta is 0, and coherence 0
        // gives alpha = pi/4: each side gets 0.71 of the mono signal, the left 0.71 and the right
        // -0.71 of the diffuse one. Coherence 1 makes both angles 0 and leaves the diffuse signal
        // out.
        const double beta = alpha * (right - left) / root;
        values_[0][fineIid][iid + 15][icc] =
            mixing(left * std::cos(beta + alpha), right * std::cos(beta - alpha),
                   left * std::sin(beta + alpha), right * std::sin(beta - alpha));

        // B: main direction and width.
        const double width = std::max(coherence, 0.05);
        // The lower limit of the width keeps the first argument above zero. At equal levels the
        // second one is zero, and the direction is then pi/4, halfway between the sides. The last
        // three coherences all end up at 0.05 and share their weights here.
        double direction = std::atan2(2 * ratio * width, ratio * ratio - 1) / 2;
        if (direction < 0)
            direction += std::numbers::pi / 2;
        const double balance = ratio + 1 / ratio;
        // At equal levels the balance is 2 and mu is the width itself. Full coherence gives mu = 1
        // and gamma = 0, so nothing diffuse is added.
        const double mu = std::sqrt(1 + (4 * width * width - 4) / (balance * balance));
        const double gamma = std::atan(std::sqrt((1 - mu) / (1 + mu)));
        values_[1][fineIid][iid + 15][icc] = mixing(
            root * std::cos(direction) * std::cos(gamma), root * std::sin(direction) * std::cos(gamma),
            -root * std::sin(direction) * std::sin(gamma), root * std::cos(direction) * std::sin(gamma));
    }

    static PsMixing mixing(double leftMono, double rightMono, double leftDiffuse, double rightDiffuse) {
        PsMixing result;
        result[LeftMono] = static_cast<float>(leftMono);
        result[RightMono] = static_cast<float>(rightMono);
        result[LeftDiffuse] = static_cast<float>(leftDiffuse);
        result[RightDiffuse] = static_cast<float>(rightDiffuse);
        return result;
    }

    PsMixing values_[2][2][31][8]{}; // by procedure, fine steps, intensity difference + 15, coherence
};

} // namespace

// The 13 taps reach six slots to either side of the middle. With the saved slots in front of the
// matrix, index slot + 6 of x is slot + 2 of the matrix, so the filters need input from beyond the
// frame's own slots as well.
void PsDecoder::splitLowBands(const QmfMatrix& mono) {
    static const HybridTables tables;
    constexpr float p2_13_20[] = {0.01899487526049f, -0.07293139167538f, 0.30596630545168f}; // odd taps
    constexpr int length = hybridLead + matrixSlots;

    alignas(16) float x[splitBands][2][length];
    for (int band = 0; band < splitBands; ++band) {
        for (int part = 0; part < 2; ++part) {
            const float* row = part == 0 ? mono.re(band) : mono.im(band);
            std::copy_n(history_[band][part], hybridLead, x[band][part]);
            std::copy_n(row, matrixSlots, x[band][part] + hybridLead);
            // Saved after x has taken the old history. The next call puts these right before slot
            // 0 of its matrix, so that matrix has to continue at this one's slot slotsPerFrame.
            std::copy_n(row + slotsPerFrame - hybridLead, hybridLead, history_[band][part]);
        }
    }
    const auto at = [&](int band, int n) {
        return ComplexFour{loadFour(x[band][0] + n), loadFour(x[band][1] + n)};
    };
    const auto store = [&](int subband, int slot, ComplexFour value) {
        storeFour(subbands_[subband].re + slot, value.re);
        storeFour(subbands_[subband].im + slot, value.im);
    };

    for (int slot = 0; slot < slotsPerFrame; slot += 4) {
        for (int i = 0; i < 6; ++i) {
            ComplexFour sum{};
            for (int j = 0; j < taps; ++j)
                sum = sum + at(0, slot + taps - 1 - j) * tables.split6[i][j];
            store(i, slot, sum);
        }
        // Besides the middle tap only the odd ones count. They are symmetric, so slots 1 and 11, 3
        // and 9, 5 and 7 are added first and share a multiplication. Sum and difference with the
        // halved middle are the two subbands; together they give back the delayed band exactly.
        for (int band = 1; band < splitBands; ++band) {
            ComplexFour odd{};
            for (int j = 0; j < 3; ++j) {
                const ComplexFour pair = at(band, slot + 1 + 2 * j) + at(band, slot + 11 - 2 * j);
                odd = odd + ComplexFour{pair.re * p2_13_20[j], pair.im * p2_13_20[j]};
            }
            ComplexFour middle = at(band, slot + 6);
            middle = {middle.re * 0.5f, middle.im * 0.5f};
            // Odd QMF bands run downwards.
            const int below = 4 + 2 * band;
            // Band 1 has its sum in subband 7 and its difference in 6, band 2 its sum in 8 and its
            // difference in 9.
            store(band == 1 ? below + 1 : below, slot, middle + odd);
            store(band == 1 ? below : below + 1, slot, middle - odd);
        }
    }
    // The other bands stay whole and are only shifted in time. QMF band 3 becomes subband 10.
    for (int band = splitBands; band < qmfBands; ++band) {
        PsSubband& subband = subbands_[hybridSubbands + band - splitBands];
        std::copy_n(mono.re(band) + adjustDelay, slotsPerFrame, subband.re);
        std::copy_n(mono.im(band) + adjustDelay, slotsPerFrame, subband.im);
    }
}

// The image glides from envelope to envelope.
void PsDecoder::prepareMixing() {
    static const MixingTables tables;
    int begin = 0;
    for (const PsParameters::Envelope& envelope : parameters.takeEnvelopes()) {
        // takeEnvelopes gives each envelope at least one slot, so this never divides by zero.
        const float share = 1.0f / static_cast<float>(envelope.end - begin);
        for (int band = 0; band < psBands; ++band) {
            const PsMixing& target = tables.find(parameters.mixingB(), parameters.fineIid(),
                                                 envelope.iid[band], envelope.icc[band]);
            for (size_t i = 0; i < target.size(); ++i) {
                // The step is added before storing, so the envelope's last slot has the full
                // target: from 0 to 1 in 8 slots the weights are 0.125, 0.25 and so on up to 1.
                float value = lastMixing_[band][i];
                const float step = (target[i] - value) * share;
                for (int slot = begin; slot < envelope.end; ++slot)
                    mixing_[band][i][slot] = value += step;
            }
            // The target itself rather than the running sum, so that rounding errors don't pile up
            // over the frames.
            lastMixing_[band] = target;
        }
        begin = envelope.end;
    }
}

void PsDecoder::applyRotation() {
    // Several subbands are added into each of these rows, which must therefore start from zero.
    // The rows above them are overwritten. One fill covers three rows, as they lie one after the
    // other.
    std::fill_n(left.re[0], splitBands * slotsPerFrame, 0.0f);
    std::fill_n(left.im[0], splitBands * slotsPerFrame, 0.0f);
    std::fill_n(right.re[0], splitBands * slotsPerFrame, 0.0f);
    std::fill_n(right.im[0], splitBands * slotsPerFrame, 0.0f);

    for (int i = 0; i < psSubbands; ++i) {
        // The hybrid subbands of a QMF band add up to it again.
        const bool split = i < hybridSubbands;
        // Subbands 0 to 5 return to band 0, 6 and 7 to band 1, 8 and 9 to band 2; from 10 on each
        // has a band of its own, starting with 3.
        const int band = split ? std::max(i - 4, 0) / 2 : i - hybridSubbands + splitBands;
        const auto& weights = mixing_[psBandOf(i)];
        const auto mix = [&](const float* mono, const float* scattered, float* toLeft, float* toRight) {
            for (int slot = 0; slot < slotsPerFrame; slot += 4) {
                const Float4 s = loadFour(mono + slot), d = loadFour(scattered + slot);
                Float4 l = s * loadFour(weights[LeftMono] + slot) + d * loadFour(weights[LeftDiffuse] + slot);
                Float4 r =
                    s * loadFour(weights[RightMono] + slot) + d * loadFour(weights[RightDiffuse] + slot);
                if (split) {
                    l += loadFour(toLeft + slot);
                    r += loadFour(toRight + slot);
                }
                storeFour(toLeft + slot, l);
                storeFour(toRight + slot, r);
            }
        };
        // The weights are real numbers, so both parts can be mixed separately with the same ones.
        mix(subbands_[i].re, diffuse_[i].re, left.re[band], right.re[band]);
        mix(subbands_[i].im, diffuse_[i].im, left.im[band], right.im[band]);
    }
}

void PsDecoder::decode(const QmfMatrix& mono) {
    splitLowBands(mono);
    decorrelator_.decorrelate(subbands_, diffuse_);
    prepareMixing();
    applyRotation();
}

} // namespace tonvale::aac
