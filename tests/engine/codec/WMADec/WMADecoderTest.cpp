/*
 * Checks the WMA decoder against ffmpeg's sound, bit for bit, for several files, and then its
 * behaviour with a lost packet, with bare headers and with damage. Files are parsed into a Stream,
 * whose header sets up a CodecDriver and whose frames are fed to it. Comparisons with the oracle
 * go through wholeSong, which also sends the end and cuts off the leading delay.
 */
#include "CodecDriver.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetWMADecAPI;

Stream wmaStream(const std::string& name, const std::string& arguments) {
    return readStream(::test::soundFile(name, arguments, 3));
}

// To the end, and without the delay that the source tells of.
Bytes wholeSong(CodecDriver& decoder, const Stream& stream) {
    std::vector<MediaFrame> frames = stream.frames;
    frames.emplace_back(); // nothing: the end
    // Room for only 1,000 bytes, which is 250 stereo samples of 16 bits, makes longer output come
    // in several pieces.
    const Bytes sound = decoder.decode(frames, 1000);
    // In bytes, at two per sample: a delay of 2,048 frames in stereo would be 8,192 bytes. The
    // sound must be at least this long for the cut below.
    const size_t delay = stream.audio().skipFrames * decoder.format().channels * 2;
    return {sound.begin() + static_cast<std::ptrdiff_t>(delay), sound.end()};
}

TEST(WMA, SoundsAsTheOracleHasIt) {
    struct Case {
        const char* name;
        const char* arguments;
        uint32_t channels;
    };
    for (const Case& c : {Case{"1.wma", "-c:a wmav1 -b:a 128k", 2}, Case{"2.wma", "-c:a wmav2 -b:a 96k", 2},
                          Case{"mono.wma", "-c:a wmav2 -ac 1 -b:a 48k", 1}}) {
        SCOPED_TRACE(c.name);
        const Stream stream = wmaStream(c.name, c.arguments);
        CodecDriver decoder(getter, stream.audio());
        EXPECT_EQ(decoder.format(), (KWAudioFormat{44100, c.channels, 16}));
        const Bytes expected = decodeWithOracle(::test::soundFile(c.name), "-f s16le");
        EXPECT_TRUE(wholeSong(decoder, stream) == expected);
        EXPECT_TRUE(decoder.failures.empty());
        EXPECT_TRUE(wholeSong(decoder, stream) == expected); // again, though it has ended
    }
}

// Packets then begin with pictures, and sound comes in pieces of blocks.
TEST(WMA, FindsItsStreamAmongOthers) {
    const std::string path = ::test::soundFile(
        "film.wma", "-f lavfi -i testsrc=s=160x120:r=25 -c:v wmv2 -b:v 500k -c:a wmav2 -shortest -f asf", 3);
    const Stream stream = readStream(path);
    CodecDriver decoder(getter, stream.audio());
    EXPECT_TRUE(wholeSong(decoder, stream) == decodeWithOracle(path, "-vn -f s16le"));
}

TEST(WMA, GoesOnBehindALostPacket) {
    const Stream stream = wmaStream("2.wma", "-c:a wmav2 -b:a 96k");
    std::vector<MediaFrame> frames = stream.frames;
    CodecDriver decoder(getter, stream.audio());
    const Bytes whole = decoder.decode(frames);
    // Without the flush, the second pass could begin with what the first left behind.
    decoder.flush();
    // The fourth packet goes missing, so the decoder has sound both before and after the gap.
    frames.erase(frames.begin() + 3);
    const Bytes sound = decoder.decode(frames);
    // One second of 16-bit stereo, 176,400 bytes. Less than that may be lost, and the last second
    // must equal the undisturbed pass exactly, which shows that the decoder has fully recovered.
    // Neither pass sends the end, so both stop at the same place.
    constexpr size_t second = 44100 * 4;
    EXPECT_GT(sound.size(), whole.size() - second);
    EXPECT_TRUE(std::equal(sound.end() - second, sound.end(), whole.end() - second));
}

// No encoder for these is at hand: their headers must at least be understood.
TEST(WMA, TakesProfessionalAndLosslessStreams) {
    for (const uint32_t tag : {0x162U, 0x163U}) {
        const KWWmaHeader header{.packetSize = 3200,
                                 .streamNumber = 1,
                                 .formatTag = tag,
                                 .channels = 6,
                                 .sampleRate = 48000,
                                 .bitRate = 256000,
                                 .blockAlign = 8192,
                                 .bitsPerSample = 24,
                                 .version = 3,
                                 .channelMask = 0x3f,
                                 .encoderOptions = 0xe0};
        CodecDriver decoder(getter);
        EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::codecHeader, &header), 0);
        // Six channels of 24 bits go in by the header, but the decoder announces stereo of 16
        // bits. No packet is given, so only the setup is tested.
        EXPECT_EQ(decoder.format(), (KWAudioFormat{48000, 2, 16}));
    }
}

TEST(WMA, OutlivesDamage) {
    // The count is the sum over 20 damaged rounds, so more than ten frames a round must come out
    // on average.
    EXPECT_GT(driveDamaged(getter, wmaStream("1.wma", "-c:a wmav1 -b:a 128k"), 20), 200);
    EXPECT_GT(driveDamaged(getter, wmaStream("2.wma", "-c:a wmav2 -b:a 96k"), 20), 200);
}

} // namespace
} // namespace tonvale::test
