/*
 * Checks that the FLAC decoder is lossless: its bytes must equal those of ffmpeg for 16 and 24
 * bits, stereo and six channels. The other tests follow one frame through several small outputs,
 * count how many damaged frames are borne before an error is reported, and feed in damaged
 * streams.
 */
#include "CodecDriver.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetFLACDecAPI;

Stream flacStream(const std::string& name, const std::string& arguments) {
    return readStream(::test::soundFile(name, arguments, 3));
}

TEST(FLAC, GivesTheSourceBitForBit) {
    struct Case {
        const char* name;
        const char* arguments;
        const char* pcm;
        KWAudioFormat format;
    };
    for (const Case& c : {Case{"16.flac", "-sample_fmt s16", "-f s16le", {44100, 2, 16}},
                          Case{"24.flac", "-sample_fmt s32", "-f s24le", {44100, 2, 24}},
                          Case{"96k.flac", "-sample_fmt s32 -ar 96000 -ac 6", "-f s24le", {96000, 6, 24}}}) {
        SCOPED_TRACE(c.name);
        const Stream stream = flacStream(c.name, c.arguments);
        CodecDriver decoder(getter, stream.audio());
        EXPECT_EQ(decoder.format(), c.format);
        EXPECT_TRUE(decoder.decode(stream.frames) == decodeWithOracle(::test::soundFile(c.name), c.pcm));
        EXPECT_TRUE(decoder.failures.empty());
    }
}

TEST(FLAC, WhatDoesNotFitComesWithTheNextCalls) {
    const Stream stream = flacStream("4096.flac", "-sample_fmt s32 -frame_size 4096");
    const Bytes expected = decodeWithOracle(::test::soundFile("4096.flac"), "-f s24le");
    CodecDriver decoder(getter, stream.audio());
    decoder.give(stream.frames[0]);
    // A stereo block of 24 bits takes 6 bytes, so 5 can't hold even one.
    const Output none = decoder.take(5);
    EXPECT_EQ(none.result, codec_result::outputTooSmall);
    EXPECT_EQ(none.sound.size(), 0U);
    const Output first = decoder.take(16384), second = decoder.take(16384);
    EXPECT_EQ(first.result, 0);
    EXPECT_EQ(second.result, 0);
    // Only whole blocks are delivered: 16384 / 6 gives 2730 blocks or 16380 bytes. The frame has
    // 4096 * 6 = 24576 bytes, which leaves 8196 for the second call.
    EXPECT_EQ(first.sound.size(), 16380U);
    EXPECT_EQ(second.sound.size(), 8196U);
    EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    Bytes joined = first.sound;
    joined.insert(joined.end(), second.sound.begin(), second.sound.end());
    EXPECT_TRUE(std::equal(joined.begin(), joined.end(), expected.begin()));

    // After the flush the stream starts over, and its first frame must come out again in full.
    decoder.flush();
    EXPECT_TRUE(decoder.decode(stream.frames, 1000) == expected);
}

TEST(FLAC, GivesUpAfterTwentyDamagedFramesButNotForGood) {
    const Stream stream = flacStream("16.flac", "-sample_fmt s16");
    CodecDriver decoder(getter, stream.audio());
    for (int i = 0; i <= 20; ++i) {
        Bytes damaged = stream.frames[static_cast<size_t>(i)].data;
        // One flipped bit in the middle is enough, since a FLAC frame ends with a CRC over all of
        // it.
        damaged[damaged.size() / 2] ^= 4;
        decoder.give(damaged);
        EXPECT_EQ(decoder.take().result,
                  i < 20 ? codec_result::needMoreInput : codec_result::tooManyFailures);
        EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    }
    decoder.give(stream.frames[21]);
    const Output good = decoder.take();
    EXPECT_EQ(good.result, 0);
    const Bytes expected = decodeWithOracle(::test::soundFile("16.flac"), "-f s16le");
    // The 21 damaged frames gave no sound, so the good one is compared at its own place: 4608
    // blocks a frame, 4 bytes a block.
    EXPECT_TRUE(std::equal(good.sound.begin(), good.sound.end(), expected.begin() + 21 * 4608 * 4));
}

TEST(FLAC, OutlivesDamage) {
    EXPECT_GT(driveDamaged(getter, flacStream("16.flac", "-sample_fmt s16"), 20), 200);
    EXPECT_GT(driveDamaged(getter, flacStream("24.flac", "-sample_fmt s32"), 20), 200);
}

} // namespace
} // namespace tonvale::test
