#include "CodecDriver.h"
#include "FuzzDecoder.h"

#include <gtest/gtest.h>
#include <opencore-amrnb/interf_enc.h>

#include <cmath>
#include <numbers>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetAMRDecAPI;
constexpr size_t storedSizes[] = {13, 14, 16, 18, 20, 21, 27, 32};

// A tone of 400 Hz, encoded at one of the eight rates.
std::vector<Bytes> tone(int mode, int frames) {
    void* encoder = Encoder_Interface_init(0);
    std::vector<Bytes> result;
    for (int frame = 0; frame < frames; ++frame) {
        short samples[160];
        for (int i = 0; i < 160; ++i)
            samples[i] = static_cast<short>(8000 * std::sin((frame * 160 + i) * 0.1 * std::numbers::pi));
        Bytes& bytes = result.emplace_back(32);
        bytes.resize(static_cast<size_t>(
            Encoder_Interface_Encode(encoder, static_cast<Mode>(mode), samples, bytes.data(), 0)));
    }
    Encoder_Interface_exit(encoder);
    return result;
}

double level(const Bytes& sound) {
    return rmsDifference(sound, Bytes(sound.size()));
}

TEST(AMR, DecodesEveryRate) {
    for (int mode = 0; mode < 8; ++mode) {
        SCOPED_TRACE(mode);
        CodecDriver decoder(getter);
        Output output;
        for (const Bytes& frame : tone(mode, 20)) {
            ASSERT_EQ(frame.size(), storedSizes[mode]);
            decoder.give(frame);
            output = decoder.take();
            EXPECT_EQ(output.result, 0);
            EXPECT_EQ(output.sound.size(), 320U);
            EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
        }
        EXPECT_NEAR(level(output.sound), 8000 / std::numbers::sqrt2, 1200);
    }
}

TEST(AMR, KeepsAFrameForWhichThereIsNoRoom) {
    CodecDriver decoder(getter);
    decoder.give(tone(7, 1)[0]);
    EXPECT_EQ(decoder.take(319).result, codec_result::outputTooSmall);
    EXPECT_EQ(decoder.take(320).result, 0);
}

TEST(AMR, PassesOverWhatIsNoWholeFrame) {
    CodecDriver decoder(getter);
    for (uint8_t type = 0; type < 16; ++type) {
        const size_t size = type < 8 ? storedSizes[type] : type == 8 ? 6 : type == 15 ? 1 : 40;
        SCOPED_TRACE(int{type});
        Bytes frame(size);
        frame[0] = static_cast<uint8_t>(type << 3 | 4);
        decoder.give(frame);
        EXPECT_EQ(decoder.take().result, type > 8 && type < 15 ? codec_result::needMoreInput : 0);
        frame.pop_back();
        decoder.give(frame);
        EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    }
}

TEST(AMR, OutlivesDamage) {
    std::mt19937 random(7);
    int frames = 0;
    for (int round = 0; round < 100; ++round) {
        std::vector<Bytes> inputs = tone(round % 8, 20);
        for (Bytes& input : inputs)
            input = fuzz::damaged(input, random);
        frames += fuzz::drive(getter, inputs);
    }
    EXPECT_GT(frames, 500);
}

} // namespace
} // namespace tonvale::test
