/*
 * Checks makeBandTables from two sides. One test walks through the header fields exhaustively and
 * checks only what must hold for whatever tables come back; the others compare chosen headers with
 * known edges, a refusal, and stop bands computed afresh from the standard's formula. A header
 * that cannot be used yields no tables, which the broad tests accept.
 */
#include "sbr/SbrBandTables.h"

#include <gmock/gmock.h>

#include <cmath>

namespace tonvale::aac {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;

// In the order of the rate index that makeBandTables takes, 0 to 8. These are rates after SBR has
// doubled the core's.
constexpr int rates[] = {96000, 88200, 64000, 48000, 44100, 32000, 24000, 22050, 16000};

// Every header that the bits can spell ends in sound tables or none.
TEST(SbrBandTables, StayWithinTheirLimits) {
    int built = 0;
    for (int rateIndex = 0; rateIndex < 9; ++rateIndex) {
        for (unsigned bits = 0; bits < 1u << 16; ++bits) {
            // Cuts fields off the low end of its own copy of the bits, so the order of the calls
            // decides which bits a field gets. The widths below add up to 16.
            auto take = [rest = bits](unsigned count) mutable {
                const auto value = static_cast<uint8_t>(rest & ((1u << count) - 1));
                rest >>= count;
                return value;
            };
            SbrHeaderParams header;
            header.bands.startFrequency = take(4);
            header.bands.stopFrequency = take(4);
            header.bands.frequencyScale = take(2);
            header.bands.alterScale = take(1);
            header.bands.crossoverBand = take(3);
            // Both share two bits, which keeps the count of headers at 65536 for each rate.
            header.bands.noiseBands = header.limiterBands = take(2);
            const auto tables = makeBandTables(header, rateIndex);
            if (!tables)
                continue;
            ++built;
            const auto high = tables->edges(true), low = tables->edges(false);
            // The arrays have room to spare; n bands have n + 1 edges in use.
            const auto noise = std::span(tables->noise).first(tables->noiseBands + 1);
            const auto limiter = std::span(tables->limiter).first(tables->limiterBands + 1);
            for (const auto edges : {high, low, noise, limiter}) {
                ASSERT_TRUE(std::ranges::is_sorted(edges)) << bits;
                ASSERT_EQ(edges.front(), tables->start) << bits;
                ASSERT_EQ(edges.back(), tables->end()) << bits;
            }
            ASSERT_LT(tables->width, maxSbrBands);
            ASSERT_LE(tables->end(), qmfBands);
            int filled = 0;
            for (int i = 0; i < tables->patches; ++i) {
                const auto& patch = tables->patch[i];
                // A patch copies from above band 0 and from below the end of the core, where there
                // is sound to copy.
                ASSERT_GT(patch.source, 0) << bits;
                ASSERT_LE(patch.source + patch.width, tables->coreEnd) << bits;
                filled += patch.width;
            }
            // Patches may leave a gap at the top but must not reach past the range.
            ASSERT_LE(filled, tables->width) << bits;
        }
    }
    // Without this, refusing every header would pass.
    EXPECT_GT(built, 100'000);
}

TEST(SbrBandTables, BuildKnownHeaders) {
    SbrHeaderParams header;
    header.bands = {5, 14, 0, 0, 0, 0};
    const auto tables = makeBandTables(header, sampleRateIndex(48000)).value();
    // Bands of width one from 13 to 24, then a wider last one up to 26. The low resolution takes
    // every second edge of these thirteen.
    std::vector<int> master;
    for (int edge = 13; edge <= 24; ++edge)
        master.push_back(edge);
    master.push_back(26);
    EXPECT_THAT(tables.edges(true), ElementsAreArray(master));
    EXPECT_THAT(tables.edges(false), ElementsAre(13, 15, 17, 19, 21, 23, 26));

    // The header asks for 0 noise bands, yet there is always at least one.
    EXPECT_EQ(tables.noiseBands, 1);

    header.limiterBands = 0;
    EXPECT_EQ(makeBandTables(header, sampleRateIndex(48000))->limiterBands, 1);
}

TEST(SbrBandTables, RefuseACrossoverBeyondAllBands) {
    SbrHeaderParams header;
    // A high start and a low stop leave few bands, and the crossover of 7 skips more than there
    // are.
    header.bands = {15, 0, 0, 1, 7, 2};
    EXPECT_FALSE(makeBandTables(header, sampleRateIndex(48000)));
}

// The standard defines the lowest start and stop frequencies in hertz, and the
// stop bands above as thirteen growing steps up to the top.
TEST(SbrBandTables, StartAndStopWhereTheStandardSays) {
    for (int rateIndex = 0; rateIndex < 9; ++rateIndex) {
        const int rate = rates[rateIndex];
        const double lowest = rate < 32000 ? 3000 : rate < 64000 ? 4000 : 5000;
        // The 64 bands cover half the rate, hence 128: 8000 Hz at 48000 is 21.3, so band 21.
        const auto band = [&](double frequency) { return std::lround(frequency * 128 / rate); };
        std::vector<int> steps;
        const double first = static_cast<double>(band(2 * lowest));
        // Thirteen steps of equal ratio from the first stop band to 64. Edges are rounded before
        // subtracting, so the widths add up exactly to the distance.
        for (int i = 0; i < 13; ++i)
            steps.push_back(static_cast<int>(std::lround(first * std::pow(qmfBands / first, (i + 1) / 13.0)) -
                                             std::lround(first * std::pow(qmfBands / first, i / 13.0))));
        // Rounding can put a wider step before a narrower one; the standard adds them in order of
        // size.
        std::ranges::sort(steps);

        SbrHeaderParams header;
        header.bands.frequencyScale = 0;
        header.bands.alterScale = 0;
        long stop = band(2 * lowest);
        // The stop band moves after each pass, so index i sees the lowest stop plus the i smallest
        // steps.
        for (uint8_t i = 0; i < 13; stop += steps[i++]) {
            header.bands.stopFrequency = i;
            const auto tables = makeBandTables(header, rateIndex);
            EXPECT_TRUE(!tables || tables->end() == stop) << rate << ", " << int{i};
        }
    }
}

} // namespace
} // namespace tonvale::aac
