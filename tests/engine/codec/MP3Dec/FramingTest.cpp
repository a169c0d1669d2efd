/*
 * Checks how the MP3 decoder finds frames in a stream of bytes and what it keeps between calls.
 * Most streams are built from silent frames, a valid header followed by zeros, whose length and
 * sample count are known; random Layer III frames serve where the sound itself must be compared.
 * The tests put garbage, tags, cuts and missing data between frames, and check that outputs that
 * are too small, flushes and parameters leave the decoder in the right state.
 */
#include "Decoding.h"
#include "LayerIIIWriter.h"

#include <gmock/gmock.h>

namespace tonvale::mp3::test {
namespace {

using ::testing::Each;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// A frame without sound: the header, then zeros.
Bytes silentFrame(std::initializer_list<uint8_t> header, size_t length) {
    Bytes frame(header);
    frame.resize(length);
    return frame;
}

Bytes repeated(const Bytes& frame, int times) {
    Bytes stream;
    for (; times > 0; --times)
        stream.insert(stream.end(), frame.begin(), frame.end());
    return stream;
}

Bytes joined(std::initializer_list<Bytes> parts) {
    Bytes all;
    for (const Bytes& part : parts)
        all.insert(all.end(), part.begin(), part.end());
    return all;
}

// 144 * 128000 / 44100 gives 417 bytes, rounded down.
const Bytes silence = silentFrame({0xff, 0xfb, 0x90, 0x00}, 417);

TEST(MP3Framing, FramesOfEveryLayerHaveTheirLength) {
    struct Case {
        Bytes frame;
        KWAudioFormat format;
        uint32_t bitRate;
        size_t samples;
    };
    // The lengths follow from the headers: 72 * 64000 / 24000 = 192 for the MPEG-2 frame, for
    // example. A free-format header names no bit rate, so the length shows only in the distance to
    // the next header; the 128'012 expected there is 418 * 44100 / 144, rounded down. Samples are
    // counted over both channels.
    const Case cases[] = {
        {silence, {44100, 2, 16}, 128'000, 2304},
        {silentFrame({0xff, 0xff, 0xc0, 0x00}, 416), {44100, 2, 16}, 384'000, 768},  // layer I
        {silentFrame({0xff, 0xfd, 0xa4, 0xc0}, 576), {48000, 1, 16}, 192'000, 1152}, // layer II
        {silentFrame({0xff, 0xf3, 0x84, 0xc0}, 192), {24000, 1, 16}, 64'000, 576},   // MPEG-2
        {silentFrame({0xff, 0xe3, 0x18, 0xc0}, 72), {8000, 1, 16}, 8'000, 576},      // MPEG-2.5
        {silentFrame({0xff, 0xf9, 0x90, 0x00}, 417), {44100, 2, 16}, 128'000, 2304}, // reserved layer: III
        {silentFrame({0xff, 0xfb, 0x00, 0x00}, 417), {44100, 2, 16}, 128'012, 2304}, // free format
    };
    for (const auto& [frame, format, bitRate, samples] : cases) {
        SCOPED_TRACE(::testing::PrintToString(Bytes(frame.begin(), frame.begin() + 4)));
        Decoder decoder;
        // Three frames in a row, so that each header found can be confirmed by another one at the
        // expected distance.
        decoder.give(repeated(frame, 3));
        for (int i = 0; i < 3; ++i) {
            const auto output = decoder.take();
            ASSERT_EQ(output.result, codec_result::ok);
            EXPECT_EQ(output.format, format);
            EXPECT_EQ(output.samples.size(), samples);
            EXPECT_THAT(output.samples, Each(0));
            EXPECT_EQ(decoder.get(codec_param::bitRate), bitRate);
        }
        EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    }
}

TEST(MP3Framing, AnyCutAndGarbageInFrontGiveTheSameSound) {
    // The garbage ends in 0xff 0xfb, the same two bytes that open the first real frame right after
    // it, so a false start has to be given up without losing that frame.
    const Bytes stream = joined({{1, 0xff, 3, 0xff, 0xfb}, repeated(silence, 3)});
    // Every cut is tried, so also those inside the garbage, a header or the side data. Each time
    // all three frames must come out, whichever part they end in.
    for (size_t cut = 1; cut < stream.size(); ++cut) {
        Decoder decoder;
        size_t samples = 0;
        for (const auto part : {std::span(stream).first(cut), std::span(stream).subspan(cut)}) {
            decoder.give(part);
            auto output = decoder.take();
            for (; output.result == codec_result::ok; output = decoder.take())
                samples += output.samples.size();
            ASSERT_EQ(output.result, codec_result::needMoreInput) << "cut at " << cut;
        }
        ASSERT_EQ(samples, 3 * 2304) << "cut at " << cut;
    }
}

TEST(MP3Framing, AFrameWaitsForAnOutputWithRoom) {
    std::mt19937 random(3);
    const Bytes stream = randomLayerIII({}, 4, random);
    const auto whole = decodeAll(stream).samples;
    Decoder decoder;
    decoder.give(stream);
    std::vector<int16_t> samples;
    for (int frame = 0; frame < 4; ++frame) {
        // One byte less than the 1152 * 2 * 2 bytes of a stereo frame. The refusal must leave the
        // frame and the decoder's state alone, or the joined sound would differ from the whole.
        EXPECT_EQ(decoder.take(4607).result, codec_result::outputTooSmall);
        const auto output = decoder.take(4608);
        ASSERT_EQ(output.result, codec_result::ok);
        samples.insert(samples.end(), output.samples.begin(), output.samples.end());
    }
    EXPECT_EQ(samples, whole);
}

// Songs joined to one file.
TEST(MP3Framing, TagsBetweenFramesAreSteppedOver) {
    std::mt19937 random(4);
    const Bytes song = randomLayerIII({}, 4, random);
    const auto once = decodeAll(song).samples;
    // With what looks like frames inside.
    Bytes id3 = joined({{'I', 'D', '3', 4, 0, 0, 0, 0, 0x13, 0x08},
                        repeated(silentFrame({0xff, 0xfb, 0x90, 0x00}, 417), 6)});
    // ID3 sizes have 7 bits a byte: 0x13 and 0x08 mean 0x13 * 128 + 8 = 2440 bytes after the 10 of
    // the header. The resize cuts the last of the six false frames short to fit.
    id3.resize(10 + 0x13 * 128 + 8);
    Bytes ape{'A', 'P', 'E', 'T', 'A', 'G', 'E', 'X', 0xd0, 7, 0, 0, 100, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0xa0};
    // The tag states 100 bytes, which don't include its header of 32.
    ape.resize(132);
    Bytes id3v1{'T', 'A', 'G'};
    id3v1.resize(128, 0xff);
    // With pieces of 5 or 417 bytes the ID3 tag is spread over many calls, so the decoder has to
    // remember how much is left to skip.
    for (const size_t piece : {size_t{5}, size_t{417}, SIZE_MAX}) {
        const Sound sound = decodeAll(joined({id3, song, ape, id3v1, id3, song, id3v1}), piece);
        EXPECT_THAT(sound.failures, IsEmpty());
        ASSERT_EQ(sound.samples.size(), 2 * once.size());
        // Only the first copy is compared sample by sample; the second is checked by its length.
        EXPECT_TRUE(std::equal(once.begin(), once.end(), sound.samples.begin()));
    }
}

TEST(MP3Framing, AFrameThatRefersToLostDataFailsAlone) {
    Bytes refers = silence;
    refers[4] = 0x10; // main data begins 32 bytes back
    const Bytes garbage(50, 7);
    // The first frame has nothing before it and fails, but its own bytes are kept, so the second
    // finds its 32 bytes.
    EXPECT_THAT(decodeAll(joined({refers, refers, silence})).failures, ElementsAre(int32_t(0x82010001)));
    const Sound sound =
        decodeAll(joined({silence, refers, silence, silence, garbage, refers, refers, refers}));
    EXPECT_THAT(sound.failures, ElementsAre(int32_t(0x82010001)));
}

TEST(MP3Framing, FlushForgetsWhatCameBefore) {
    std::mt19937 random(5);
    const Bytes stream = randomLayerIII({}, 4, random);
    Decoder decoder;
    decoder.give(stream);
    const auto first = decoder.take();
    decoder.take();
    decoder.take(100); // one frame waits
    const int32_t no = 0, yes = 1;
    // The value behind the pointer decides: with 0 the waiting third frame still comes out, with 1
    // the fourth is dropped.
    EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::flush, &no), codec_result::ok);
    EXPECT_EQ(decoder.take().result, codec_result::ok);
    EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::flush, &yes), codec_result::ok);
    EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    decoder.give(stream);
    // Equal samples show that the flush also cleared what the filter bank held from the earlier
    // frames.
    EXPECT_EQ(decoder.take().samples, first.samples);
}

TEST(MP3Framing, UnknownParametersAreRefused) {
    Decoder decoder;
    KWAudioFormat format{48000, 1, 24};
    EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::format, &format), codec_result::ok);
    EXPECT_EQ(decoder.table.GetParam(decoder.handle, codec_param::format, &format), codec_result::ok);
    // Rate and channels are taken over, but the decoder keeps to 16 bits whatever is asked for.
    EXPECT_EQ(format, (KWAudioFormat{48000, 1, 16}));
    EXPECT_EQ(decoder.table.SetParam(decoder.handle, codec_param::bitRate, &format),
              codec_result::badArgument);
    EXPECT_EQ(decoder.table.GetParam(decoder.handle, codec_param::flush, &format), codec_result::badArgument);
}

} // namespace
} // namespace tonvale::mp3::test
