#include "SampleFiles.h"

#include "tonvale/KWMediaPlayerProxy.h"

#include <dlfcn.h>
#include <filesystem>
#include <fstream>
#include <future>
#include <gtest/gtest.h>

namespace {

using namespace tonvale;

struct FirstEvent : KWMediaPlayerEventChangedProtocol {
    void mediaPlayerEventChanged(const KWMsgObject& event) override {
        if (!std::exchange(told, true))
            message.set_value(event.iMsg);
    }
    std::promise<int32_t> message;
    bool told = false;
};

TEST(LateMedia, DecodersCanBeLoadedBeforeTheFirstSong) {
    const auto isLoaded = [] { return dlopen("libtonvale-media.so", RTLD_NOW | RTLD_NOLOAD) != nullptr; };
    EXPECT_FALSE(isLoaded());
    loadDecoders();
    EXPECT_TRUE(isLoaded());
}

TEST(LateMedia, EveryDecoderIsFoundWhenTheFirstSongsAreOpened) {
    struct Case {
        const char* name;
        const char* arguments;
    };
    for (const Case& c : {Case{"song.wav", ""}, Case{"song.mp3", ""}, Case{"song.flac", ""},
                          Case{"aac.m4a", "-c:a aac"}, Case{"alac.m4a", "-c:a alac"},
                          Case{"song.dts", "-c:a dca -strict -2"}, Case{"song.wma", "-c:a wmav2"}}) {
        const auto event = std::make_shared<FirstEvent>();
        KWMediaPlayerProxy player;
        player.setPlayerDelegate(event);
        player.playWithUrl(test::soundFile(c.name, c.arguments, 1), 1);
        EXPECT_EQ(event->message.get_future().get(), player_message::prepared) << c.name;
    }
}

TEST(LateMedia, TellsTheLengthAlsoWhereNothingButTheFramesDoes) {
    const std::string amr = test::scratchFolder() / "long.amr";
    std::string frames = "#!AMR\n";
    for (int i = 0; i < 150; ++i) // of 20 ms
        frames += '\x3c' + std::string(31, '\0');
    test::writeFile(amr, frames);
    for (const std::string& file : {test::soundFile("long.aac", "-c:a aac", 3), amr}) {
        const MediaTime length = soundLength(file);
        EXPECT_NEAR(double(length.value) / length.timescale, 3, 0.1) << file;
    }
    EXPECT_EQ(soundLength("/nowhere.aac").value, 0);
}

TEST(LateMedia, TellsSongsFromWhatOnlyHasTheirName) {
    EXPECT_TRUE(hasSound(test::soundFile("song.mp3", "", 1)));
    std::string page = "<!DOCTYPE html><html><body><form action=\"/login\">登录";
    for (int i = 0; i < 2000; ++i)
        page += "<p>请先登录以使用网络</p>\n";
    const std::string name = std::filesystem::temp_directory_path() / ("page-" + std::to_string(getpid()));
    for (const char* const format : {".mp3", ".flac", ".m4a", ".aac", ".wav"}) {
        const std::string file = name + format;
        for (const std::string& content : {std::string(), std::string("OK"), page}) {
            std::ofstream(file) << content;
            EXPECT_FALSE(hasSound(file)) << format << ' ' << content.size();
        }
        std::filesystem::remove(file);
    }
}

} // namespace
