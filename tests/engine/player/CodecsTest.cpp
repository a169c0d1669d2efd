#include "AmrTone.h"
#include "CodecDriver.h"
#include "Listener.h"
#include "Player.h"
#include "SampleFiles.h"

#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>

namespace {

using namespace tonvale;
using ::test::Listener;

constexpr size_t second = 44100 * 2;

std::vector<int16_t> decodeWithOracle(const std::string& path) {
    const auto bytes = tonvale::test::decodeWithOracle(path, "-ac 2 -f s16le");
    std::vector<int16_t> samples(bytes.size() / 2);
    std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
    return samples;
}

// How many sample frames from `place` in the song the heard sound lies: a place found within 10 ms.
int shortestDistance(const std::vector<int16_t>& heard, const std::vector<int16_t>& song, size_t place) {
    for (int distance = 0; distance < 441; ++distance) {
        for (const int offset : {-2 * distance, 2 * distance}) {
            if (std::equal(heard.begin(), heard.begin() + second / 2,
                           song.begin() + ptrdiff_t(place) + offset))
                return distance;
        }
    }
    return 441;
}

std::vector<int16_t> play(Listener& listener, const std::string& song) {
    listener.device->speed = 50;
    listener.device->patient = true;
    if (!listener.prepare(song))
        return {};
    listener.player->start();
    EXPECT_TRUE(listener.waitFor(player_message::completed));
    return listener.device->captured();
}

// To the last sample as ffmpeg decodes them, and after a seek what lies there.
TEST(Codecs, PlayThroughTheFacade) {
    struct Case {
        const char* name;
        const char* arguments;
        int seekTolerance = 0; // sample frames; some containers tell time in milliseconds or not at all
    };
    for (const Case& c :
         {Case{"16.flac", "-sample_fmt s16"}, Case{"24.flac", "-sample_fmt s32"},
          Case{"16.m4a", "-c:a alac -sample_fmt s16p"}, Case{"24.m4a", "-c:a alac -sample_fmt s32p"},
          Case{"song.dts", "-c:a dca -strict -2 -b:a 1411k", 120},
          Case{"surround.dts", "-c:a dca -strict -2 -ac 6 -b:a 1411k", 120},
          Case{"1.wma", "-c:a wmav1 -b:a 128k", 44}, Case{"2.wma", "-c:a wmav2 -b:a 128k", 44}}) {
        SCOPED_TRACE(c.name);
        const std::string song = ::test::soundFile(c.name, c.arguments, 5);
        const auto expected = decodeWithOracle(song);
        const auto listener = Listener::make();
        const auto heard = play(*listener, song);
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_TRUE(std::equal(expected.begin(), expected.end(), heard.begin()));

        listener->player->setPosition({3000});
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        const auto later = listener->device->captured();
        ASSERT_GT(later.size(), second);
        EXPECT_LE(shortestDistance(later, expected, 3 * second), c.seekTolerance);
    }
}

// Rounding apart, as ffmpeg decodes them.
TEST(Codecs, PlayAacInLatm) {
    for (const auto& [name, arguments] : {std::pair{"played.aac", "-c:a aac -aac_pns 0 -f latm"},
                                          {"played.ts", "-c:a aac -aac_pns 0 -mpegts_flags latm"}}) {
        SCOPED_TRACE(name);
        const std::string song = ::test::soundFile(name, arguments, 5);
        const auto expected = decodeWithOracle(song);
        const auto listener = Listener::make();
        const auto heard = play(*listener, song);
        ASSERT_GE(heard.size(), expected.size());
        int farthest = 0;
        for (size_t i = 0; i < expected.size(); ++i)
            farthest = std::max(farthest, std::abs(heard[i] - expected[i]));
        EXPECT_LE(farthest, 1);
    }
}

TEST(Codecs, PlayApe) {
    for (const char* name : {"stereo16.ape", "stereo24.ape"}) {
        SCOPED_TRACE(name);
        const std::string song = ::test::scratchFolder() / name;
        ::test::writeFile(song, ::test::readFile(std::string(APE_SONGS) + name));
        const auto expected = decodeWithOracle(song);
        const auto listener = Listener::make();
        const auto heard = play(*listener, song);
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_TRUE(std::equal(expected.begin(), expected.end(), heard.begin()));

        listener->player->setPosition({1700}); // into the second frame, just before it sounds
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        const auto later = listener->device->captured();
        EXPECT_TRUE(std::equal(expected.begin() + 1700 * 441 / 10 * 2, expected.end(), later.begin()));
    }
}

TEST(Codecs, ShowAFilmsPictures) {
    const std::string film = ::test::soundFile(
        "film.mp4", "-f lavfi -i testsrc=s=160x120:r=25:d=1 -pix_fmt yuv420p -c:v libx264 -c:a aac", 1);
    std::vector<int64_t> times;
    std::mutex mutex;
    playerSetup().showPicture = [&](const KWVideoBuffer& picture, const KWVideoFormat& format) {
        EXPECT_EQ(format.width, 160);
        EXPECT_EQ(format.height, 120);
        EXPECT_GE(picture.strides[0], 160);
        std::lock_guard lock(mutex);
        times.push_back(picture.time);
    };
    const auto listener = Listener::make();
    ASSERT_TRUE(listener->prepare(film));
    listener->player->start();
    EXPECT_TRUE(listener->waitFor(player_message::completed));
    listener->player.reset();
    playerSetup().showPicture = {};
    EXPECT_GT(times.size(), 5U); // a busy machine leaves some out
    EXPECT_TRUE(std::ranges::is_sorted(times));
}

TEST(Codecs, PlayAmr) {
    std::string file = "#!AMR\n";
    for (const auto& frame : tonvale::test::amrTone(7, 100))
        file.append(frame.begin(), frame.end());
    const std::string song = ::test::scratchFolder() / "tone.amr";
    ::test::writeFile(song, file);
    const auto listener = Listener::make();
    const auto heard = play(*listener, song);
    EXPECT_EQ(listener->device->sampleRate, 8000U);
    constexpr size_t whole = 100 * 160 * 2;
    ASSERT_GE(heard.size(), whole);
    int crossings = 0; // two each period of the tone, in each channel
    for (size_t i = 2; i < whole; i += 2)
        crossings += (heard[i] < 0) != (heard[i - 2] < 0);
    EXPECT_NEAR(crossings, 2 * 400 * 2, 10);
}

} // namespace
