/*
 * Checks the DTS decoder with files that ffmpeg encodes on the spot. Mono, stereo and six-channel
 * streams must all come out as 16-bit stereo close to ffmpeg's own downmix. Further tests check
 * the resampling to a lower output rate and the survival of damaged input.
 */
#include "CodecDriver.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetDTSDecAPI;

std::string dtsFile(const std::string& name, int channels, double seconds) {
    // ffmpeg counts its dca encoder as experimental and refuses it without -strict -2.
    return ::test::soundFile(name, "-c:a dca -strict -2 -ar 48000 -b:a 1411k -ac " + std::to_string(channels),
                             seconds);
}

TEST(DTS, GivesStereoAtTheStreamsRate) {
    for (const int channels : {1, 2, 6}) {
        SCOPED_TRACE(channels);
        const std::string path = dtsFile(std::to_string(channels) + ".dts", channels, 2);
        CodecDriver decoder(getter);
        const Bytes sound = decoder.decode(readStream(path).frames);
        EXPECT_EQ(decoder.format(), (KWAudioFormat{48000, 2, 16}));
        const Bytes expected = decodeWithOracle(path, "-f s16le -ac 2");
        EXPECT_EQ(sound.size(), expected.size());
        EXPECT_LT(rmsDifference(sound, expected), 0.1);
    }
}

TEST(DTS, KeepsToTheOutputsCeiling) {
    const Stream stream = readStream(dtsFile("long.dts", 6, 10.1));
    // The ceiling counts when the decoder is made: it is back at 48000 before the first frame, yet
    // the output stays at 44100.
    gMaxOutPutSamplerate = 44100;
    CodecDriver decoder(getter);
    gMaxOutPutSamplerate = 48000;
    decoder.give(stream.frames[0]);
    EXPECT_EQ(decoder.take().format, (KWAudioFormat{44100, 2, 16})); // the resampler holds a little back
    EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    const std::vector rest(stream.frames.begin() + 1, stream.frames.end());
    // A frame holds 512 samples at 48000 Hz. The first frame was used up above and is left out of
    // the sum.
    const double seconds = static_cast<double>(rest.size()) * 512 / 48000;
    ASSERT_GT(seconds, 10);
    EXPECT_NEAR(static_cast<double>(decoder.decode(rest, 1000).size()) / 4 / seconds, 44100, 1);
    EXPECT_TRUE(decoder.failures.empty());
}

TEST(DTS, OutlivesDamage) {
    EXPECT_GT(driveDamaged(getter, readStream(dtsFile("6.dts", 6, 2)), 20), 200);
}

} // namespace
} // namespace tonvale::test
