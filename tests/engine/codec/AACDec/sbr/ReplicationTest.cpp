/*
 * Plans SBR data frame by frame, attaches it to encoded core sound, and has decodeBoth run our
 * decoder and the packaged one over the result. The first two tests let a planner vary whole
 * streams across rates, limiter settings and stereo modes. The last two spend one frame on each
 * codeword of a codebook, placed so that the decoded values stay in range. A test passes when
 * nothing was rejected and the channels differ by less than a rounding bound.
 */
#include "SbrSound.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace test;

constexpr double rounding = 0.4;
// Codewords of the loudest levels go far beyond 16 bits, where the floats' own
// rounding shows. One wrong codeword makes thousands.
constexpr double roundingWhenLoud = 1;

// The core's rate; the output has twice as many samples per second.
constexpr int rate = 24000;

SbrHeaderParams usualHeader() {
    SbrHeaderParams header;
    header.bands = {5, 9, 2, 1, 0, 1};
    return header;
}

// The tables belong to the doubled rate. A header without tables throws here, so a mistaken test
// header cannot pass unnoticed.
SbrBandTables tablesOf(const SbrHeaderParams& header, int coreRate = rate) {
    return makeBandTables(header, sampleRateIndex(2 * coreRate)).value();
}

TEST(SbrReplication, MatchesThePackagedDecoder) {
    struct Case {
        int rate;
        SbrHeaderParams::Bands bands;
        uint8_t resolution, limiterBands, limiterGains;
        bool interpolation;
        uint8_t smoothingMode;
    };
    const Case cases[] = {
        {24000, {5, 9, 2, 1, 0, 2}, 1, 2, 2, true, 1},  {22050, {10, 9, 2, 0, 0, 2}, 1, 1, 1, true, 0},
        {16000, {6, 8, 1, 1, 1, 3}, 0, 3, 0, false, 0}, {12000, {3, 7, 0, 1, 0, 1}, 1, 2, 3, false, 1},
        {11025, {8, 5, 3, 0, 2, 0}, 0, 0, 2, true, 1},  {8000, {12, 6, 0, 0, 0, 2}, 1, 3, 2, true, 0},
        {22050, {0, 8, 0, 1, 0, 2}, 1, 2, 2, true, 1}, // six patches
    };
    for (const auto& [coreRate, bands, resolution, limiterBands, limiterGains, interpolation, smoothing] :
         cases) {
        const SbrHeaderParams header{bands, resolution, limiterBands, limiterGains, interpolation, smoothing};
        for (const int channels : {1, 2}) {
            SCOPED_TRACE(std::to_string(coreRate) + " Hz, channels: " + std::to_string(channels));
            const auto core = coreSound(coreRate, channels, 40);
            // One planner serves the whole stream and is asked once per core frame, in order.
            SbrPlanner planner(header, tablesOf(header, coreRate), channels);
            std::vector<SbrPlan> plans;
            for (size_t i = 0; i < core.size(); ++i)
                plans.push_back(planner.next());
            const BothSounds sounds = decodeBoth(coreRate, channels, core, plans);
            EXPECT_EQ(sounds.rejected, 0);
            for (int c = 0; c < channels; ++c)
                EXPECT_LT(sounds.difference(c), rounding);
        }
    }
}

TEST(SbrReplication, SpreadsMonoAsThePackagedDecoder) {
    const SbrHeaderParams header = usualHeader();
    const auto core = coreSound(rate, 1, 30);
    for (const int iidMode : {-1, 0, 1, 3, 4}) {
        for (const int iccMode : {-1, 0, 1, 3, 4}) {
            // A mode of -1 leaves its parameter out; with both left out there would be no stereo
            // image to test.
            if (iidMode < 0 && iccMode < 0)
                continue;
            SCOPED_TRACE(std::to_string(iidMode) + ", " + std::to_string(iccMode));
            SbrPlanner planner(header, tablesOf(header), 1);
            std::vector<SbrPlan> plans;
            for (size_t i = 0; i < core.size(); ++i) {
                plans.push_back(planner.next());
                plans.back().ps = planner.nextImage(iidMode, iccMode);
            }
            const BothSounds sounds = decodeBoth(rate, 1, core, plans);
            EXPECT_EQ(sounds.rejected, 0);
            // One core channel must become two of the same length.
            EXPECT_EQ(sounds.ours[0].size(), sounds.ours[1].size());
            for (const int side : {0, 1})
                EXPECT_LT(sounds.difference(side), rounding);
        }
    }
}

// One frame for each symbol of a codebook; `place` puts it into the plan.
void expectEverySymbol(int channels, SbrCodebook book, int farthest, const SbrHeaderParams& header,
                       bool silentCore, void (*place)(SbrPlan& plan, int symbol)) {
    std::vector<SbrPlan> plans;
    for (const SbrCodeword& codeword : book) {
        // Leaves out symbols whose step alone would exceed the range of the values.
        if (std::abs(codeword.symbol) > farthest)
            continue;
        plans.push_back(plainPlan(header, tablesOf(header), channels));
        place(plans.back(), codeword.symbol);
    }
    const int frames = static_cast<int>(plans.size());
    // Over a silent core nothing is replicated, so only the added noise is compared, and the
    // tighter bound holds.
    const auto core = silentCore ? encodeAac(rate, channels, frames, [](int, double) { return 0.0f; })
                                 : coreSound(rate, channels, frames);
    const BothSounds sounds = decodeBoth(rate, channels, core, plans);
    EXPECT_EQ(sounds.rejected, 0);
    for (int c = 0; c < channels; ++c)
        EXPECT_LT(sounds.difference(c), silentCore ? rounding : roundingWhenLoud);
}

// Values never fall below zero.
int startFor(int symbol) {
    // The value before the step: symbol -5 starts at 5 and lands on 0, symbol 5 starts at 0 and
    // lands on 5.
    return std::max(-symbol, 0);
}

// Repeats the first envelope and noise set, so that a second one exists to be coded against it.
// Both envelopes get the high resolution and so have the same bands.
void splitInTwo(SbrPlan& plan) {
    for (SbrChannelPlan& channel : plan.channels) {
        channel.highResolution = {true, true};
        channel.envelopes.push_back(channel.envelopes[0]);
        channel.noise.push_back(channel.noise[0]);
    }
}

// The first band is given by the start and has no delta, so deltas[1] is the step from the second
// band to the third.
void alongBands(CodedValues& values, int symbol) {
    values.start = startFor(symbol);
    values.deltas[1] = symbol;
}

// Codes the second set as differences from the first, so splitInTwo must have run before. It needs
// one delta more than the first set, because the lowest band, a start value there, is a difference
// here. The symbol goes into that band: with -3, it falls from 3 to 0.
void alongTime(std::vector<CodedValues>& values, int symbol) {
    values[0].start = startFor(symbol);
    values[1] = {true, 0, std::vector<int>(values[0].deltas.size() + 1)};
    values[1].deltas[0] = symbol;
}

// Makes the pair's second channel a balance, a little to one side.
SbrChannelPlan& balanceOf(SbrPlan& plan) {
    plan.coupled = true;
    for (auto* vectors : {&plan.channels[1].envelopes, &plan.channels[1].noise})
        for (CodedValues& values : *vectors)
            values.start = 6;
    // Callers place their symbol in this channel, which replaces the start of the first set.
    return plan.channels[1];
}

TEST(SbrReplication, KnowsEveryCodeword) {
    // Noise levels run from 0 to 30, so a step beyond 30 could not stay within them.
    constexpr int all = 127, highestNoise = 30;
    SbrHeaderParams fine = usualHeader();
    // This setting lifts the limiter, which could otherwise pull loud levels down and hide a wrong
    // codeword.
    fine.limiterGains = 3;
    SbrHeaderParams coarse = fine;
    // Selects the steps of 3 dB, and with them the books whose names end in 30; 0 means steps of
    // 1.5 dB.
    coarse.amplitudeResolution = 1;

    struct Case {
        SbrCodebookIndex book;
        int channels, farthest;
        bool coarse;
        void (*place)(SbrPlan&, int);
    };
    const Case cases[] = {
        {EnvelopeFrequency15, 1, all, false,
         [](SbrPlan& plan, int symbol) { alongBands(plan.channels[0].envelopes[0], symbol); }},
        {EnvelopeTime15, 1, all, false,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             alongTime(plan.channels[0].envelopes, symbol);
         }},
        {EnvelopeFrequency30, 1, all, true,
         [](SbrPlan& plan, int symbol) {
             // By the standard, a frame with fixed borders and a single envelope uses the fine
             // steps whatever the header says. The coarse books therefore need two envelopes.
             splitInTwo(plan);
             // A fixed level, so that only the first envelope depends on the symbol.
             plan.channels[0].envelopes[1].start = 10;
             alongBands(plan.channels[0].envelopes[0], symbol);
         }},
        {EnvelopeTime30, 1, all, true,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             alongTime(plan.channels[0].envelopes, symbol);
         }},
        {BalanceFrequency15, 2, all, false,
         [](SbrPlan& plan, int symbol) { alongBands(balanceOf(plan).envelopes[0], symbol); }},
        {BalanceTime15, 2, all, false,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             alongTime(balanceOf(plan).envelopes, symbol);
         }},
        {BalanceFrequency30, 2, all, true,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             alongBands(balanceOf(plan).envelopes[0], symbol);
         }},
        {BalanceTime30, 2, all, true,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             alongTime(balanceOf(plan).envelopes, symbol);
         }},
        {NoiseTime, 1, highestNoise, false,
         [](SbrPlan& plan, int symbol) {
             // With nothing to replicate, even the faintest noise is heard at this level.
             plan.channels[0].envelopes[0].start = 54;
             // Split only now, so that the second envelope inherits the raised level.
             splitInTwo(plan);
             alongTime(plan.channels[0].noise, symbol);
         }},
        {NoiseBalanceTime, 2, all, false,
         [](SbrPlan& plan, int symbol) {
             splitInTwo(plan);
             // The pair's common noise is equal in both halves, so any change between them comes
             // from the balance.
             plan.channels[0].noise[0].start = plan.channels[0].noise[1].start = 4;
             alongTime(balanceOf(plan).noise, symbol);
         }},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(static_cast<int>(each.book));
        // Noise levels alone are tested over a silent core, where no replicated sound covers them.
        expectEverySymbol(each.channels, sbrCodebooks[each.book], each.farthest, each.coarse ? coarse : fine,
                          each.book == NoiseTime, each.place);
    }
}

TEST(SbrReplication, KnowsEveryCodewordOfStereoImages) {
    struct Case {
        SbrCodebook book;
        bool time, coherence;
        int mode, lowest, highest;
    };
    const Case cases[] = {
        {iidFrequencyBook, false, false, 1, -7, 7},       {iidTimeBook, true, false, 1, -7, 7},
        {iidFineFrequencyBook, false, false, 4, -15, 15}, {iidFineTimeBook, true, false, 4, -15, 15},
        {iccFrequencyBook, false, true, 1, 0, 7},         {iccTimeBook, true, true, 1, 0, 7},
    };
    const SbrHeaderParams header = usualHeader();
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        std::vector<SbrPlan> plans;
        for (const SbrCodeword& codeword : each.book) {
            // Starts at the end of the range that leaves room for the step. With -7 to 7, symbol
            // 14 goes from -7 to 7 and symbol -14 from 7 to -7.
            const int from = codeword.symbol > 0 ? each.lowest : each.highest;
            // The modes used here, 1 and 4, have 20 bands.
            CodedValues first{false, 0, std::vector<int>(20)}, second = first;
            first.deltas[0] = from;
            if (each.time) {
                // Against the first set, whose lowest band holds the starting value, so the step
                // lands in that same band.
                second.timeDelta = true;
                second.deltas[0] = codeword.symbol;
            } else {
                // Repeats the starting value in the lowest band, then takes the step to the next
                // one.
                second.deltas[0] = from;
                second.deltas[1] = codeword.symbol;
            }
            PsPlan image;
            // Only one parameter is sent, so a difference points to the book under test.
            image.iidMode = each.coherence ? -1 : each.mode;
            image.iccMode = each.coherence ? each.mode : -1;
            (each.coherence ? image.icc : image.iid) = {first, second};
            plans.push_back(plainPlan(header, tablesOf(header), 1));
            plans.back().ps = image;
        }
        const auto core = coreSound(rate, 1, static_cast<int>(plans.size()));
        const BothSounds sounds = decodeBoth(rate, 1, core, plans);
        EXPECT_EQ(sounds.rejected, 0);
        for (const int side : {0, 1})
            EXPECT_LT(sounds.difference(side), rounding);
    }
}

} // namespace
} // namespace tonvale::aac
