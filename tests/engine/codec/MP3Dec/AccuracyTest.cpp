/*
 * Measures how close the MP3 decoder comes to other decoders and to reference sound. Random Layer
 * III streams from LayerIIIWriter reach combinations that encoders rarely choose, while songs
 * encoded by ffmpeg add Layer II, low rates and clipping. Each stream goes through decodeAll in
 * pieces, and the result must have the oracle's length before the samples are compared. Two
 * further tests check the Layer II checksum and that the plain and the chosen filter bank agree
 * bit for bit.
 */
#include "Crc16.h"
#include "Decoding.h"
#include "FilterBank.h"
#include "LayerIIIWriter.h"
#include "SampleFiles.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <memory>

namespace tonvale::mp3::test {
namespace {

using ::testing::IsEmpty;

// Every rate, stereo mode, block type, code table and scale factor.
TEST(MP3Accuracy, RandomLayerIIIStreamsSoundLikeTheOracles) {
    std::vector<StreamKind> kinds;
    for (int version = 0; version < 3; ++version) {
        for (int rate = 0; rate < 3; ++rate) {
            // For each version and rate: joint stereo with mid/side coding and block type 0, 1 or
            // 2; intensity stereo with short blocks; and mono with block type 3, 2 or 1.
            kinds.push_back({version, rate, 1, 2, rate, false});
            kinds.push_back({version, rate, 1, 1, 2, rate == 0});
            kinds.push_back({version, rate, 3, 0, 3 - rate, rate == 2});
        }
    }
    // Mode extension 3 has mid/side and intensity coding together.
    kinds.push_back({0, 0, 1, 3, 0, false});
    kinds.push_back({1, 0, 1, 3, 0, false});
    kinds.push_back({0, 0, 0, 0, 2, true});
    // One generator with a fixed seed runs through all the streams, so a change to one kind also
    // changes the streams after it.
    std::mt19937 random(1);
    for (const StreamKind& kind : kinds) {
        SCOPED_TRACE(::testing::Message() << "version " << kind.version << " rate " << kind.sampleRateBits
                                          << " mode " << kind.mode << "/" << kind.modeExtension << " blocks "
                                          << kind.blockType << (kind.mixed ? " mixed" : ""));
        // Each oracle leaves something out: ffmpeg the right bands of 24 kHz, mpg123 rare mixed blocks.
        const Oracle oracle = kind.version == 1 && kind.sampleRateBits == 1 ? Oracle::mpg123 : Oracle::ffmpeg;
        const Bytes stream = randomLayerIII(kind, 20, random);
        const std::string path = (::test::scratchFolder() / "random.mp3").string();
        ::test::writeFile(path, {stream.begin(), stream.end()});
        // Pieces of 1000 bytes don't match the frame lengths, 1044 bytes at 44100 Hz for one, so
        // frames are cut at ever new places.
        const Sound sound = decodeAll(stream, 1000);
        const auto expected = decodeWithOracle(path, oracle);
        EXPECT_THAT(sound.failures, IsEmpty());
        ASSERT_EQ(sound.samples.size(), expected.size());
        const Difference found = difference(sound.samples, expected);
        // Both sides are whole 16-bit values. While none differs by more than 1, the mean square
        // is the share of samples that differ, and 0.2887 squared is 1/12: fewer than one sample
        // in twelve may be off.
        EXPECT_LT(found.rms, fullAccuracy);
        EXPECT_LE(found.largest, 1);
    }
}

TEST(MP3Accuracy, EncodedSongsSoundLikeTheOracle) {
    // Without -write_xing 0 the MP3 files would open with an information frame, which one decoder
    // may play and another skip, and the lengths could differ.
    const std::pair<const char*, const char*> songs[] = {
        {"joint.mp3", "-write_xing 0 -b:a 128k"},
        {"loud.mp3", "-af volume=21dB -write_xing 0 -b:a 320k"},
        {"24k.mp3", "-write_xing 0 -ar 24000 -ac 1 -b:a 64k"},
        {"8k.mp3", "-write_xing 0 -ar 8000 -ac 1 -b:a 16k"},
        {"low.mp2", "-ar 32000 -ac 1 -b:a 48k"},
        {"high.mp2", "-ar 48000 -b:a 256k"},
        {"22k.mp2", "-ar 22050 -b:a 64k"},
    };
    for (const auto& [name, arguments] : songs) {
        SCOPED_TRACE(name);
        const std::string path = ::test::soundFile(name, arguments, 3);
        const Sound sound = decodeAll(readBytes(path), 4096);
        EXPECT_THAT(sound.failures, IsEmpty());
        const auto expected = decodeWithOracle(path, Oracle::mpg123);
        ASSERT_EQ(sound.samples.size(), expected.size());
        const Difference found = difference(sound.samples, expected);
        EXPECT_LT(found.rms, fullAccuracy);
        EXPECT_LE(found.largest, 1);
    }
}

// Public-domain streams with their reference sound, NAME.bit and NAME.pcm.
TEST(MP3Accuracy, ReferenceStreams) {
    const char* folder = std::getenv("TONVALE_TEST_STREAMS");
    if (!folder)
        GTEST_SKIP() << "TONVALE_TEST_STREAMS names no folder with reference streams";
    int streams = 0;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        // A copy, because replace_extension below changes it. The stream has to be read before
        // that.
        auto path = entry.path();
        if (path.extension() != ".bit")
            continue;
        SCOPED_TRACE(path.filename());
        ++streams;
        const auto samples = decodeAll(readBytes(path.string()), 2000).samples;
        const auto expected = asSamples(readBytes(path.replace_extension(".pcm")));
        // Some references go on with what the filter bank still holds, others end a frame earlier.
        EXPECT_GE(samples.size() + 2 * 1152 * 16, expected.size());
        // A decoder that stops early would otherwise be judged by a short beginning alone.
        ASSERT_GT(samples.size(), expected.size() / 2);
        const Difference found = difference(samples, expected);
        EXPECT_LT(found.rms, fullAccuracy);
        EXPECT_LE(found.largest, 1);
    }
    // A folder without any .bit file must not count as a pass.
    EXPECT_GT(streams, 0);
}

TEST(MP3Accuracy, LayerIIChecksItsCrc) {
    const uint8_t header[] = {0x90, 0x00};
    // The checksum covers the last two header bytes, skips its own two, and goes on with the side
    // data. This value is therefore the start for the second call.
    EXPECT_EQ(crc16(header, 16), 0xe007);

    // The lowest bit of 0xfc is clear, which says that a checksum follows the header. The length
    // is 144 * 160000 / 44100 = 522 bytes.
    Bytes frame{0xff, 0xfc, 0x90, 0x00}; // 160 kbit/s
    frame.resize(522);
    // Nothing allocated: 88 bits a channel, and no selection bits.
    const uint16_t crc = crc16(&frame[6], 176, 0xe007);
    frame[4] = static_cast<uint8_t>(crc >> 8);
    frame[5] = static_cast<uint8_t>(crc);
    Bytes stream = frame;
    stream.insert(stream.end(), frame.begin(), frame.end());
    stream.insert(stream.end(), frame.begin(), frame.end());
    EXPECT_THAT(decodeAll(stream).failures, IsEmpty());
    // Byte 10 of the second frame lies within the 22 bytes (176 bits) of allocation that the
    // checksum covers. Only this frame is lost; the two around it still give 2304 samples each.
    stream[522 + 10] ^= 0x20;
    const Sound sound = decodeAll(stream);
    EXPECT_THAT(sound.failures, ::testing::ElementsAre(int32_t(0x82010001)));
    EXPECT_EQ(sound.samples.size(), 2 * 2304);
}

// The vector code and the plain code are one template; whichever runs, the sound is the same.
TEST(MP3Accuracy, AllFilterBanksGiveTheSameBits) {
    std::mt19937 random(2);
    // Overlap and history carry over from round to round, so each bank needs a state of its own,
    // and a difference in one round would also affect later ones.
    struct State {
        Overlap overlap;
        PolyphaseHistory history;
        SubbandFrame frame;
        Spectrum spectrum;
        std::vector<uint8_t> pcm = std::vector<uint8_t>(4608);
    };
    const auto plain = std::make_unique<State>(), fast = std::make_unique<State>();
    for (int round = 0; round < 200; ++round) {
        const GranuleShape shape{static_cast<BlockType>(random() % 4), random() % 4 == 0,
                                 static_cast<int>(random() % (bandCount + 1))};
        // Mostly ordinary levels, sometimes beyond all bounds.
        const int32_t level = round % 10 ? lineLimit / 32 : lineLimit;
        Spectrum lines;
        for (auto& row : lines.line) {
            for (int band = 0; band < shape.bands; ++band)
                row[band] = static_cast<int32_t>(random() % (2 * static_cast<uint32_t>(level))) - level;
        }
        const auto run = [&](const FilterBank& bank, State& state) {
            // Each bank starts from its own copy of the lines, so nothing the first does to its
            // spectrum reaches the second.
            state.spectrum = lines;
            state.frame.slots = linesPerBand;
            bank.hybrid(state.spectrum, shape, state.overlap, &state.frame.sample[round % 2][0][0]);
            bank.polyphase(state.frame, state.history, 1 + round / 100, state.pcm.data());
        };
        run(plainFilterBank, *plain);
        run(filterBank(), *fast);
        ASSERT_EQ(plain->pcm, fast->pcm) << "round " << round;
    }
}

} // namespace
} // namespace tonvale::mp3::test
