#include "Listener.h"
#include "Player.h"
#include "Recorder.h"
#include "SampleFiles.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <algorithm>
#include <atomic>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <pulse/stream.h>
#include <pulse/timeval.h>
#include <span>

static std::atomic<bool> serverMisleads = false;

// In place of the library's: its clock may stand like this for good once a stream was paused.
int pa_stream_get_latency(pa_stream*, pa_usec_t* latency, int*) {
    *latency = 0;
    return 0;
}

// In place of the library's: after a stall of the server, all may seem to have been heard.
const pa_timing_info* pa_stream_get_timing_info(pa_stream* stream) {
    static const auto original =
        reinterpret_cast<decltype(&pa_stream_get_timing_info)>(dlsym(RTLD_NEXT, "pa_stream_get_timing_info"));
    const pa_timing_info* const timing = original(stream);
    if (!serverMisleads || !timing)
        return timing;
    static pa_timing_info misleading;
    misleading = *timing;
    misleading.read_index = misleading.write_index;
    misleading.sink_usec = 0;
    return &misleading;
}

static std::atomic<bool> clockWasSet = false;

// In place of the library's.
[[gnu::visibility("default")]] timeval* pa_gettimeofday(timeval* time) {
    static const auto original =
        reinterpret_cast<decltype(&pa_gettimeofday)>(dlsym(RTLD_NEXT, "pa_gettimeofday"));
    original(time);
    if (clockWasSet)
        time->tv_sec += 3600;
    return time;
}

namespace {

using namespace tonvale;
using namespace std::chrono_literals;

using test::framesOf;
using test::Recorder;
using Frame = test::StereoFrame;

void dropSilence(std::vector<Frame>& frames) {
    std::erase(frames, Frame{0, 0});
}

TEST(PulseOutput, TheServerPlaysExactlyTheSongs) {
    const auto listener = test::Listener::make(makePulseOutput);
    // Silence first: of a stream that begins, the server's monitor misses some milliseconds.
    const std::string song = test::soundFile("late.wav", "-af 'adelay=200|200'", 2);
    const std::string bytes = test::readFile(song);
    std::vector<Frame> expected;
    Recorder recorder;
    for (int i = 0; i < 2; ++i) { // the second one begins while the first one's end is heard
        ASSERT_TRUE(listener->prepare(song));
        listener->player->start();
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        std::ranges::copy(framesOf(bytes, bytes.find("data") + 8), std::back_inserter(expected));
    }
    auto played = recorder.finish();
    dropSilence(played);
    dropSilence(expected);
    EXPECT_EQ(played.size(), expected.size());
    const auto [one, other] = std::ranges::mismatch(played, expected);
    EXPECT_TRUE(one == played.end() && other == expected.end())
        << "differs at frame " << one - played.begin();
}

int largestStep(const std::vector<Frame>& frames) {
    int largest = 0;
    for (size_t i = 1; i < frames.size(); ++i)
        largest = std::max(largest, std::abs(frames[i][0] - frames[i - 1][0]));
    return largest;
}

// With effects switched on; off again at the end.
class PulseOutputEffects : public testing::Test {
protected:
    ~PulseOutputEffects() override {
        for (const Setting& setting : settings_) {
            setting.effect.Disable();
            setting.setTo(0);
        }
    }

    void use(const EffectUuid& id, std::vector<int32_t> parameter, int16_t value) {
        auto& effect = *CKWAudioEffectManager::Instance().QueryAudioEffect(id);
        settings_.push_back({effect, std::move(parameter)});
        settings_.back().setTo(value);
        effect.Enable();
    }

    // As the client does it.
    void play(const std::string& song) {
        for (const Setting& setting : settings_)
            setting.effect.Reset();
        ASSERT_TRUE(listener_->prepare(song));
        listener_->player->start();
        ASSERT_TRUE(listener_->waitFor(player_message::playing));
    }

    const std::shared_ptr<test::Listener> listener_ = test::Listener::make(makePulseOutput);

private:
    struct Setting {
        IKWAudioEffect& effect;
        std::vector<int32_t> parameter;
        void setTo(int16_t value) const {
            effect.SetParameters(parameter.data(), uint32_t(parameter.size() * 4), &value, sizeof value);
        }
    };
    std::vector<Setting> settings_;
};

TEST_F(PulseOutputEffects, GoOnWithTheMusicFromSongToSong) {
    use(REVERB_AUX_UUID_, {0}, 2);
    use(EQUALIZER_UUID_, {2, 1}, 600);
    use(BASSBOOST_UUID_, {1}, 500);
    use(TREBLEBOOST_UUID_, {1}, 1000);
    use(VIRTUALIZER_UUID_, {1}, 1000);
    // One tone, cut at the height of a wave.
    const std::string wave = "-af 'aeval=0.1*cos(2*PI*50*t)*clip(";
    const std::string end = "\\,0\\,1):c=same'";
    const std::string songs[] = {test::soundFile("rises.wav", wave + "4*t-0.8" + end, 0.82),
                                 test::soundFile("falls.wav", wave + "2-4*t" + end, 0.82)};
    constexpr int smooth = 200; // the tone's own is 40, that of filters that start anew thousands
    int step = smooth;
    for (int tries = 0; tries < 4 && step >= smooth; ++tries) { // a busy machine may leave a gap
        Recorder recorder;
        for (const std::string& song : songs) {
            play(song);
            ASSERT_TRUE(listener_->waitFor(player_message::completed));
        }
        step = largestStep(recorder.finish());
    }
    EXPECT_GT(step, 20);
    EXPECT_LT(step, smooth);
}

TEST_F(PulseOutputEffects, LeaveNoEchoWhenTheMusicWasBrokenOff) {
    use(REVERB_AUX_UUID_, {0}, 5); // echoes for seconds
    const std::string loud = test::soundFile("second.wav", "", 1);
    const std::string silent = test::soundFile("silent.wav", "-af volume=0", 2);
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"another song chosen", [] {}},
        {"sought to its end",
         [&] {
             listener_->player->setPosition({1000});
             EXPECT_TRUE(listener_->waitFor(player_message::completed));
         }},
        {"played out some time ago",
         [&] {
             EXPECT_TRUE(listener_->waitFor(player_message::completed));
             listener_->runFor(200ms);
         }},
    };
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        play(loud);
        listener_->runFor(100ms);
        leave();
        play(silent);
        listener_->runFor(200ms); // the last song's end is heard
        Recorder recorder;
        listener_->runFor(300ms);
        auto played = recorder.finish();
        EXPECT_GT(played.size(), 4410u);
        dropSilence(played);
        EXPECT_EQ(played.size(), 0u);
    }
}

TEST(PulseOutput, SeekingPausingAndChangingTheSongDoNotClick) {
    const auto listener = test::Listener::make(makePulseOutput);
    // Silence first, as above.
    const std::string sound = "-af 'aeval=0.3*min(1\\,4*t)*sin(2*PI*100*t):c=same,adelay=200|200'";
    const std::string tone = test::soundFile("low.wav", sound, 4);
    const std::string next = test::soundFile("next.wav", sound + " -ar 48000", 4);
    Recorder recorder;
    ASSERT_TRUE(listener->prepare(tone));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    for (const int64_t position : {1003, 2002, 3003}) { // in the middle of waves
        listener->runFor(400ms);
        listener->player->setPosition({position});
    }
    listener->runFor(402ms);
    ASSERT_TRUE(listener->prepare(next));
    listener->player->start();
    listener->runFor(800ms);
    listener->player->pause(0);
    const int step = largestStep(recorder.finish());
    EXPECT_GT(step, 100);
    EXPECT_LT(step, 300); // the tone's own is 140, that of a broken wave thousands
}

TEST(PulseOutput, TheSoundDiesAwayWhenTheClientQuits) {
    const auto listener = test::Listener::make(makePulseOutput);
    Recorder recorder;
    ASSERT_TRUE(listener->prepare(test::soundFile("hum.wav", "-af 'aeval=0.3*sin(2*PI*100*t):c=same'", 4)));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(500ms);
    listener->player.reset();
    auto played = recorder.finish();
    dropSilence(played);
    ASSERT_GT(played.size(), 4410u);
    int loudest = 0; // in the last half wave
    for (const Frame& frame : std::span(played).last(221))
        loudest = std::max(loudest, std::abs(frame[0]));
    EXPECT_LT(loudest, 9830 * 2 / 3);
}

TEST(PulseOutput, TheNextSongIsHeardFromItsFirstSample) {
    const auto listener = test::Listener::make(makePulseOutput);
    const std::string song = test::soundFile("second.wav", "", 1);
    const std::string bytes = test::readFile(song);
    const auto expected = framesOf(bytes, bytes.find("data") + 8);
    Recorder recorder;
    ASSERT_TRUE(listener->prepare(test::soundFile("ten.wav", "-af volume=0.5")));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(600ms);
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    const auto played = recorder.finish();
    EXPECT_FALSE(std::ranges::search(played, expected).empty());
}

// Though the server holds half a second of sound.
TEST(PulseOutput, WhatTheListenerDoesIsHeardAtOnce) {
    const auto listener = test::Listener::make(makePulseOutput);
    auto& player = *listener->player;
    const std::string tone =
        test::soundFile("half.wav", "-af 'aeval=0.3*gt(t\\,0.2)*lt(t\\,3)*cos(2*PI*1000*t):c=same'", 6);
    const std::pair<const char*, std::function<void()>> actions[] = {
        {"mute", [&] { player.setVolume(0); }},
        {"pause", [&] { player.pause(0); }},
        {"stop", [&] { player.stop(); }},
        {"seek to silence", [&] { player.setPosition({4000}); }},
    };
    for (const auto& [name, act] : actions) {
        SCOPED_TRACE(name);
        player.setVolume(1);
        Recorder recorder;
        ASSERT_TRUE(listener->prepare(tone));
        player.start();
        ASSERT_TRUE(listener->waitFor(player_message::playing));
        listener->runFor(900ms);
        const double position = double(player.getPosition().value);
        act();
        listener->runFor(600ms);
        player.stop();
        const auto played = recorder.finish();
        const auto isLoud = [](const Frame& frame) { return std::abs(frame[0]) > 300; };
        const auto first = std::ranges::find_if(played, isLoud);
        const auto last = std::find_if(played.rbegin(), played.rend(), isLoud).base();
        EXPECT_NEAR(double(last - first) / 44.1, position - 200, 150); // 50 with time
    }
}

TEST(PulseOutput, ThePositionFollowsTheClockAndStandsInAPause) {
    const auto listener = test::Listener::make(makePulseOutput);
    ASSERT_TRUE(listener->prepare(test::soundFile("two.wav", "", 2)));
    const auto begin = std::chrono::steady_clock::now();
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(700ms);
    clockWasSet = true; // or the machine slept
    EXPECT_NEAR(double(listener->player->getPosition().value), 650, 100);
    clockWasSet = false;
    listener->player->pause(0);
    listener->runFor(300ms);
    const int64_t position = listener->player->getPosition().value;
    listener->runFor(100ms);
    EXPECT_EQ(listener->player->getPosition().value, position);
    listener->player->resume(0);
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    EXPECT_NEAR(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count(), 2.4, 0.3);
}

TEST(PulseOutput, TheMusicGoesOnWhenItsDeviceIsUnplugged) {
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

TEST(PulseOutput, SongsPlayThoughTheServerMisleads) {
    const auto listener = test::Listener::make(makePulseOutput);
    serverMisleads = true;
    for (int song = 0; song < 3; ++song) {
        ASSERT_TRUE(listener->prepare(test::soundFile("second.wav", "", 1)));
        listener->player->start();
        EXPECT_TRUE(listener->waitFor(player_message::completed)) << song;
    }
    serverMisleads = false;
}

TEST(PulseOutput, IsListedAsTheApplication) {
    setApplication("雨天 Player", "weather-showers");
    const auto listener = test::Listener::make(makePulseOutput);
    ASSERT_TRUE(listener->prepare(test::soundFile("two.wav", "", 2)));
    EXPECT_EQ(std::system("pactl list sink-inputs >$HOME/list && grep -q 'name = \"雨天 Player\"' $HOME/list"
                          " && grep -q 'icon_name = \"weather-showers\"' $HOME/list"),
              0);
}

TEST(PulseOutput, WithoutAServerPlayingFails) {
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
