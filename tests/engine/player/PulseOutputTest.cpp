#include "CountedSoundServer.h"
#include "Listener.h"
#include "Player.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <span>

namespace {

using namespace tonvale;
using namespace std::chrono_literals;
namespace server = test::soundServer;
using Frame = test::StereoFrame;

// Wakes the player at every step: before a song's end it looks at the clock on the wall.
class CountedOutput final : public AudioOutput {
public:
    ~CountedOutput() override { server::onStep = nullptr; }

    int32_t open(uint32_t sampleRate, OutputRing& ring, std::stop_token stop) override {
        server::onStep = [&ring] { ring.notify(); };
        return output_->open(sampleRate, ring, std::move(stop));
    }
    int32_t reopen(std::stop_token stop) override { return output_->reopen(std::move(stop)); }
    void run(bool on) override { output_->run(on); }
    void renew(const std::function<void()>& change) override { output_->renew(change); }
    void clear() override { output_->clear(); }
    std::chrono::microseconds reactionTime() override { return output_->reactionTime(); }
    uint64_t heardFrames() override { return output_->heardFrames(); }

private:
    const std::unique_ptr<AudioOutput> output_ = makePulseOutput();
};

void dropSilence(std::vector<Frame>& frames) {
    std::erase(frames, Frame{0, 0});
}

bool contains(const std::vector<Frame>& heard, const std::vector<Frame>& expected) {
    return std::ranges::search(heard, expected).begin() != heard.end();
}

int largestStep(const std::vector<Frame>& frames) {
    int largest = 0;
    for (size_t i = 1; i < frames.size(); ++i)
        largest = std::max(largest, std::abs(frames[i][0] - frames[i - 1][0]));
    return largest;
}

class PulseOutput : public testing::Test {
protected:
    PulseOutput() { server::heard.clear(); }

    // The main thread runs while the server's time passes.
    void runFor(std::chrono::milliseconds time) {
        for (; time > 0ms; time -= server::step)
            runForAStep();
    }

    void standStill(std::chrono::milliseconds time) {
        server::isCutOff = true;
        server::pass(time);
        server::isCutOff = false;
    }

    bool waitFor(int32_t message) {
        const auto hasCome = [&] {
            server::settle();
            listener->runFor();
            return std::ranges::count(listener->events, message, &KWMsgObject::iMsg) > 0;
        };
        for (int steps = 0; steps < 500 && !hasCome(); ++steps)
            runForAStep();
        return hasCome() && listener->waitFor(message);
    }

    void play(const std::string& song) {
        ASSERT_TRUE(listener->prepare(song));
        listener->player->start();
        ASSERT_TRUE(waitFor(player_message::playing));
    }

    // Since the last call.
    std::vector<Frame> heard() {
        runFor(200ms); // the server's own delay
        return std::exchange(server::heard, {});
    }

    const std::shared_ptr<test::Listener> listener =
        test::Listener::make([] { return std::make_unique<CountedOutput>(); });

private:
    void runForAStep() {
        server::settle();
        listener->runFor();
        server::pass(server::step);
    }
};

TEST_F(PulseOutput, TheServerPlaysExactlyTheSongs) {
    const std::string song = test::soundFile("second.wav", "", 1);
    std::vector<Frame> expected;
    for (int i = 0; i < 2; ++i) { // the second one begins while the first one's end is heard
        play(song);
        ASSERT_TRUE(waitFor(player_message::completed));
        std::ranges::copy(test::framesOfSong(song), std::back_inserter(expected));
    }
    EXPECT_TRUE(contains(heard(), expected));
}

TEST_F(PulseOutput, ASongGoesOnWhereItBrokeOffWhenTheClientStoodStill) {
    const std::string song = test::soundFile("two.wav", "", 2);
    play(song);
    runFor(300ms);
    standStill(3s);
    ASSERT_TRUE(waitFor(player_message::completed));
    auto played = heard(), expected = test::framesOfSong(song);
    dropSilence(played);
    dropSilence(expected);
    EXPECT_TRUE(contains(played, expected));
}

TEST_F(PulseOutput, ANetworkSpeakerPlaysASongWithoutABreak) {
    server::deviceDelay = 3s;
    const std::string song = test::soundFile("six.wav", "", 6);
    play(song);
    EXPECT_TRUE(waitFor(player_message::completed));
    EXPECT_TRUE(contains(heard(), test::framesOfSong(song)));
    server::deviceDelay = server::step;
}

// With effects switched on; off again at the end.
class PulseOutputEffects : public PulseOutput {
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
        PulseOutput::play(song);
    }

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
    for (const std::string& song : {test::soundFile("rises.wav", wave + "4*t-0.8" + end, 0.82),
                                    test::soundFile("falls.wav", wave + "2-4*t" + end, 0.82)}) {
        runFor(80ms); // the client takes its time
        play(song);
        ASSERT_TRUE(waitFor(player_message::completed));
    }
    const int step = largestStep(heard());
    EXPECT_GT(step, 20);
    EXPECT_LT(step, 200); // the tone's own is 40, that of filters that start anew thousands
}

TEST_F(PulseOutputEffects, LeaveNoEchoWhenTheMusicWasBrokenOff) {
    use(REVERB_AUX_UUID_, {0}, 5); // echoes for seconds
    const std::string loud = test::soundFile("second.wav", "", 1);
    const std::string silent = test::soundFile("silent.wav", "-af volume=0", 2);
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"another song chosen", [] {}},
        {"sought to its end",
         [&] {
             listener->player->setPosition({1000});
             EXPECT_TRUE(waitFor(player_message::completed));
         }},
        {"played out some time ago",
         [&] {
             EXPECT_TRUE(waitFor(player_message::completed));
             runFor(200ms);
         }},
    };
    for (const auto& [name, leave] : ways) {
        SCOPED_TRACE(name);
        play(loud);
        runFor(100ms);
        leave();
        play(silent);
        EXPECT_NE(largestStep(heard()), 0); // the last song's end
        runFor(300ms);
        EXPECT_EQ(largestStep(heard()), 0);
    }
}

TEST_F(PulseOutput, SeekingPausingAndChangingTheSongDoNotClick) {
    // At each action in the middle of a wave.
    const std::string sound = "-af 'aeval=0.3*min(1\\,4*t)*sin(2*PI*105*t):c=same'";
    play(test::soundFile("low.wav", sound, 4));
    for (const int64_t position : {1003, 2002, 3003}) {
        runFor(400ms);
        listener->player->setPosition({position});
    }
    runFor(400ms);
    play(test::soundFile("next.wav", sound + " -ar 48000", 4));
    runFor(800ms);
    listener->player->pause(0);
    const int step = largestStep(heard());
    EXPECT_GT(step, 100);
    EXPECT_LT(step, 300); // the tone's own is 147, that of a broken wave thousands
}

TEST_F(PulseOutput, TheSoundDiesAwayWhenTheClientQuits) {
    play(test::soundFile("hum.wav", "-af 'aeval=0.3*sin(2*PI*100*t):c=same'", 4));
    runFor(500ms);
    listener->player.reset();
    auto played = heard();
    dropSilence(played);
    ASSERT_GT(played.size(), 4410u);
    int loudest = 0; // in the last half wave
    for (const Frame& frame : std::span(played).last(221))
        loudest = std::max(loudest, std::abs(frame[0]));
    EXPECT_LT(loudest, 9830 * 2 / 3);
}

TEST_F(PulseOutput, TheNextSongIsHeardFromItsFirstSample) {
    const std::string song = test::soundFile("second.wav", "", 1);
    play(test::soundFile("ten.wav", "-af volume=0.5"));
    runFor(600ms);
    play(song);
    ASSERT_TRUE(waitFor(player_message::completed));
    EXPECT_TRUE(contains(heard(), test::framesOfSong(song)));
}

// Though the server holds half a second of sound.
TEST_F(PulseOutput, WhatTheListenerDoesIsHeardAtOnce) {
    auto& player = *listener->player;
    const std::string tone =
        test::soundFile("half.wav", "-af 'aeval=0.3*lt(t\\,3)*cos(2*PI*1000*t):c=same'", 6);
    const std::pair<const char*, std::function<void()>> actions[] = {
        {"mute", [&] { player.setVolume(0); }},
        {"pause", [&] { player.pause(0); }},
        {"stop", [&] { player.stop(); }},
        {"seek to silence", [&] { player.setPosition({4000}); }},
    };
    for (const auto& [name, act] : actions) {
        SCOPED_TRACE(name);
        player.setVolume(1);
        play(tone);
        runFor(900ms);
        const double position = double(player.getPosition().value);
        act();
        runFor(600ms);
        player.stop();
        const auto played = heard();
        const auto isLoud = [](const Frame& frame) { return std::abs(frame[0]) > 300; };
        const auto first = std::ranges::find_if(played, isLoud);
        const auto last = std::find_if(played.rbegin(), played.rend(), isLoud).base();
        EXPECT_NEAR(double(last - first) / 44.1, position, 80);
    }
}

TEST_F(PulseOutput, ThePositionFollowsTheClockAndStandsInAPause) {
    const auto position = [&] { return listener->player->getPosition().value; };
    play(test::soundFile("two.wav", "", 2));
    runFor(700ms);
    server::clockSetBy = 1h; // or the machine slept
    EXPECT_EQ(position(), 660);
    server::clockSetBy = 0s;
    listener->player->pause(0);
    runFor(100ms);
    const int64_t paused = position();
    runFor(900ms);
    EXPECT_EQ(position(), paused);
    listener->player->resume(0);
    runFor(500ms);
    EXPECT_EQ(position(), paused + 460);
    standStill(3s); // half a second is heard of the server's
    runFor(100ms);
    EXPECT_LT(position(), paused + 1100);
}

TEST_F(PulseOutput, SongsPlayThoughTheServerMisleads) {
    server::misleads = true;
    for (int song = 0; song < 3; ++song) {
        play(test::soundFile("second.wav", "", 1));
        EXPECT_TRUE(waitFor(player_message::completed)) << song;
    }
    server::misleads = false;
}

} // namespace
