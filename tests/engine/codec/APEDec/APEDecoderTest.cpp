/*
 * Compares the APE decoder's output with sound computed here. sourceSample gives the value that
 * went into a song at a block and channel, sound turns these values into the 16-bit bytes the
 * decoder must deliver, and CodecDriver feeds frames and collects output. The tests cover whole
 * songs, a jump to the last frame after a flush, an output that is too small, and damaged frames.
 */
#include "CodecDriver.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

constexpr auto getter = kwGetAPEDecAPI;
constexpr int frameBlocks = 73728, lastBlocks = 8272;

// The songs' sound, from which the package libjmac-java made them. They have
// two frames; but for the 16-bit one the first is silent.
int32_t sourceSample(int block, int channel, int bits) {
    int64_t x = block % 20000;
    // Every 20000 blocks begin with 2000 blocks of sound. The last frame starts at block 73728,
    // where x is 13728, so its sound is the burst from block 80000 up to the end at 82000.
    if (x >= 2000 || (bits != 16 && block < frameBlocks))
        return 0;
    // The square makes the pitch rise, and the divisor makes it rise differently in each channel,
    // so that swapped channels would show.
    x = x * x / (channel == 0 ? 300 : 500) % 4096;
    const int triangle = static_cast<int>(x < 2048 ? x : 4095 - x) - 1024;
    if (bits == 24)
        return triangle * 2048 + (block * 7 + channel) % 256;
    return bits == 16 ? triangle * 8 + channel : triangle >> 4;
}

Bytes sound(int bits, int channels) {
    Bytes bytes;
    for (int block = 0; block < frameBlocks + lastBlocks; ++block) {
        for (int channel = 0; channel < channels; ++channel) {
            const int32_t sample = sourceSample(block, channel, bits);
            // Every depth is delivered as 16 bits: 24-bit samples lose their low byte (-2097152
            // becomes -8192), 8-bit ones are scaled up (-64 becomes -16384).
            const int delivered = bits == 24 ? sample >> 8 : bits == 8 ? sample * 256 : sample;
            bytes.push_back(static_cast<uint8_t>(delivered));
            bytes.push_back(static_cast<uint8_t>(delivered >> 8));
        }
    }
    return bytes;
}

TEST(APE, GivesTheSourceIn16Bits) {
    struct Case {
        const char* name;
        int bits;
        int channels;
    };
    for (const Case& c :
         {Case{"stereo16.ape", 16, 2}, Case{"stereo24.ape", 24, 2}, Case{"mono8.ape", 8, 1}}) {
        SCOPED_TRACE(c.name);
        const Stream stream = readStream(std::string(APE_SONGS) + c.name);
        CodecDriver decoder(getter, stream.audio());
        EXPECT_EQ(decoder.format(), (KWAudioFormat{44100, static_cast<uint32_t>(c.channels), 16}));
        const Bytes expected = sound(c.bits, c.channels);
        EXPECT_TRUE(decoder.decode(stream.frames) == expected);
        EXPECT_TRUE(decoder.failures.empty());

        // Placed by its time, the last frame has its own length.
        decoder.flush();
        EXPECT_TRUE(decoder.decode({stream.frames[1]}) ==
                    Bytes(expected.end() - lastBlocks * 2 * c.channels, expected.end()));
    }
}

TEST(APE, KeepsAChunkForWhichThereIsNoRoom) {
    const Stream stream = readStream(APE_SONGS "stereo16.ape");
    CodecDriver decoder(getter, stream.audio());
    decoder.give(stream.frames[0]);
    // The refused call must not use up the chunk: the second call gets the same first 4096 bytes,
    // which are 1024 stereo blocks.
    const Output full = decoder.take(4096), more = decoder.take(4097);
    EXPECT_EQ(full.result, codec_result::outputTooSmall); // as if it were one byte short
    EXPECT_EQ(more.result, 0);
    EXPECT_EQ(more.format, (KWAudioFormat{44100, 2, 16}));
    const Bytes expected = sound(16, 2);
    EXPECT_TRUE(more.sound == Bytes(expected.begin(), expected.begin() + 4096));
}

TEST(APE, TellsOfADamagedFrameAndDecodesTheNext) {
    const Stream stream = readStream(APE_SONGS "stereo16.ape");
    const Bytes expected = sound(16, 2);
    int crcErrors = 0;
    for (const size_t place : {size_t{2}, size_t{100}, size_t{20000}, stream.frames[0].data.size() - 8}) {
        SCOPED_TRACE(place);
        CodecDriver decoder(getter, stream.audio());
        MediaFrame damaged = stream.frames[0];
        damaged.data[place] ^= 16;
        EXPECT_LT(decoder.decode({damaged}).size(), frameBlocks * 4U);
        // Not every place has to end in a checksum error, so the cases that report exactly that
        // one failure are counted, and one is enough.
        crcErrors += decoder.failures == std::vector{codec_result::crcError};
        EXPECT_TRUE(decoder.decode({stream.frames[1]}) ==
                    Bytes(expected.end() - lastBlocks * 4, expected.end()));
    }
    EXPECT_GT(crcErrors, 0);
}

TEST(APE, OutlivesDamage) {
    EXPECT_GT(driveDamaged(getter, readStream(APE_SONGS "stereo16.ape"), 10), 200);
    EXPECT_GT(driveDamaged(getter, readStream(APE_SONGS "stereo24.ape"), 10), 200);
}

} // namespace
} // namespace tonvale::test
