/*
 * Checks an H.264 decoder through its C function table: against ffmpeg's raw pictures, in its
 * answers to odd calls, and with damaged input. The Decoder helper opens a handle, sets the thread
 * count, takes the configuration, then gives one stored frame at a time and drains the pictures
 * before the next. Pictures are appended as tightly packed yuv420p, so a whole film can be
 * compared with the oracle's file byte by byte.
 */
#include "CodecDriver.h"
#include "FuzzDecoder.h"
#include "SampleFiles.h"

#include <gtest/gtest.h>

namespace tonvale::test {
namespace {

using namespace codec_result;

constexpr int width = 160, height = 120;

std::string film() {
    return ::test::soundFile(
        "film.mp4", "-f lavfi -i testsrc=s=160x120:r=25:d=2 -pix_fmt yuv420p -c:v libx264 -c:a aac", 2);
}

// Owns one open decoder handle and closes it at the end; copying is deleted because two owners
// would close the same handle.
class Decoder {
public:
    explicit Decoder(int32_t threads) {
        kwGetH264DecAPI(&table);
        table.Open(&handle);
        table.SetParam(handle, video_param::threadCount, &threads);
    }
    ~Decoder() { table.Close(handle); }
    Decoder(const Decoder&) = delete;

    void configure(const Bytes& bytes) {
        const KWVideoConfiguration value{bytes.data(), static_cast<int32_t>(bytes.size())};
        EXPECT_EQ(table.SetParam(handle, video_param::configuration, &value), ok);
    }

    // The pictures that come out with this input, one behind the other.
    void decode(const MediaFrame& frame, Bytes& pictures) {
        Bytes bytes(frame.data.begin(), frame.data.end());
        KWBuffer input{static_cast<int32_t>(bytes.size()), bytes.data(), frame.timeMs};
        table.SetInputData(handle, &input);
        KWVideoBuffer picture;
        KWVideoFormat format;
        // One input may yield no picture or several, so the loop runs until Process answers
        // anything but ok.
        while (table.Process(handle, &picture, &format) == ok) {
            times.push_back(picture.time);
            for (int plane = 0; plane < 3; ++plane) {
                // The two chroma planes have half the size, rounded up: 160 by 120 gives 80 by 60,
                // and a height of 121 would give 61 lines.
                const int shift = plane > 0;
                for (int line = 0; line < (format.height + shift) >> shift; ++line) {
                    // Lines are copied one by one because a stride may be wider than the picture,
                    // and the padding must not get into the comparison.
                    const uint8_t* start = picture.planes[plane] + line * picture.strides[plane];
                    pictures.insert(pictures.end(), start, start + ((format.width + shift) >> shift));
                }
            }
        }
    }

    KWVideoCodecAPI table;
    void* handle = nullptr;
    std::vector<int64_t> times;
};

TEST(H264, GivesThePicturesOfAFilm) {
    const Stream stream = readStream(film());
    const Bytes expected = decodeWithOracle(film(), "-map 0:v -f rawvideo -pix_fmt yuv420p");
    // 160 * 120 * 3 / 2 is 28,800 bytes, and two seconds at 25 pictures each make 50 pictures.
    constexpr size_t pictureSize = width * height * 3 / 2;
    ASSERT_EQ(expected.size(), 50 * pictureSize);
    for (const int32_t threads : {1, 4}) {
        SCOPED_TRACE(threads);
        Decoder decoder(threads);
        decoder.configure(stream.source->video()->configuration);
        Bytes pictures;
        for (const MediaFrame& frame : stream.frames) {
            if (frame.kind == MediaFrame::Kind::video)
                decoder.decode(frame, pictures);
        }
        decoder.decode({}, pictures); // the end
        EXPECT_TRUE(pictures == expected);
        // Pictures must come out in display order, 1000 / 25 = 40 ms apart.
        for (size_t i = 1; i < decoder.times.size(); ++i)
            EXPECT_EQ(decoder.times[i] - decoder.times[i - 1], 40);
    }
}

TEST(H264, AnswersByTheTable) {
    EXPECT_EQ(kwGetH264DecAPI(nullptr), badArgument);
    Decoder decoder(4);
    KWVideoBuffer picture;
    KWVideoFormat format;
    int32_t value = 1;
    const auto& table = decoder.table;
    // The order counts: Process answers cannotOpen here, before any input, but needMoreInput after
    // the empty buffer below.
    EXPECT_EQ(table.Process(decoder.handle, &picture, &format), cannotOpen);
    EXPECT_EQ(table.GetParam(decoder.handle, video_param::threadCount, &value), badArgument);
    EXPECT_EQ(table.SetParam(decoder.handle, video_param::loopFilter, &value), ok);
    EXPECT_EQ(table.SetParam(decoder.handle, 1, &value), badArgument);
    KWBuffer nothing;
    EXPECT_EQ(table.SetInputData(decoder.handle, &nothing), needMoreInput);
    EXPECT_EQ(table.Process(decoder.handle, &picture, &format), needMoreInput);
    EXPECT_EQ(table.SetParam(decoder.handle, video_param::flush, nullptr), ok);
}

TEST(H264, OutlivesDamage) {
    const Stream stream = readStream(film());
    std::mt19937 random(7);
    Bytes pictures;
    // Even rounds use four threads and odd ones a single thread; rounds 0, 3, 6 and 9 damage the
    // configuration, so both thread counts meet it. Even then configure expects ok.
    for (int round = 0; round < 10; ++round) {
        Decoder decoder(round % 2 ? 1 : 4);
        decoder.configure(round % 3 ? stream.source->video()->configuration
                                    : fuzz::damaged(stream.source->video()->configuration, random));
        // Taken by value, so that damage does not carry over into the next round.
        for (MediaFrame frame : stream.frames) {
            if (frame.kind != MediaFrame::Kind::video)
                continue;
            if (random() % 4 == 0)
                frame.data = fuzz::damaged(frame.data, random);
            decoder.decode(frame, pictures);
        }
    }
    // The pictures of all rounds are gathered, so a round may give none.
    EXPECT_GT(pictures.size(), 0U);
}

} // namespace
} // namespace tonvale::test
