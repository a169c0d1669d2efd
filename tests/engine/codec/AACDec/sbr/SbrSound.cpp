/*
 * Makes random but repeatable SBR frames and runs them through our decoder and the oracle side by
 * side. SbrPlanner draws the plans, coreSound encodes the low band, and decodeBoth joins the two,
 * decodes them both ways and collects the samples that difference() compares. The planner carries
 * state from frame to frame, since a frame has to start where the one before ended, so its plans
 * belong in one stream in the order they were drawn.
 */
#include "SbrSound.h"

#include "sbr/SbrDecoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>

namespace tonvale::test {
namespace {

using namespace aac;

constexpr int samplesPerFrame = 2048;
constexpr float fullScale = 32768;

// Brings the oracle's samples to the range of our 16-bit output, so that overshoot cut off on our
// side does not count as a difference. They are not rounded.
float clipped(float sample) {
    return std::clamp(sample * fullScale, -fullScale, fullScale - 1);
}

// One start value and count - 1 zero differences give count equal levels. count must be at least
// 1, as the subtraction is unsigned.
CodedValues constant(int start, size_t count) {
    return {false, start, std::vector<int>(count - 1)};
}

} // namespace

double BothSounds::difference(size_t channel) const {
    const auto &a = ours[channel], &b = theirs[channel];
    double worst = 0;
    // Relies on both sides holding whole frames, which decodeBoth sees to. A frame that is off by
    // 1 throughout sums to 2048 and gives 1. No samples at all give 0, so the result means little
    // without a look at rejected.
    for (size_t from = 0; from < a.size(); from += samplesPerFrame)
        worst = std::max(worst, std::transform_reduce(a.begin() + from, a.begin() + from + samplesPerFrame,
                                                      b.begin() + from, 0.0, std::plus(),
                                                      [](double x, double y) { return (x - y) * (x - y); }));
    return std::sqrt(worst / samplesPerFrame);
}

BothSounds decodeBoth(int coreRate, int coreChannels, std::span<const Bytes> core,
                      std::span<const SbrPlan> plans) {
    std::vector<Bytes> payloads, units;
    for (size_t i = 0; i < plans.size(); ++i) {
        payloads.push_back(writeSbr(plans[i]));
        units.push_back(withFillElement(core[i], payloads[i]));
    }
    // The oracle decodes the bare core too, and its samples feed our decoder, so differences
    // between core decoders stay out of the comparison. core needs at least as many units as there
    // are plans.
    const auto coreFrames = decodeWithOracle(coreRate, coreChannels, core.first(plans.size()));
    const auto theirFrames = decodeWithOracle(coreRate, coreChannels, units);

    // Two channels even for a mono core, because parametric stereo may make two out of one. The
    // second stays empty otherwise.
    BothSounds sounds{std::vector<std::vector<float>>(2), std::vector<std::vector<float>>(2)};
    SbrDecoder decoder;
    const SbrElement element{coreChannels == 2, 0, coreChannels, coreRate};
    for (size_t i = 0; i < plans.size(); ++i) {
        std::vector<std::vector<float>> samples;
        for (const auto& channel : coreFrames[i].channels) {
            auto& scaled = samples.emplace_back();
            for (const float sample : channel)
                scaled.push_back(sample * fullScale);
        }
        std::vector<int16_t> output(2 * samplesPerFrame);
        std::vector<SbrChannel> channels;
        for (int c = 0; c < coreChannels; ++c)
            channels.push_back({samples[c].data(), output.data() + c, 2});
        const auto& theirs = theirFrames[i].channels;
        // The payload has to be read before decoding. A frame of the oracle that is not 2048
        // samples long was not upsampled and counts as refused. Refused frames are left out on
        // both sides, which keeps the two aligned.
        if (decoder.readPayload(element, payloads[i]) != 0 || decoder.decode(element, channels) != 0 ||
            theirs.empty() || theirs[0].size() != samplesPerFrame) {
            ++sounds.rejected;
            continue;
        }
        // Asked after decoding, since the frame just read may have brought the stereo image.
        const size_t heard = decoder.parametricStereo() ? 2 : channels.size();
        for (size_t c = 0; c < heard; ++c) {
            for (size_t n = 0; n < samplesPerFrame; ++n) {
                sounds.ours[c].push_back(output[2 * n + c]);
                sounds.theirs[c].push_back(clipped(theirs[c][n]));
            }
        }
    }
    return sounds;
}

std::vector<Bytes> coreSound(int rate, int channels, int frames) {
    std::mt19937 generator;
    std::normal_distribution<float> noise(0, 0.03f);
    // Channel 0 gets a tone of 700 Hz and channel 1 one of 1000 Hz, so the two can be told apart.
    return encodeAac(rate, channels, frames, [&](int channel, double time) {
        return 0.2f * static_cast<float>(std::sin(2 * std::numbers::pi * (700 + 300 * channel) * time)) +
               noise(generator);
    });
}

SbrPlan plainPlan(const SbrHeaderParams& header, const SbrBandTables& tables, int channels) {
    SbrChannelPlan channel;
    channel.highResolution = {true};
    channel.envelopes = {constant(20, tables.highBands)};
    // A high value here means little noise.
    channel.noise = {constant(30, tables.noiseBands)};
    channel.filterModes.assign(tables.noiseBands, 0);
    SbrPlan plan;
    plan.header = header;
    plan.amplitudeResolution = header.amplitudeResolution;
    plan.channels.assign(channels, channel);
    return plan;
}

SbrChannelPlan SbrPlanner::drawGrid(int endShift) {
    SbrChannelPlan plan;
    // Draws again until class, shifts and distances fit together.
    for (;;) {
        plan.frameClass = static_cast<SbrFrameGrid::Class>(random(0, 3));
        const bool start = plan.frameClass >= SbrFrameGrid::VarFix;
        const bool end = plan.frameClass == SbrFrameGrid::FixVar || plan.frameClass == SbrFrameGrid::VarVar;
        // A fixed border cannot be shifted. With both shifts above 0, VarVar is the one class that
        // gets through.
        if ((!start && startShift > 0) || (!end && endShift > 0))
            continue;
        if (plan.frameClass == SbrFrameGrid::FixFix) {
            // One, two or four envelopes, all of the same resolution, because the bitstream has a
            // single resolution bit for this class.
            plan.highResolution.assign(1 << random(0, 2), random(0, 1));
            return plan;
        }
        plan.startShift = startShift;
        plan.endShift = endShift;
        plan.forward.resize(start ? random(0, 3) : 0);
        plan.backward.resize(end ? random(0, 3) : 0);
        // What is left for the envelope in the middle, in time slots. With shifts of 1 and 3 there
        // are 18; distances 4 and 2 from the front and 8 from the back leave 4.
        int length = 16 + endShift - startShift;
        for (auto* distances : {&plan.forward, &plan.backward})
            for (int& distance : *distances)
                length -= distance = 2 * random(1, 4);
        const int envelopes = static_cast<int>(plan.forward.size() + plan.backward.size()) + 1;
        // Three distances on either side would make seven envelopes, and long distances may meet
        // or cross; both are drawn anew.
        if (envelopes > maxEnvelopes || length <= 0)
            continue;
        plan.pointer = random(0, plan.frameClass == SbrFrameGrid::VarFix ? envelopes : envelopes + 1);
        plan.highResolution.clear();
        for (int i = 0; i < envelopes; ++i)
            plan.highResolution.push_back(random(0, 1));
        return plan;
    }
}

// Wanders in small steps between the limits.
CodedValues SbrPlanner::drawValues(size_t count, int lowest, int highest) {
    CodedValues values;
    int value = values.start = random(lowest, highest);
    for (size_t i = 1; i < count; ++i) {
        // Clamped before the difference is taken, so the level stays within the limits: at a
        // highest of 14, a step of 2 from 14 becomes 0. Steps this small also stay within the
        // codebooks.
        const int delta = std::clamp(value + random(-2, 2), lowest, highest) - value;
        value += delta;
        values.deltas.push_back(delta);
    }
    return values;
}

// The grid must be drawn first, as it tells the number and resolution of the envelopes. balance
// marks the second channel of a coupled pair.
void SbrPlanner::drawContent(SbrChannelPlan& channel, bool balance) {
    const size_t envelopes = channel.highResolution.size();
    // A FixFix frame with one envelope has fine steps whatever the header says. writeEnvelopes
    // applies the same rule, and the two must agree.
    const bool coarse =
        header.amplitudeResolution == 1 && !(channel.frameClass == SbrFrameGrid::FixFix && envelopes == 1);
    // Fine steps are half as large, so levels of 6 to 14 become 12 to 28.
    const int scale = coarse ? 1 : 2;
    channel.envelopes.clear();
    for (size_t i = 0; i < envelopes; ++i) {
        const auto bands =
            static_cast<size_t>(channel.highResolution[i] ? tables.highBands : tables.lowBands);
        // The first envelope is coded along the bands, so that no frame leans on the envelopes of
        // the one before. Later ones may differ from their predecessor in a single band.
        if (i > 0 && !balance && random(0, 2) == 0) {
            channel.envelopes.push_back({true, 0, std::vector<int>(bands)});
            channel.envelopes.back().deltas[random(0, static_cast<int>(bands) - 1)] = random(-2, 2);
        } else {
            channel.envelopes.push_back(balance ? drawValues(bands, 2 * scale, 10 * scale)
                                                : drawValues(bands, 6 * scale, 14 * scale));
        }
    }
    channel.noise.clear();
    for (size_t i = 0; i < (envelopes > 1 ? 2 : 1); ++i)
        channel.noise.push_back(drawValues(tables.noiseBands, 2, 10));
    channel.filterModes.clear();
    for (int i = 0; i < tables.noiseBands; ++i)
        channel.filterModes.push_back(random(0, 3));
    channel.sinusoids.clear();
    if (random(0, 2) == 0)
        for (int i = 0; i < tables.highBands; ++i)
            channel.sinusoids.push_back(random(0, 5) == 0);
}

SbrPlan SbrPlanner::next() {
    SbrPlan plan;
    // Headers come with frames 0, 6, 12 and so on; the first frame needs one to be decoded at all.
    if (frames++ % 6 == 0)
        plan.header = header;
    plan.amplitudeResolution = header.amplitudeResolution;
    plan.coupled = channels == 2 && random(0, 1);
    // Shared by both channels, because there is one startShift for the next frame.
    const int endShift = random(0, 3);
    for (int c = 0; c < channels; ++c) {
        // A coupled pair has one grid in the bitstream, so the second channel copies the first and
        // then gets content of its own.
        plan.channels.push_back(c > 0 && plan.coupled ? plan.channels[0] : drawGrid(endShift));
        drawContent(plan.channels.back(), c > 0 && plan.coupled);
    }
    // Set after the loop, since drawGrid needs the old value for both channels.
    startShift = endShift;
    return plan;
}

PsPlan SbrPlanner::nextImage(int iidMode, int iccMode) {
    constexpr size_t counts[] = {10, 20, 34};
    PsPlan plan;
    const bool first = images++ == 0;
    plan.header = first || random(0, 3) == 0;
    plan.iidMode = iidMode;
    plan.iccMode = iccMode;
    plan.extension = false;
    int envelopes = 1 << random(0, 2);
    if (random(0, 1)) {
        envelopes = random(1, 4);
        // Each end is drawn from its own seven slots, 1 to 7, 8 to 14 and so on, so the ends rise
        // without a check.
        for (int i = 0; i < envelopes; ++i)
            plan.ends.push_back(random(7 * i + 1, 7 * i + 7));
    }
    const auto draw = [&](int mode, int lowest, int highest) {
        std::vector<CodedValues> vectors;
        for (int i = 0; i < envelopes && mode >= 0; ++i) {
            // Modes 3 to 5 have the band counts of 0 to 2. The first image has nothing before it
            // and gets no time differences; later ones, when chosen, are all zero and repeat the
            // levels before.
            CodedValues values{!first && random(0, 2) == 0, 0, std::vector<int>(counts[mode % 3])};
            if (!values.timeDelta) {
                const CodedValues drawn = drawValues(counts[mode % 3], lowest, highest);
                values.deltas = drawn.deltas;
                // Images have no field for a start value, so it goes in front as the first
                // difference, counted from 0.
                values.deltas.insert(values.deltas.begin(), drawn.start);
            }
            vectors.push_back(values);
        }
        return vectors;
    };
    plan.iid = draw(iidMode, iidMode >= 3 ? -15 : -7, iidMode >= 3 ? 15 : 7);
    plan.icc = draw(iccMode, 0, 7);
    return plan;
}

} // namespace tonvale::test
