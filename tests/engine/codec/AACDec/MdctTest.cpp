/*
 * Runs the plain transform and the one picked for this processor side by side over random lines
 * and demands the same memory afterwards. The tails are not cleared between rounds, so a slip in
 * the overlap of one round can still show in a later one.
 */
#include "Mdct.h"
#include "Windows.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace tonvale::aac {
namespace {

// The vector code and the plain code are one template; whichever runs, the sound is the same.
TEST(AacMdct, AllWidthsGiveTheSameBits) {
    if (&mdct() == &plainMdct)
        GTEST_SKIP() << "This processor has no use for the wide one.";
    struct alignas(32) Channel {
        float lines[frameLength] = {}, tail[frameLength] = {}, sound[frameLength] = {};
    } plain, wide;
    std::mt19937 random(1);
    for (int round = 0; round < 200; ++round) {
        // From faint to beyond all bounds.
        std::normal_distribution<float> line(0, std::pow(10.f, static_cast<float>(round % 12)));
        // Changes every second round, so it is not tied to the parity below: rounds 0 to 3 give 0,
        // 0, 1, 1.
        const int shape = round / 2 % 2;
        for (float& value : plain.lines)
            value = line(random);
        std::memcpy(wide.lines, plain.lines, sizeof plain.lines);
        const auto run = [&](const Mdct& mdct, Channel& channel) {
            if (round % 5 == 0)
                mdct.transform(channel.lines);
            else if (round % 2)
                mdct.ofLong(channel.lines, longSlope(shape, false), longSlope(1 - shape, true), channel.tail,
                            channel.sound);
            else
                mdct.ofShort(channel.lines, shortSlope(shape), shortSlope(1 - shape), channel.tail,
                             channel.sound);
        };
        run(plainMdct, plain);
        run(mdct(), wide);
        // Comparing bits tells 0 from -0 and accepts equal NaNs, which a float comparison would
        // not.
        ASSERT_EQ(std::memcmp(&plain, &wide, sizeof plain), 0) << "round " << round;
    }
}

} // namespace
} // namespace tonvale::aac
