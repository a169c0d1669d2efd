/*
 * Feeds made-up SBR payloads to SbrDecoder over a silent core and checks whether anything comes
 * out. A plan describes the frame, writeSbr turns it into bytes, and hear() runs readPayload and
 * then decode on them and sorts the outcome into Nothing, Sound or Error. Each test has its own
 * decoder, which keeps its state between calls, so successive hear() calls act as successive
 * frames and their order matters. The grid tests at the end go straight to readFrameGrid with raw
 * bits.
 */
#include "sbr/SbrDecoder.h"
#include "Results.h"
#include "SbrSound.h"
#include "sbr/SbrBitstream.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace test;

constexpr int usualRate = 24000;

// Sinusoids in every band: they are heard even over a silent core, but only when
// the upper band is really replicated.
SbrPlan plan(int channels, bool withHeader = true, int coreRate = usualRate) {
    SbrHeaderParams header;
    header.bands = {11, 8, 2, 1, 0, 1};
    // The bands are laid out for the output rate, twice the core rate: 24000 takes the tables of
    // 48000.
    const auto tables = makeBandTables(header, sampleRateIndex(2 * coreRate)).value();
    SbrPlan plan = plainPlan(header, tables, channels);
    for (SbrChannelPlan& channel : plan.channels)
        channel.sinusoids.assign(tables.highBands, true);
    // Dropped last, after the header has shaped the tables, so the rest still fits a decoder that
    // got the same header in an earlier frame.
    if (!withHeader)
        plan.header.reset();
    return plan;
}

// Replaces the bands in the header alone; the payload behind it stays coded for the bands of
// plan(). The plan must carry a header.
SbrPlan withUnusableHeader(SbrPlan plan) {
    plan.header->bands = {15, 0, 0, 1, 7, 2};
    return plan;
}

PsPlan oneSided() {
    PsPlan image;
    image.iccMode = -1;
    // Differences run along the bands, so 7 followed by nine zeros puts all ten bands at 7.
    image.iid = {{false, 0, {7, 0, 0, 0, 0, 0, 0, 0, 0, 0}}};
    return image;
}

enum Heard { Nothing, Sound, Error };

class SbrDecoderTest : public ::testing::Test {
protected:
    Heard hear(const Bytes& payload, int channels = 1, int streamChannels = 1, int coreRate = usualRate) {
        const SbrElement element{channels == 2, 0, streamChannels, coreRate};
        // Cleared each time, since samples the decoder leaves alone must count as silence. It
        // holds two interleaved channels of 2048 samples.
        output.assign(4096, 0);
        const std::vector<float> silence(1024);
        const SbrChannel io[] = {{silence.data(), output.data(), 2}, {silence.data(), output.data() + 1, 2}};
        // A refused payload is not decoded. Either step may refuse, but sbrError is the one code
        // allowed.
        int32_t result = decoder->readPayload(element, payload);
        if (result == 0)
            result = decoder->decode(element, std::span(io).first(channels));
        if (result != 0) {
            EXPECT_EQ(result, result::sbrError);
            return Error;
        }
        return std::ranges::any_of(output, [](int sample) { return std::abs(sample) > 1; }) ? Sound : Nothing;
    }
    Heard hear(const SbrPlan& plan, int streamChannels = 1, int coreRate = usualRate) {
        return hear(writeSbr(plan), static_cast<int>(plan.channels.size()), streamChannels, coreRate);
    }
    // What is left of earlier frames rings out first.
    Heard hearTwice(const SbrPlan& plan, int streamChannels = 1) {
        hear(plan, streamChannels);
        return hear(plan, streamChannels);
    }

    // An optional, so that a test can swap in a fresh decoder with emplace().
    std::optional<SbrDecoder> decoder{std::in_place};
    std::vector<int16_t> output;
};

TEST_F(SbrDecoderTest, OnlyUpsamplesUntilAHeaderComes) {
    EXPECT_EQ(hear(plan(1, false)), Nothing);
    EXPECT_EQ(hear(withUnusableHeader(plan(1))), Nothing);
    EXPECT_EQ(hear(plan(1)), Sound);
    EXPECT_EQ(hear(plan(1, false)), Sound);
}

TEST_F(SbrDecoderTest, GoesOnAfterASeekWithTheFirstLevelsToldWhole) {
    SbrPlan follows = plan(1, false);
    // Recodes the first vectors as differences to the frame before. These have no start value, so
    // they need one delta more: one for each band.
    for (auto* values : {&follows.channels[0].envelopes[0], &follows.channels[0].noise[0]})
        *values = {true, 0, std::vector<int>(values->deltas.size() + 1)};
    EXPECT_EQ(hear(plan(1)), Sound);
    EXPECT_EQ(hear(follows), Sound);
    decoder->flush();
    // The flush took away the levels these differences build on, so they stay silent until a frame
    // brings start values. That next frame has no header, so the header must outlive the flush.
    EXPECT_EQ(hearTwice(follows), Nothing);
    EXPECT_EQ(hear(plan(1, false)), Sound);
    EXPECT_EQ(hear(follows), Sound);
}

TEST_F(SbrDecoderTest, KeepsTheLastGoodBandsWhenAHeaderIsUnusable) {
    EXPECT_EQ(hear(plan(1)), Sound);
    // The payload is still coded for the earlier bands and sounds only if those are kept, however
    // often the bad header comes.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(hearTwice(withUnusableHeader(plan(1))), Sound);
}

TEST_F(SbrDecoderTest, StartsAfreshWhenStereoTurnsToMono) {
    EXPECT_EQ(hear(plan(2), 2), Sound);
    // This mono frame has no header of its own, and the one that came with the pair must not serve
    // it.
    EXPECT_EQ(hearTwice(plan(1, false), 2), Nothing);
}

TEST_F(SbrDecoderTest, OnlyUpsamplesFastStereo) {
    EXPECT_EQ(hear(plan(2, true, 48000), 2, 48000), Nothing);
    EXPECT_EQ(hear(plan(1, true, 48000), 1, 48000), Sound);
}

TEST_F(SbrDecoderTest, IgnoresChecksums) {
    BitWriter writer, rest(writeSbr(plan(1)));
    writer.write(14, 4);
    writer.write(0x155, 10);
    Bytes payload = rest.bytes();
    // Copies all but the old four-bit type, bit by bit, because the ten checksum bits move
    // everything off the byte borders. Those ten bits are not computed from the payload.
    for (size_t i = 4; i < 8 * payload.size(); ++i)
        writer.write(payload[i / 8] >> (7 - i % 8) & 1, 1);
    EXPECT_EQ(hear(writer.bytes()), Sound);
}

TEST_F(SbrDecoderTest, SpreadsMonoUntilAPairComes) {
    SbrPlan stereo = plan(1);
    stereo.ps = oneSided();
    EXPECT_EQ(hear(stereo), Sound);
    EXPECT_TRUE(decoder->parametricStereo());
    // A mono frame without an image does not end the stereo; the pair that follows does.
    EXPECT_EQ(hear(plan(1)), Sound);
    EXPECT_TRUE(decoder->parametricStereo());
    EXPECT_EQ(hear(plan(2), 2), Sound);
    EXPECT_FALSE(decoder->parametricStereo());

    decoder->setParametricStereoOff(true);
    EXPECT_EQ(hear(stereo), Sound);
    EXPECT_FALSE(decoder->parametricStereo());
}

TEST_F(SbrDecoderTest, FoldsImagesOf34BandsInto20) {
    // A first delta of 4 and zeros after it put every band at 4, whichever of the three band
    // counts is used, so the outputs must be identical. The fresh decoder keeps one image from
    // ringing into the next.
    const auto image = [&](int mode, int bands) {
        SbrPlan stereo = plan(1);
        stereo.ps = oneSided();
        stereo.ps->iidMode = mode;
        stereo.ps->iid[0].deltas.assign(bands, 0);
        stereo.ps->iid[0].deltas[0] = 4;
        decoder.emplace();
        hear(stereo);
        return output;
    };
    const auto of10 = image(0, 10);
    EXPECT_EQ(image(1, 20), of10);
    EXPECT_EQ(image(2, 34), of10);
}

TEST_F(SbrDecoderTest, RefusesStereoImagesOfPairs) {
    SbrPlan pair = plan(2);
    pair.ps = oneSided();
    EXPECT_EQ(hear(pair, 2), Error);
}

TEST_F(SbrDecoderTest, RefusesANinthChannel) {
    // A pair that begins at channel 7 would also need channel 8, counted from 0, one more than the
    // eight there are.
    EXPECT_EQ(decoder->readPayload({true, 7, 8, usualRate}, writeSbr(plan(2))), result::sbrError);
}

TEST_F(SbrDecoderTest, SurvivesDamage) {
    std::mt19937 generator;
    const auto random = [&](size_t below) { return generator() % below; };
    SbrPlan mono = plan(1);
    mono.ps = oneSided();
    SbrPlan coupled = plan(2);
    coupled.coupled = true;
    const std::vector<Bytes> good{writeSbr(mono), writeSbr(plan(1, false)), writeSbr(plan(2)),
                                  writeSbr(coupled)};
    // One decoder lives through all rounds, so the state left by one damaged payload meets the
    // next. The result of hear() is not looked at; it checks by itself that a refusal is sbrError.
    for (int i = 0; i < 20'000; ++i) {
        const size_t which = random(good.size());
        Bytes payload = good[which];
        payload.resize(payload.size() - random(4));
        for (size_t flips = random(6); flips > 0; --flips)
            payload[random(payload.size())] ^= static_cast<uint8_t>(1 << random(8));
        hear(payload, which < 2 ? 1 : 2, 1 + static_cast<int>(random(3)));
    }
}

TEST(SbrGrid, KeepsToFiveEnvelopes) {
    BitWriter writer;
    writer.write(SbrFrameGrid::VarVar, 2);
    writer.write(0, 4);      // no shifts
    writer.write(0b1111, 4); // three borders from either side
    writer.write(0, 12);     // two time slots apart
    writer.write(0, 3 + 5);  // pointer, resolutions
    const Bytes bytes = writer.bytes();
    BitReader reader(bytes);
    SbrFrameGrid grid;
    ASSERT_TRUE(readFrameGrid(reader, 1, grid));
    // Borders count half time slots, so 16 slots make 32. The front gives 0, 4, 8, 12 and the back
    // 32, 28, 24, 20, which would be seven envelopes; 24 and 20 are dropped to keep five.
    EXPECT_THAT(grid.borders, ::testing::ElementsAre(0, 4, 8, 12, 28, 32));
    EXPECT_EQ(reader.position(), writer.size());
}

TEST(SbrGrid, RefusesEightEnvelopes) {
    // Class FixFix, then 3 as the power of two: 1 << 3 is eight envelopes.
    const uint8_t bits = 0b0011'0000;
    BitReader reader({&bits, 1});
    SbrFrameGrid grid;
    EXPECT_FALSE(readFrameGrid(reader, 1, grid));
}

} // namespace
} // namespace tonvale::aac
