/*
 * Feeds AMR frames one at a time to the decoder and checks the result code, size and level of what
 * it returns. give() hands over a frame and take() fetches its sound, so a second take() without a
 * new frame has to ask for input. The other tests cover flushing, too little room, odd frame types
 * and damage.
 */
#include "AmrTone.h"
#include "CodecDriver.h"
#include "FuzzDecoder.h"

#include <gtest/gtest.h>

#include <numbers>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetAMRDecAPI;
// Bytes per frame for modes 0 to 7, with the leading type byte counted in.
constexpr size_t storedSizes[] = {13, 14, 16, 18, 20, 21, 27, 32};

double level(const Bytes& sound) {
    return rmsDifference(sound, Bytes(sound.size()));
}

TEST(AMR, DecodesEveryRate) {
    for (int mode = 0; mode < 8; ++mode) {
        SCOPED_TRACE(mode);
        CodecDriver decoder(getter);
        Output output;
        for (const Bytes& frame : amrTone(mode, 20)) {
            ASSERT_EQ(frame.size(), storedSizes[mode]);
            decoder.give(frame);
            output = decoder.take();
            EXPECT_EQ(output.result, 0);
            EXPECT_EQ(output.sound.size(), 320U);
            EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
        }
        // Measures the last frame, when the decoder has settled. A sine with a peak of 8000 has a
        // level of about 5657.
        EXPECT_NEAR(level(output.sound), 8000 / std::numbers::sqrt2, 1200);
    }
}

TEST(AMR, SoundsAfterAFlushAsAtTheStart) {
    const auto frames = amrTone(7, 20);
    CodecDriver decoder(getter);
    const auto first = [&] {
        decoder.give(frames[0]);
        return decoder.take().sound;
    };
    const Bytes start = first();
    for (const Bytes& frame : frames) {
        decoder.give(frame);
        decoder.take();
    }
    // Shows that earlier frames do change the sound; without this the comparison after the flush
    // would prove nothing.
    EXPECT_NE(first(), start);
    decoder.flush();
    EXPECT_EQ(first(), start);
}

TEST(AMR, KeepsAFrameForWhichThereIsNoRoom) {
    CodecDriver decoder(getter);
    decoder.give(amrTone(7, 1)[0]);
    // One byte short of a frame. The next take() succeeds without a new give(), so the frame was
    // kept.
    EXPECT_EQ(decoder.take(319).result, codec_result::outputTooSmall);
    EXPECT_EQ(decoder.take(320).result, 0);
}

TEST(AMR, PassesOverWhatIsNoWholeFrame) {
    CodecDriver decoder(getter);
    for (uint8_t type = 0; type < 16; ++type) {
        // Type 8 takes 6 bytes and type 15 just its type byte. Types 9 to 14 hold no sound and get
        // 40 bytes, more than any frame needs, so size is not why they are passed over.
        const size_t size = type < 8 ? storedSizes[type] : type == 8 ? 6 : type == 15 ? 1 : 40;
        SCOPED_TRACE(int{type});
        Bytes frame(size);
        frame[0] = static_cast<uint8_t>(type << 3 | 4);
        decoder.give(frame);
        EXPECT_EQ(decoder.take().result, type > 8 && type < 15 ? codec_result::needMoreInput : 0);
        // One byte less makes any type incomplete; for type 15 nothing is left at all.
        frame.pop_back();
        decoder.give(frame);
        EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    }
}

TEST(AMR, OutlivesDamage) {
    // A fixed seed, so each run damages the frames in the same way.
    std::mt19937 random(7);
    int frames = 0;
    for (int round = 0; round < 100; ++round) {
        std::vector<Bytes> inputs = amrTone(round % 8, 20);
        for (Bytes& input : inputs)
            input = fuzz::damaged(input, random);
        frames += fuzz::drive(getter, inputs);
    }
    // Enough frames must still decode, or refusing them all would pass.
    EXPECT_GT(frames, 500);
}

} // namespace
} // namespace tonvale::test
