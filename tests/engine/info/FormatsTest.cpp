#include "OpenedSource.h"
#include "SampleFiles.h"

#include <algorithm>
#include <map>

namespace tonvale {
namespace {

struct Format {
    const char* name;
    const char* arguments;
    uint32_t codec;
    int64_t runUp = 0; // sample frames, at least this many ahead of the wanted one
    uint32_t skipped = 0;
    int64_t total = 0;
    bool exactDuration = true;
};

void PrintTo(const Format& format, std::ostream* out) {
    *out << format.name;
}

class Formats : public testing::TestWithParam<Format> {};

INSTANTIATE_TEST_SUITE_P(
    All, Formats,
    testing::Values(Format{"pcm.wav", "", fourCC("#WMA")},
                    Format{"pcm24.wav", "-c:a pcm_s24le", fourCC("#WMA")},
                    Format{"pcm8.wav", "-c:a pcm_u8", fourCC("#WMA")},
                    Format{"float.wav", "-c:a pcm_f32le", fourCC("#WMA")},
                    Format{"constant.mp3", "-b:a 128k", fourCC(" MP3"), 1152, 1105, 441000},
                    Format{"variable.mp3", "-q:a 4", fourCC(" MP3"), 1152, 1105, 441000},
                    Format{"bare.mp3", "-b:a 128k -write_xing 0 -id3v2_version 0", fourCC(" MP3"), 1152},
                    Format{"aac.m4a", "-c:a aac", fourCC(" AAC"), 1024, 1024, 441000},
                    Format{"alac.m4a", "-c:a alac", fourCC("ALAC")},
                    Format{"lossless.flac", "", fourCC("FLAC")},
                    Format{"lossless24.flac", "-sample_fmt s32", fourCC("FLAC")},
                    Format{"stream.aac", "-c:a aac", fourCC(" AAC"), 1024, 0, 0, false},
                    Format{"flash.flv", "-c:a aac", fourCC(" AAC"), 1024},
                    Format{"stream.ts", "-c:a aac", fourCC(" AAC"), 1024},
                    Format{"surround.dts", "-c:a dca -strict -2 -ar 48000", fourCC(" DTS"), 512}),
    [](const auto& info) {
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
        if (audio.codec != fourCC("#WMA")) {
            if (frame.firstSample >= sample)
                sound[frame.firstSample] = frame.data;
            continue;
        }
        const int64_t dropped = std::max<int64_t>(0, sample - frame.firstSample) * int64_t(bytesPerFrame);
        if (dropped < int64_t(frame.data.size()))
            sound[sample].insert(sound[sample].end(), frame.data.begin() + dropped, frame.data.end());
    }
    return sound;
}

TEST_P(Formats, TellWhatTheFileHolds) {
    const auto source = openSource(test::soundFile(GetParam().name, GetParam().arguments));
    ASSERT_TRUE(source);
    const AudioStream& audio = source->audio();
    EXPECT_EQ(audio.codec, GetParam().codec);
    EXPECT_EQ(audio.format.channels, 2u);
    EXPECT_EQ(audio.skipFrames, GetParam().skipped);
    EXPECT_EQ(audio.totalFrames, GetParam().total);
    EXPECT_NEAR(double(audio.durationMs), 10'000, GetParam().exactDuration ? 40 : 1000);
}

TEST_P(Formats, SeekAndReadEqualsReadingThrough) {
    const auto source = openSource(test::soundFile(GetParam().name, GetParam().arguments));
    ASSERT_TRUE(source);
    const std::vector<MediaFrame> all = readToEnd(*source);
    ASSERT_GT(all.size(), 10u);
    const AudioStream& audio = source->audio();

    for (const int64_t timeMs : {5000, 0, 9900, 1, 2345, 7001, 26}) {
        SCOPED_TRACE(timeMs);
        ASSERT_EQ(source->seek(timeMs), 0);
        const std::vector<MediaFrame> rest = readToEnd(*source);
        ASSERT_FALSE(rest.empty());

        const int64_t wanted = timeMs * audio.format.sampleRate / 1000 + audio.skipFrames;
        EXPECT_LE(rest.front().firstSample, std::max<int64_t>(0, wanted - GetParam().runUp));
        EXPECT_GE(rest.front().firstSample, wanted - 3 * 44100);

        // The same bytes at the same moments, however PCM was cut into frames.
        EXPECT_TRUE(soundFrom(all, rest.front().firstSample, audio) ==
                    soundFrom(rest, rest.front().firstSample, audio));
    }
}

} // namespace
} // namespace tonvale
