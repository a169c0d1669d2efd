/*
 * Opens files of many kinds and checks what the source tells of them, and that reading after a
 * seek gives the same bytes as reading through. One table drives the parameterised tests: a row
 * says how its file is made and what the opened source must report. soundFrom brings two readings
 * into a form that can be compared, whatever the frames they were cut into. Single tests cover
 * codec headers, pictures beside the sound, and playlists, which need a server.
 */
#include "FileServer.h"
#include "MadeFiles.h"
#include "OpenedSource.h"
#include "SampleFiles.h"

#include <algorithm>
#include <map>
#include <ranges>

namespace tonvale {
namespace {

// A row of the table: how to get the file, and what an opened source must say of it. Fields left
// out mean no run-up, nothing to skip and an unknown total.
struct Format {
    const char* name;
    const char* arguments;
    uint32_t codec;
    int64_t runUp = 0; // sample frames, at least this many ahead of the wanted one
    // Sample frames at the start that aren't part of the song, as the encoder's delay.
    uint32_t skipped = 0;
    // 0 where the source can't name an exact number of sample frames.
    int64_t total = 0;
    std::string (*make)() = nullptr; // in place of ffmpeg

    // With a maker set, name only labels the test and arguments isn't used.
    std::string path() const { return make ? make() : test::soundFile(name, arguments); }
};

// GoogleTest finds this by the type of its argument, so it must stay in the namespace of Format.
// Without it a failure would print the row as raw bytes.
void PrintTo(const Format& format, std::ostream* out) {
    *out << format.name;
}

class Formats : public testing::TestWithParam<Format> {};

// The numbers are run-up, skipped and total. For MP3 1105 is the encoder's delay of 576 and the
// decoder's of 529. The note in noted.m4a is hexadecimal: 400 is 1024 to skip, and 6BA97 is
// 440,983, which differs by 17 from the 441,000 of aac.m4a and so shows that the note is heeded.
INSTANTIATE_TEST_SUITE_P(
    All, Formats,
    testing::Values(Format{"pcm.wav", "", audio_codec::pcm},
                    Format{"pcm24.wav", "-c:a pcm_s24le", audio_codec::pcm},
                    Format{"pcm8.wav", "-c:a pcm_u8", audio_codec::pcm},
                    Format{"float.wav", "-c:a pcm_f32le", audio_codec::pcm},
                    Format{"constant.mp3", "-b:a 128k", audio_codec::mp3, 1152, 1105, 441000},
                    Format{"variable.mp3", "-q:a 4", audio_codec::mp3, 1152, 1105, 441000},
                    Format{"barevariable.mp3", "-q:a 4 -write_xing 0", audio_codec::mp3, 1152},
                    Format{"bare.mp3", "-b:a 128k -write_xing 0 -id3v2_version 0", audio_codec::mp3, 1152},
                    Format{"aac.m4a", "-c:a aac", audio_codec::aac, 1024, 1024, 441000},
                    Format{"noted.m4a",
                           "-c:a aac -movflags use_metadata_tags -metadata "
                           "iTunSMPB=' 00000000 00000400 000002C9 000000000006BA97'",
                           audio_codec::aac, 1024, 1024, 440983},
                    Format{"alac.m4a", "-c:a alac", audio_codec::alac},
                    Format{"lossless.flac", "", audio_codec::flac},
                    Format{"lossless24.flac", "-sample_fmt s32", audio_codec::flac},
                    Format{"stream.aac", "-c:a aac", audio_codec::aac, 1024},
                    Format{"latm.aac", "-c:a aac -f latm", audio_codec::aac, 1024},
                    Format{"flash.flv", "-c:a aac", audio_codec::aac, 1024},
                    Format{"stream.ts", "-c:a aac", audio_codec::aac, 1024},
                    Format{"surround.dts", "-c:a dca -strict -2 -ar 48000", audio_codec::dts, 512},
                    Format{"windows.wma", "-c:a wmav2", audio_codec::wma, 1, 4096},
                    Format{"made.amr", "", audio_codec::amr, 160, 0, 0, makeAmr},
                    Format{"free.mp3", "", audio_codec::mp3, 1152, 0, 0, makeFreeFormat},
                    Format{"made.ape", "", audio_codec::ape, 0, 0, 0, makeApe}),
    [](const auto& info) {
        // GoogleTest takes only letters, digits and underscores in a name, so "pcm.wav" becomes
        // "pcm_wav". The results must differ from row to row.
        std::string name = info.param.name;
        std::ranges::replace(name, '.', '_');
        return name;
    });

// Each frame's bytes under its moment; for PCM one run of bytes from there on.
std::map<int64_t, std::vector<uint8_t>> soundFrom(const std::vector<MediaFrame>& frames, int64_t sample,
                                                  const AudioStream& audio) {
    std::map<int64_t, std::vector<uint8_t>> sound;
    const size_t bytesPerFrame = audio.format.channels * audio.format.bitsPerSample / 8;
    for (const MediaFrame& frame : frames) {
        if (audio.codec != audio_codec::pcm) {
            // A compressed frame can't be split, so one that starts before the wanted sample is
            // left out whole.
            if (frame.firstSample >= sample)
                sound[frame.firstSample] = frame.data;
            continue;
        }
        // With 4 bytes to a sample frame, a run that starts at 1000 loses 40 bytes when sample
        // 1010 is wanted. One that starts later loses none.
        const int64_t dropped = std::max<int64_t>(0, sample - frame.firstSample) * int64_t(bytesPerFrame);
        // A run that ends before the wanted sample adds nothing. The others are joined under one
        // key, since a seek may cut PCM at other places than reading through does.
        if (dropped < int64_t(frame.data.size()))
            sound[sample].insert(sound[sample].end(), frame.data.begin() + dropped, frame.data.end());
    }
    return sound;
}

TEST_P(Formats, TellWhatTheFileHolds) {
    const auto source = openSource(GetParam().path());
    ASSERT_TRUE(source);
    const AudioStream& audio = source->audio();
    EXPECT_EQ(audio.codec, GetParam().codec);
    EXPECT_EQ(audio.format.channels, audio.codec == audio_codec::amr ? 1u : 2u);
    EXPECT_EQ(audio.skipFrames, GetParam().skipped);
    EXPECT_EQ(audio.totalFrames, GetParam().total);
    EXPECT_NEAR(double(audio.durationMs), 10'000, 40);
}

// Of a song with band replication it may count the decoder's time, half as fast.
TEST(Mp4, DelayIsCountedAsTheFileCountsTime) {
    std::string song = test::readFile(test::soundFile("aac.m4a", "-c:a aac"));
    // The type is followed by version and flags, then the times of creation and change, 4 bytes
    // each, so the time scale stands 16 bytes behind the type's start. It was 44,100.
    song.replace(song.find("mdhd") + 16, 4, std::string("\0\0\x56\x22", 4)); // 22,050 a second
    const std::string path = (test::scratchFolder() / "half.m4a").string();
    test::writeFile(path, song);
    // 1024 units of 1/22,050 s are 2048 samples at 44,100 Hz.
    EXPECT_EQ(openSource(path)->audio().skipFrames, 2048u);
}

TEST(CodecHeaders, SayWhatTheDecodersNeed) {
    // The header is returned as a copy, as the source it belongs to is gone when the lambda ends.
    const auto headerOf = [](const std::string& path) { return openSource(path)->audio().header; };

    const auto flac = std::get<KWFlacHeader>(headerOf(test::soundFile("lossless.flac")));
    EXPECT_EQ(
        std::tuple(flac.sampleRate, flac.channels, flac.bitsPerSample, flac.totalSamples, flac.maxBlockSize),
        std::tuple(44100, 2, 24, 441000, 4608));

    const auto ape = std::get<KWApeHeader>(headerOf(makeApe()));
    // The last frame holds what ten full ones leave over: 441,000 - 10 × 42,000 = 21,000.
    EXPECT_EQ(std::tuple(ape.fileVersion, ape.compressionLevel, ape.totalFrames, ape.blocksPerFrame,
                         ape.finalFrameBlocks, ape.totalSamples, ape.bitsPerSample, ape.channels,
                         ape.sampleRate),
              std::tuple(3990, 2000, 11, 42000, 21000, 441000, 16, 2, 44100));

    const auto wma = std::get<KWWmaHeader>(headerOf(test::soundFile("windows.wma", "-c:a wmav2")));
    EXPECT_EQ(std::tuple(wma.packetSize, wma.streamNumber, wma.formatTag, wma.channels, wma.sampleRate,
                         wma.bitRate, wma.blockAlign, wma.version, wma.encoderOptions),
              std::tuple(3200, 1, 0x161, 2, 44100, 128000, 743, 2, 1));

    const auto alac = openSource(test::soundFile("alac.m4a", "-c:a alac"));
    // This is a reference into the source, so alac has to live as long as it is used.
    const auto& header = std::get<KWAlacHeader>(alac->audio().header);
    EXPECT_EQ(
        std::tuple(header.framesPerPacket, header.channelsPerFrame, header.bitsPerChannel, header.sampleRate),
        std::tuple(4096, 2, 24, 44100));
    EXPECT_EQ(alac->audio().cookie.size(), 24u);
}

// Each frame is whole behind the place where it starts in its first word.
TEST(CodecHeaders, ApeFramesStartWithinAWord) {
    const auto source = openSource(makeApe());
    const std::vector<MediaFrame> frames = readToEnd(*source);
    ASSERT_EQ(frames.size(), 11u);
    for (size_t i = 0; i < frames.size(); ++i) {
        ASSERT_LT(frames[i].firstByteOffset, 4);
        const std::string data(frames[i].data.begin() + frames[i].firstByteOffset, frames[i].data.end());
        // makeApe fills each frame with a letter of its own, 3 bytes more each time. Only the
        // start is compared, because bytes behind the frame may come along to fill its last word.
        EXPECT_TRUE(data.starts_with(std::string(9'001 + 3 * i, char('a' + i)))) << i;
    }
    // The first frame starts at byte 120 and has 9,001 bytes, so the second starts at 9,121, one
    // byte into a word. Without such a frame the offsets would go untested.
    EXPECT_NE(frames[1].firstByteOffset, 0);
}

// From a file, and over HTTP, where parsers may jump less.
TEST_P(Formats, SeekAndReadEqualsReadingThrough) {
    const std::string path = GetParam().path();
    test::FileServer server;
    server.put("/song", {test::readFile(path)});
    std::vector<MediaFrame> all;
    // The file comes first: its reading fills all, and the one over HTTP is held against it too.
    for (const std::string& address : {path, server.address("/song")}) {
        const auto source = openSource(address);
        ASSERT_TRUE(source);
        const AudioStream& audio = source->audio();
        if (all.empty())
            all = readToEnd(*source);
        ASSERT_GT(all.size(), 10u);

        // The moments go back and forth, so that a seek also has to work after the end was reached
        // and towards an earlier place.
        for (const int64_t timeMs : {5000, 0, 9900, 1, 2345, 7001, 26}) {
            SCOPED_TRACE(address + " at " + std::to_string(timeMs));
            ASSERT_EQ(source->seek(timeMs), 0);
            const std::vector<MediaFrame> rest = readToEnd(*source);
            ASSERT_FALSE(rest.empty());
            const int64_t first = rest.front().firstSample;
            // For constant.mp3 at 5000 ms this is 220,500 + 1105 = 221,605. With its run-up of
            // 1152 the first frame may start at 220,453 at the latest.
            const int64_t wanted = timeMs * audio.format.sampleRate / 1000 + audio.skipFrames;
            // Near the start there is no room for the whole run-up, and reading from 0 is enough.
            EXPECT_LE(first, std::max<int64_t>(0, wanted - GetParam().runUp));
            // A seek that simply went back to the start would pass the check above, so the first
            // frame may lie at most 44,100 samples early.
            EXPECT_GE(first, wanted - 44100);
            // Both sides begin at the frame the seek really reached, not at the wanted one.
            EXPECT_TRUE(soundFrom(all, first, audio) == soundFrom(rest, first, audio));
        }
    }
}

TEST(Video, PicturesComeInTheOrderOfTheFile) {
    // Four seconds at 25 pictures a second, with a key picture at least every 25.
    const auto source = openSource(test::soundFile(
        "film.mp4", "-f lavfi -i testsrc=size=64x48:rate=25:duration=4 -c:v libx264 -g 25 -c:a aac -shortest",
        4));
    ASSERT_TRUE(source && source->video());
    EXPECT_EQ(source->video()->codec, fourCC("H264"));
    EXPECT_EQ(source->video()->width, 64u);
    const std::vector<uint8_t> startCode{0, 0, 0, 1};
    EXPECT_TRUE(std::ranges::equal(source->video()->configuration | std::views::take(4), startCode));
    for (const int64_t timeMs : {0, 2000}) {
        ASSERT_EQ(source->seek(timeMs), 0);
        int pictures = 0;
        // Until sound arrives, pictures are measured against the moment that was sought.
        int64_t soundMs = timeMs;
        for (const MediaFrame& frame : readToEnd(*source)) {
            if (frame.kind == MediaFrame::Kind::audio) {
                soundMs = frame.timeMs;
                continue;
            }
            ++pictures;
            EXPECT_NEAR(double(frame.timeMs), double(soundMs), 1100); // a muxer's interleaving
            // A picture may begin with a start code of three bytes or of four, while the
            // configuration above must have the long form.
            EXPECT_TRUE(
                std::ranges::equal(frame.data | std::views::take(3), startCode | std::views::drop(1)) ||
                std::ranges::equal(frame.data | std::views::take(4), startCode));
        }
        // A picture lasts 40 ms, so 100 are due from the start and 50 from 2000 ms. The margin
        // leaves room for beginning at a key picture up to 25 earlier.
        EXPECT_NEAR(pictures, (4000 - timeMs) / 40, 30);
    }
    EXPECT_FALSE(openSource(test::soundFile("aac.m4a", "-c:a aac"))->video());
}

// A playlist of addresses plays over HTTP; as a file it may open nothing.
TEST(Playlists, PlayOverHttpOnly) {
    const std::string list =
        test::soundFile("list.m3u8", "-c:a aac -f hls -hls_time 3 -hls_list_size 0 -hls_playlist_type vod");
    EXPECT_EQ(openingCode(list), source_result::cannotOpen);

    test::FileServer server;
    // The playlist names its parts relative to itself, so they are served beside it under their
    // own names.
    for (const auto& entry : std::filesystem::directory_iterator(test::scratchFolder()))
        if (entry.path().filename().string().starts_with("list"))
            server.put("/" + entry.path().filename().string(), {test::readFile(entry.path())});
    const auto source = openSource(server.address("/list.m3u8"));
    ASSERT_TRUE(source);
    EXPECT_EQ(source->audio().codec, audio_codec::aac);
    EXPECT_NEAR(double(source->audio().durationMs), 10'000, 100);
    const std::vector<MediaFrame> all = readToEnd(*source);
    // 441,000 samples in frames of 1024 make 430.7 frames.
    EXPECT_NEAR(double(all.size()), 431, 2);
    ASSERT_EQ(source->seek(7000), 0);
    const std::vector<MediaFrame> rest = readToEnd(*source);
    const int64_t first = rest.front().firstSample;
    EXPECT_LT(first, 7 * 44100);
    EXPECT_TRUE(soundFrom(all, first, source->audio()) == soundFrom(rest, first, source->audio()));

    // With a part missing the song doesn't pass for whole.
    server.put("/list2.ts", {.bytes = "", .status = 404});
    // Parts are counted from 0 and last about 3 s, so the source still opens on the first one and
    // fails at the third.
    const auto broken = openSource(server.address("/list.m3u8"));
    ASSERT_TRUE(broken);
    MediaFrame frame;
    int32_t code;
    while ((code = broken->read(frame)) == 0) {
    }
    // The loop stops at any code but 0, so this tells the failure from an ordinary end.
    EXPECT_EQ(code, source_result::cannotOpen);
}

} // namespace
} // namespace tonvale
