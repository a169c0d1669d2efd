#include "Listener.h"
#include "Player.h"
#include "Recorder.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <span>

namespace {

using namespace tonvale;
using namespace std::chrono_literals;

TEST(SoundServer, PlaysExactlyTheSong) {
    const auto listener = test::Listener::make(makePulseOutput);
    // Silence first: of a stream that begins, the server's monitor misses some milliseconds.
    const std::string song = test::soundFile("late.wav", "-af 'adelay=200|200'", 2);
    test::Recorder recorder;
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    // What the server is given before it begins comes in time on any machine.
    const auto frames = test::framesOfSong(song);
    const auto beginning = std::span(frames).subspan(9000, 9000);
    const auto played = recorder.finish();
    EXPECT_NE(std::ranges::search(played, beginning).begin(), played.end());
}

TEST(SoundServer, TheMusicGoesOnWhenItsDeviceIsUnplugged) {
    ASSERT_EQ(std::system("pactl load-module module-null-sink sink_name=headset >$HOME/headset"
                          " && pactl set-default-sink headset"),
              0);
    const auto listener = test::Listener::make(makePulseOutput);
    ASSERT_TRUE(listener->prepare(test::soundFile("two.wav", "", 2)));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(300ms);
    EXPECT_EQ(std::system("pactl unload-module $(cat $HOME/headset)"), 0);
    EXPECT_TRUE(listener->waitFor(player_message::completed));
    EXPECT_TRUE(listener->events.empty());
}

TEST(SoundServer, ListsTheApplication) {
    setApplication("雨天 Player", "weather-showers");
    const auto listener = test::Listener::make(makePulseOutput);
    ASSERT_TRUE(listener->prepare(test::soundFile("two.wav", "", 2)));
    EXPECT_EQ(std::system("pactl list sink-inputs >$HOME/list && grep -q 'name = \"雨天 Player\"' $HOME/list"
                          " && grep -q 'icon_name = \"weather-showers\"' $HOME/list"),
              0);
}

TEST(SoundServer, WithoutOnePlayingFails) {
    const auto listener = test::Listener::make(makePulseOutput);
    const std::string server = getenv("PULSE_SERVER");
    setenv("PULSE_SERVER", "unix:/nowhere", 1);
    listener->player->playWithUrl(test::soundFile("two.wav", "", 2), 1);
    EXPECT_EQ(listener->waitFor(player_message::error).value().iError0, noSoundDevice);
    EXPECT_TRUE(listener->waitFor(player_message::stopped));
    setenv("PULSE_SERVER", server.c_str(), 1);
    EXPECT_TRUE(listener->prepare(test::soundFile("two.wav", "", 2))); // it is back
}

} // namespace
