#include "Player.h"
#include "Listener.h"
#include "SampleFiles.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <gmock/gmock.h>
#include <random>

namespace {

using namespace tonvale;
using namespace std::chrono_literals;
using test::Listener;
using testing::ElementsAre;

enum Status { opening = 1, playing, paused, stopped, prepared };

std::vector<int16_t> wavSamples(const std::string& path) {
    const std::string bytes = test::readFile(path);
    const size_t start = bytes.find("data") + 8;
    std::vector<int16_t> samples((bytes.size() - start) / 2);
    std::memcpy(samples.data(), bytes.data() + start, samples.size() * 2);
    return samples;
}

// Did the device hear exactly `expected`, as far as it got, with silence behind?
void expectHeard(const std::vector<int16_t>& heard, const int16_t* expected, size_t count) {
    ASSERT_GT(heard.size(), 0u);
    for (size_t i = 0; i < heard.size(); ++i)
        ASSERT_EQ(heard[i], i < count ? expected[i] : 0) << "sample " << i;
}

double rmsDifference(const int16_t* one, const int16_t* other, size_t count) {
    double sum = 0;
    for (size_t i = 0; i < count; ++i)
        sum += std::pow(one[i] - other[i], 2);
    return std::sqrt(sum / double(count));
}

TEST(Player, PlaysASongFromItsFirstToItsLastSample) {
    const auto listener = Listener::make();
    auto& player = *listener->player;
    const std::string song = test::soundFile("second.wav", "", 1);
    EXPECT_EQ(player.start(), -18);
    EXPECT_EQ(player.fileSize(), -18);

    EXPECT_EQ(player.playWithUrl(song, 0), 0);
    EXPECT_EQ(player.getPlayStatus(), opening);
    EXPECT_EQ(player.start(), -18);
    ASSERT_TRUE(listener->waitFor(player_message::prepared));
    EXPECT_EQ(player.getPlayStatus(), prepared);
    EXPECT_EQ(player.duration().value, 1000);
    EXPECT_EQ(player.fileSize(), int64_t(test::readFile(song).size()));

    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(player.start(), 0);
    EXPECT_EQ(player.start(), -97);
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    EXPECT_EQ(player.getPlayStatus(), playing);
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    const std::chrono::duration<double> lasted = std::chrono::steady_clock::now() - begin;
    EXPECT_GE(lasted.count(), 0.95);
    EXPECT_LT(lasted.count(), 3); // 1.0 on a machine with time
    // The client reads the played time here.
    EXPECT_EQ(player.getPlayStatus(), playing);
    EXPECT_EQ(player.getPosition().value, 1000);
    const auto samples = wavSamples(song);
    const auto heard = listener->device->captured();
    EXPECT_GE(heard.size(), samples.size());
    expectHeard(heard, samples.data(), samples.size());

    player.stop();
    EXPECT_EQ(player.getPlayStatus(), stopped);
    ASSERT_TRUE(listener->waitFor(player_message::stopped));
    EXPECT_EQ(player.duration().value, 0);
}

TEST(Player, SeekWhilePlayingGoesToTheSampleAndReportsPlayingAgain) {
    const auto listener = Listener::make();
    const std::string song = test::soundFile("ten.wav");
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));

    EXPECT_EQ(listener->player->setPosition({1, 2}), 0);
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(200ms);
    const auto heardMs = [&] { return double(listener->device->captured().size()) / 2 / 44.1; };
    const double earliest = heardMs();
    const double position = double(listener->player->getPosition().value);
    EXPECT_GE(position, 500 + earliest - 50);
    EXPECT_LE(position, 500 + heardMs() + 50);
    const auto samples = wavSamples(song);
    expectHeard(listener->device->captured(), &samples[22050 * 2], samples.size() - 22050 * 2);
}

TEST(Player, ASeekBeforeTheStartIsWhereItBegins) {
    const std::string song = test::soundFile("ten.wav");
    const auto samples = wavSamples(song);
    for (const int64_t from : {9500, 10000}) { // and the very end
        const auto listener = Listener::make();
        ASSERT_TRUE(listener->prepare(song));
        listener->runFor(300ms); // enough sound is there to begin at once
        listener->player->setPosition({from});
        listener->player->start();
        ASSERT_TRUE(listener->waitFor(player_message::seekDone));
        ASSERT_TRUE(listener->waitFor(player_message::playing));
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        const size_t first = size_t(from * 441 / 10) * 2;
        expectHeard(listener->device->captured(), &samples[first], samples.size() - first);
        EXPECT_LE(listener->device->soundingSamples, samples.size() - first);
    }
}

TEST(Player, EventsOfEachCommandComeInOrder) {
    const auto listener = Listener::make();
    auto& player = *listener->player;
    ASSERT_TRUE(listener->prepare(test::soundFile("ten.wav")));
    EXPECT_EQ(player.pause(0), -18);
    player.start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    player.setPosition({2000});
    ASSERT_TRUE(listener->waitFor(player_message::seekDone));
    ASSERT_TRUE(listener->waitFor(player_message::playing));

    player.pause(0);
    EXPECT_EQ(player.getPlayStatus(), paused);
    ASSERT_TRUE(listener->waitFor(player_message::paused));
    player.setPosition({5000}); // paused, it stays silent
    ASSERT_TRUE(listener->waitFor(player_message::seekDone));
    EXPECT_EQ(player.getPosition().value, 5000);
    listener->runFor(100ms);
    EXPECT_THAT(test::messages(listener->events), ElementsAre());
    EXPECT_EQ(listener->device->captured().size(), 0u);

    EXPECT_EQ(player.resume(0), 0);
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    EXPECT_EQ(player.resume(0), -97);
    player.stop();
    ASSERT_TRUE(listener->waitFor(player_message::stopped));
    EXPECT_THAT(test::messages(listener->events), ElementsAre());
}

TEST(Player, ALongPauseSeeksToWhereItWas) {
    playerSetup().longPause = 20ms;
    const auto listener = Listener::make();
    playerSetup().longPause = 100s;
    const std::string song = test::soundFile("ten.wav");
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(100ms);
    listener->player->pause(0);
    listener->runFor(50ms);
    const int64_t position = listener->player->getPosition().value;
    const int clears = listener->device->clears;
    listener->events.clear();
    listener->player->resume(0);
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    EXPECT_THAT(test::messages(listener->events), ElementsAre());
    while (listener->device->captured().empty())
        std::this_thread::sleep_for(1ms);
    EXPECT_EQ(listener->device->clears, clears + 1);
    const auto samples = wavSamples(song);
    const size_t from = size_t(position * 44100 / 1000) * 2;
    expectHeard(listener->device->captured(), &samples[from], samples.size() - from);
}

double passesThroughZero(const std::vector<int16_t>& samples, size_t from, size_t to) {
    double count = 0;
    for (size_t i = from + 2; i < to; i += 2)
        count += (samples[i] < 0) != (samples[i - 2] < 0);
    return count / double(to - from);
}

TEST(Player, TempoChangesNeitherPitchNorTheSongsTime) {
    const auto listener = Listener::make();
    auto& player = *listener->player;
    const std::string song = test::soundFile("tone.wav", "-af 'aeval=0.3*sin(2*PI*440*t):c=same'", 4);
    const auto samples = wavSamples(song);
    EXPECT_EQ(player.setTempo(0), -6);
    EXPECT_EQ(player.setTempo(std::nanf("")), -6);
    listener->device->speed = 10;
    listener->device->patient = true;
    for (const float tempo : {0.5F, 1.0F, 1.5F}) {
        SCOPED_TRACE(tempo);
        EXPECT_EQ(player.setTempo(tempo), 0);
        ASSERT_TRUE(listener->prepare(song));
        player.start();
        ASSERT_TRUE(listener->waitFor(player_message::playing));
        const auto heardMs = [&] { return double(listener->device->captured().size()) / 2 / 44.1 * tempo; };
        while (heardMs() < 1000)
            listener->runFor(1ms);
        const double earliest = heardMs();
        const double position = double(player.getPosition().value);
        EXPECT_GE(position, earliest - 20);
        EXPECT_LE(position, heardMs() + 20);
        EXPECT_EQ(player.duration().value, 4000);
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        EXPECT_EQ(player.getPosition().value, 4000);
        auto heard = listener->device->captured();
        heard.erase(std::find_if(heard.rbegin(), heard.rend(), [](int16_t s) { return s != 0; }).base(),
                    heard.end());
        EXPECT_NEAR(double(heard.size()), double(samples.size()) / tempo, 8820);
        EXPECT_NEAR(passesThroughZero(heard, 44100, 2 * 88200) / passesThroughZero(samples, 44100, 2 * 88200),
                    1, 0.01);
        if (tempo == 1)
            expectHeard(heard, samples.data(), samples.size());
    }
}

// The next song begins in the turn in which the end of this one is on its way.
TEST(Player, EventsOfAnEarlierSongAreDropped) {
    const auto listener = Listener::make();
    listener->device->speed = 20;
    ASSERT_TRUE(listener->prepare(test::soundFile("second.wav", "", 1)));
    listener->player->start();
    std::this_thread::sleep_for(300ms); // the main thread is busy; the song ends meanwhile
    ASSERT_TRUE(listener->prepare(test::soundFile("ten.wav")));
    EXPECT_THAT(test::messages(listener->events), ElementsAre());
    EXPECT_EQ(listener->player->getPlayStatus(), prepared);
}

TEST(Player, AStopOnItsWayDoesNotTouchTheNextSong) {
    const auto listener = Listener::make();
    ASSERT_TRUE(listener->prepare(test::soundFile("second.wav", "", 1)));
    listener->player->stop();
    listener->player->playWithUrl(test::soundFile("ten.wav"), 1);
    for (int32_t status = opening; status != prepared; status = listener->player->getPlayStatus()) {
        ASSERT_EQ(status, opening);
        listener->runFor(2ms);
    }
}

TEST(Player, WhatCannotPlayFailsAndStops) {
    struct Case {
        const char* what;
        std::string address;
        int32_t code;
    };
    const auto listener = Listener::make();
    const std::string text = test::scratchFolder() / "text.mp3";
    test::writeFile(text, "This is no song, whatever its name says.\n");
    const std::string empty = test::scratchFolder() / "empty.mp3";
    test::writeFile(empty, "");
    const std::string rapid = test::scratchFolder() / "rapid.wav";
    std::string wave = test::readFile(test::soundFile("second.wav", "", 1));
    wave.replace(24, 4, "\x44\xac\x01\x56", 4); // 1.4 GHz
    test::writeFile(rapid, wave);
    for (const Case& c :
         {Case{"no address", "", -12}, Case{"no file", "/nowhere/song.mp3", -19}, Case{"text", text, -19},
          Case{"empty file", empty, -19}, Case{"an absurd rate", rapid, -6}}) {
        SCOPED_TRACE(c.what);
        listener->player->playWithUrl(c.address, 0);
        const auto error = listener->waitFor(player_message::error);
        ASSERT_TRUE(error);
        EXPECT_EQ(error->iError0, c.code);
        ASSERT_TRUE(listener->waitFor(player_message::stopped));
        EXPECT_EQ(listener->player->getPlayStatus(), stopped);
    }
}

TEST(Player, WithoutADeviceOrAfterItsLossPlayingFails) {
    playerSetup().devicePatience = 20ms;
    const auto listener = Listener::make();
    playerSetup().devicePatience = 5s;
    const std::string song = test::soundFile("ten.wav");
    listener->device->absent = true;
    listener->player->playWithUrl(song, 0);
    EXPECT_EQ(listener->waitFor(player_message::error).value().iError0, noSoundDevice);
    ASSERT_TRUE(listener->waitFor(player_message::stopped));

    listener->device->absent = false;
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->device->absent = true;
    listener->device->lose();
    ASSERT_TRUE(listener->waitFor(player_message::error));
    ASSERT_TRUE(listener->waitFor(player_message::stopped));
    EXPECT_EQ(listener->player->getPlayStatus(), stopped);

    listener->device->absent = false; // the next song finds the new one
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    EXPECT_TRUE(listener->waitFor(player_message::playing));
}

// As when a headset is unplugged.
TEST(Player, TheMusicGoesOnWhenAnotherDeviceTakesOver) {
    const auto listener = Listener::make();
    const std::string song = test::soundFile("second.wav", "", 1);
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(50ms);
    listener->device->lose();
    ASSERT_TRUE(listener->waitFor(player_message::completed));
    EXPECT_THAT(test::messages(listener->events), ElementsAre());
    const auto samples = wavSamples(song);
    EXPECT_GE(listener->device->captured().size(), samples.size());
    expectHeard(listener->device->captured(), samples.data(), samples.size());
}

TEST(Player, StopsAtOnceThoughTheDeviceHangs) {
    const auto listener = Listener::make();
    listener->device->hangs = true;
    ASSERT_TRUE(listener->prepare(test::soundFile("ten.wav")));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    const auto begin = std::chrono::steady_clock::now();
    listener->player.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 5s);
}

TEST(Player, VolumeActsAtTheDevice) {
    const auto listener = Listener::make();
    const std::string song = test::soundFile("ten.wav");
    ASSERT_TRUE(listener->prepare(song));
    listener->player->setVolume(0.5F);
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(50ms);
    const auto heard = listener->device->captured();
    const auto samples = wavSamples(song);
    for (size_t i = 0; i < heard.size(); ++i)
        ASSERT_NEAR(heard[i], samples[i] * 0.5, 0.51);
    listener->player->setVolume(0); // what the ring holds already falls silent too
    const size_t before = listener->device->captured().size();
    while (listener->device->captured().size() < before + 4410 * 2)
        listener->runFor(10ms);
    EXPECT_EQ(listener->device->captured().back(), 0);
}

// Every sample form comes out as ffmpeg makes it: 16 bits, stereo, at most 48,000 Hz.
TEST(Player, BringsEveryFormToTheDevicesOwn) {
    struct Case {
        const char* arguments;
        uint32_t rate;
        double difference; // RMS
        std::string toStereo = "-ac 2";
    };
    const std::string doubled = "-af 'pan=stereo|c0=c0|c1=c0'";
    for (const Case& c :
         {Case{"-c:a pcm_u8 -ac 1", 44100, 0, doubled}, Case{"-c:a pcm_s16le -ac 1", 44100, 0, doubled},
          Case{"-c:a pcm_s24le", 44100, 1}, Case{"-c:a pcm_s24le -ac 1", 44100, 1, doubled},
          Case{"-c:a pcm_f32le", 44100, 1}, Case{"-c:a pcm_s16le -ar 8000", 8000, 0},
          Case{"-c:a pcm_s24le -ar 96000", 48000, 8}, Case{"-c:a pcm_s16le -ac 6", 44100, 1},
          Case{"-c:a aac -aac_pns 0 -ar 32000 -f adts", 32000, 2}}) { // its rate shows in the first frame
        SCOPED_TRACE(c.arguments);
        const std::string name = std::to_string(std::hash<std::string>()(c.arguments));
        const std::string song = test::soundFile(name + ".wav", c.arguments, 1);
        const std::string reference = test::scratchFolder() / (name + "-reference.wav");
        ASSERT_EQ(std::system(("ffmpeg -v error -y -i " + song + " -bitexact -c:a pcm_s16le " + c.toStereo +
                               " -ar " + std::to_string(c.rate) + " " + reference)
                                  .c_str()),
                  0);
        const auto listener = Listener::make();
        listener->device->speed = 20;
        listener->device->patient = true;
        ASSERT_TRUE(listener->prepare(song));
        EXPECT_EQ(listener->device->sampleRate, c.rate);
        listener->player->start();
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        const auto expected = wavSamples(reference);
        const auto heard = listener->device->captured();
        ASSERT_GE(heard.size(), expected.size());
        EXPECT_LE(rmsDifference(heard.data(), expected.data(), expected.size()), c.difference);

        listener->player->setPosition({0});
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        const auto again = listener->device->captured();
        ASSERT_GE(again.size(), expected.size());
        EXPECT_TRUE(std::equal(heard.begin(), heard.begin() + ptrdiff_t(expected.size()), again.begin()));
    }
}

// Compressed songs sound as ffmpeg decodes them: nothing of the encoder's delay
// or padding, and after a seek what lies there.
TEST(Player, PlaysCompressedSongsWithoutTheirPadding) {
    struct Case {
        const char* name;
        const char* arguments;
        double difference;       // RMS
        size_t tail = 0;         // frames that the decoder keeps for itself at the end
        bool roughTimes = false; // the container tells times to a tenth of a second
    };
    for (const Case& c :
         {Case{"song.mp3", "-c:a libmp3lame -b:a 128k", 2},
          Case{"song.m4a", "-c:a aac -aac_pns 0 -b:a 128k", 1}, Case{"song.flac", "-sample_fmt s16", 0},
          Case{"deep.flac", "-sample_fmt s32", 1}, Case{"alac.m4a", "-c:a alac -sample_fmt s16p", 0},
          Case{"song.wma", "-c:a wmav2 -b:a 128k", 2, 4096, true},
          Case{"song.dts", "-c:a dca -strict -2 -b:a 768k", 2, 0, true}}) {
        SCOPED_TRACE(c.name);
        const std::string song = test::soundFile(c.name, c.arguments, 5);
        const std::string reference = song + "-reference.wav";
        ASSERT_EQ(
            std::system(("ffmpeg -v error -y -i " + song + " -bitexact -c:a pcm_s16le " + reference).c_str()),
            0);
        const auto expected = wavSamples(reference);
        const auto listener = Listener::make();
        listener->device->speed = 50;
        listener->device->patient = true;
        ASSERT_TRUE(listener->prepare(song));
        EXPECT_NEAR(double(listener->player->duration().value), 5000, 20);
        const size_t end = (5 * 44100 - c.tail) * 2;
        const size_t third = 3 * 44100 * 2;
        listener->player->start();
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        auto heard = listener->device->captured();
        ASSERT_GE(heard.size(), end);
        EXPECT_LE(rmsDifference(heard.data(), expected.data(), end), c.difference);
        EXPECT_EQ(heard.back(), 0);

        listener->player->setPosition({3000});
        ASSERT_TRUE(listener->waitFor(player_message::completed));
        heard = listener->device->captured();
        const size_t tolerated = c.roughTimes ? 4410 * 2 : 0;
        ASSERT_GE(heard.size(), end - third - tolerated);
        if (c.roughTimes)
            continue;
        EXPECT_LE(rmsDifference(heard.data(), &expected[third], end - third), c.difference);
    }
}

// Though the ring holds seconds of sound that was made before.
TEST(Player, AChangedEffectIsHeardAtOnce) {
    const auto listener = Listener::make();
    const std::string song = test::soundFile("ten.wav");
    auto& boost = *CKWAudioEffectManager::Instance().QueryAudioEffect(BASSBOOST_UUID_);
    const int32_t parameter = 1;
    const int16_t strength = 1000;
    boost.SetParameters(&parameter, 4, &strength, 2);
    ASSERT_TRUE(listener->prepare(song));
    listener->player->start();
    ASSERT_TRUE(listener->waitFor(player_message::playing));
    listener->runFor(300ms);
    const size_t before = listener->device->captured().size();
    boost.Enable();
    listener->runFor(1s);
    boost.Disable();
    listener->runFor(1s);
    const auto heard = listener->device->captured();
    const auto samples = wavSamples(song);
    ASSERT_TRUE(std::equal(heard.begin(), heard.begin() + ptrdiff_t(before), samples.begin()));
    const size_t changed = size_t(std::ranges::mismatch(heard, samples).in1 - heard.begin());
    EXPECT_LT(changed - before, 44100 * 2); // a second; 0.1 s with time
    const size_t last = heard.size() - 4410 * 2;
    EXPECT_TRUE(std::equal(heard.begin() + ptrdiff_t(last), heard.end(), samples.begin() + ptrdiff_t(last)));
}

// Cut or torn anywhere, a song comes to its end or fails, but it always says so.
TEST(Player, DamagedSongsEnd) {
    const auto listener = Listener::make();
    listener->device->speed = 1e6;
    listener->device->patient = true;
    listener->device->burst = 4410;
    const std::string damaged = test::scratchFolder() / "damaged";
    std::mt19937 random(7);
    for (const char* name : {"song.wav", "song.mp3", "song.m4a", "song.aac", "song.flac"}) {
        const std::string whole = test::readFile(test::soundFile(name, "", 2));
        for (int round = 0; round < 12; ++round) {
            SCOPED_TRACE(std::string(name) + " round " + std::to_string(round));
            std::string bytes = whole.substr(0, round % 2 ? whole.size() : random() % whole.size());
            for (int i = 0; i < round && !bytes.empty(); ++i)
                bytes[random() % std::min<size_t>(bytes.size(), round % 3 ? bytes.size() : 512)] =
                    char(random());
            test::writeFile(damaged, bytes);
            listener->events.clear();
            listener->player->playWithUrl(damaged, 0);
            const auto ended = [&] {
                return std::ranges::any_of(listener->events, [](const KWMsgObject& event) {
                    return event.iMsg == player_message::completed || event.iMsg == player_message::error;
                });
            };
            bool started = false;
            for (const auto begin = std::chrono::steady_clock::now();
                 !ended() && std::chrono::steady_clock::now() - begin < 10s;) {
                listener->runFor(1ms);
                if (!started && listener->player->getPlayStatus() == prepared)
                    started = listener->player->start() == 0;
            }
            ASSERT_TRUE(ended());
        }
    }
}

} // namespace
