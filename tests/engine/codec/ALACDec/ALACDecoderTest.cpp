/*
 * Decodes freshly encoded ALAC files through the codec's function table and compares the sound
 * byte for byte with what the oracle makes of them. CodecDriver feeds the frames and notes the
 * failures. Further tests set the codec header by hand, cut short or wrapped in boxes, and feed in
 * damaged frames.
 */
#include "CodecDriver.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetALACDecAPI;

Stream alacStream(const std::string& name, const std::string& arguments) {
    return readStream(::test::soundFile(name, "-c:a alac " + arguments, 2));
}

TEST(ALAC, GivesTheSourceBitForBit) {
    struct Case {
        const char* name;
        const char* arguments;
        const char* pcm;
        KWAudioFormat format;
    };
    // The 24-bit file is encoded from 32-bit samples but compared as packed samples of three
    // bytes.
    for (const Case& c : {Case{"16.m4a", "-sample_fmt s16p", "-f s16le", {44100, 2, 16}},
                          Case{"24.m4a", "-sample_fmt s32p", "-f s24le", {44100, 2, 24}},
                          Case{"mono.m4a", "-sample_fmt s16p -ac 1 -ar 96000", "-f s16le", {96000, 1, 16}}}) {
        SCOPED_TRACE(c.name);
        const Stream stream = alacStream(c.name, c.arguments);
        const Bytes expected = decodeWithOracle(::test::soundFile(c.name), c.pcm);
        CodecDriver decoder(getter, stream.audio());
        EXPECT_EQ(decoder.format(), c.format);
        EXPECT_TRUE(decoder.decode(stream.frames) == expected);
        EXPECT_TRUE(decoder.failures.empty());

        decoder.flush();
        // With 1000 bytes of room each frame is refused once, yet the sound is the same, so a
        // refused frame is neither lost nor decoded twice.
        EXPECT_TRUE(decoder.decode(stream.frames, 1000) == expected);
        EXPECT_EQ(decoder.failures, std::vector(stream.frames.size(), codec_result::outputTooSmall));
    }
}

TEST(ALAC, KnowsTheCookiesOfOlderFiles) {
    Stream stream = alacStream("16.m4a", "-sample_fmt s16p");
    KWAlacHeader header = withCookie(std::get<KWAlacHeader>(stream.audio().header), stream.audio());
    const Bytes cookie(header.cookie, header.cookie + header.cookieSize);
    // A box of 12 bytes and the head of one of 36, which is 12 plus the 24 bytes of the cookie.
    // The length is given because the text contains zero bytes.
    const std::string boxes("\0\0\0\x0c"
                            "frma"
                            "alac"
                            "\0\0\0\x24"
                            "alac"
                            "\0\0\0\0",
                            24);
    Bytes wrapped(boxes.begin(), boxes.end());
    wrapped.insert(wrapped.end(), cookie.begin(), cookie.end());
    header.cookie = wrapped.data();

    CodecDriver decoder(getter);
    // Nothing at all, less than the boxes before the cookie, and just 6 bytes of the cookie
    // itself.
    for (const uint64_t size : {uint64_t{0}, uint64_t{23}, uint64_t{30}}) {
        header.cookieSize = size;
        EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::codecHeader, &header),
                  codec_result::badArgument);
    }
    header.cookieSize = wrapped.size();
    EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::codecHeader, &header), 0);
    // The refused headers must leave the decoder usable. Two seconds of 44100 samples, at two
    // channels of two bytes, make 352800 bytes.
    EXPECT_EQ(decoder.decode(stream.frames).size(), 2 * 44100 * 4U);
}

TEST(ALAC, OutlivesDamage) {
    // The lower bound keeps a decoder that refuses everything from passing.
    EXPECT_GT(driveDamaged(getter, alacStream("16.m4a", "-sample_fmt s16p"), 20), 200);
    EXPECT_GT(driveDamaged(getter, alacStream("24.m4a", "-sample_fmt s32p"), 20), 200);
}

} // namespace
} // namespace tonvale::test
