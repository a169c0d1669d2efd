/*
 * Runs the audio effects over made-up 16-bit stereo and measures what comes out: equality, gain,
 * limiting, echo and width. The two channels take turns in a buffer, so neighbours in one channel
 * are two indexes apart. A test sets parameters through the manager, enables effects and has
 * EffectChain::process change the buffer in place. The effects are shared by the process, which is
 * why the fixture puts them back before and after each test.
 */
#include "EffectChain.h"
#include "tonvale/CKWAudioEffectManager.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <numbers>
#include <random>

namespace {

using namespace tonvale;

constexpr uint32_t rate = 44100;

const EffectUuid* const allEffects[] = {&REVERB_AUX_UUID_, &EQUALIZER_UUID_, &BASSBOOST_UUID_,
                                        &TREBLEBOOST_UUID_, &VIRTUALIZER_UUID_};

IKWAudioEffect& effect(const EffectUuid& id) {
    return *CKWAudioEffectManager::Instance().QueryAudioEffect(id);
}

// The parameter is a list of 32-bit words with its length passed in bytes: {2, 5} is 8 bytes and
// means band 5 of the equalizer. The result is 0 when the value is taken and -6 when it is
// refused.
int32_t set(const EffectUuid& id, std::vector<int32_t> parameter, int16_t value) {
    return effect(id).SetParameters(parameter.data(), uint32_t(parameter.size() * 4), &value, sizeof value);
}

std::vector<int16_t> sine(double frequency, double amplitude, double seconds = 1) {
    std::vector<int16_t> samples(size_t(seconds * rate) * 2);
    // i / 2 is a whole number, the frame, so samples 0 and 1 are equal and both channels carry the
    // same tone.
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = int16_t(
            std::lrint(amplitude * std::sin(2 * std::numbers::pi * frequency * double(i / 2) / rate)));
    return samples;
}

std::vector<int16_t> noise() {
    // The fixed seed gives the same noise on each run. The cast keeps the low 16 bits, so values
    // spread over the whole range.
    std::mt19937 random(1);
    std::vector<int16_t> samples(rate * 2);
    for (int16_t& sample : samples)
        sample = int16_t(random());
    return samples;
}

// Level of the second half, decibels.
double level(const std::vector<int16_t>& samples) {
    // Ten times the logarithm of the mean square. The first half is left out to let filters and
    // limiter settle. A sine of amplitude 32767 gives 90.3 - 3 = 87.3.
    double sum = 0;
    for (size_t i = samples.size() / 2; i < samples.size(); ++i)
        sum += double(samples[i]) * samples[i];
    return 10 * std::log10(sum / double(samples.size() / 2));
}

// The effects belong to the process: each test begins and ends with all of them
// off and neutral.
class Effects : public testing::Test {
protected:
    Effects() { neutralize(); }
    ~Effects() override { neutralize(); }

    // Reset() keeps the parameters, so they are set to 0 by hand first, the ten equalizer bands
    // one by one. Reset() then drops the sound still held inside, such as an echo.
    static void neutralize() {
        for (const EffectUuid* id : allEffects) {
            effect(*id).Disable();
            set(*id, {1}, 0);
        }
        set(REVERB_AUX_UUID_, {0}, 0);
        for (int32_t band = 0; band < 10; ++band)
            set(EQUALIZER_UUID_, {2, band}, 0);
        for (const EffectUuid* id : allEffects)
            effect(*id).Reset();
    }
};

TEST_F(Effects, OffOrNeutralPassEveryBit) {
    const auto original = noise();
    auto samples = original;
    set(EQUALIZER_UUID_, {2, 5}, 1500);
    set(BASSBOOST_UUID_, {1}, 1000);
    EffectChain::process(samples, rate); // set, but off
    EXPECT_EQ(samples, original);
    neutralize();
    for (const EffectUuid* id : allEffects)
        effect(*id).Enable();
    EffectChain::process(samples, rate); // on, but neutral
    EXPECT_EQ(samples, original);
}

TEST_F(Effects, EachBoostReachesItsLevel) {
    struct Case {
        const char* what;
        const EffectUuid& id;
        std::vector<int32_t> parameter;
        int16_t value;
        double frequency;
        double gain; // decibels
    };
    // Equalizer values are hundredths of a decibel, rounded to whole ones with halves away from
    // zero, so 650 gives 7 and -650 gives -7. The other two take a strength: 1000 means 15 dB of
    // bass, 500 means 10 dB of treble.
    for (const Case& c : {Case{"6.5 dB rounds to 7", EQUALIZER_UUID_, {2, 5}, 650, 1000, 7},
                          Case{"-6.5 dB rounds to -7", EQUALIZER_UUID_, {2, 5}, -650, 1000, -7},
                          Case{"0.4 dB rounds to 0", EQUALIZER_UUID_, {2, 5}, 40, 1000, 0},
                          Case{"-300 dB are -20", EQUALIZER_UUID_, {2, 5}, -30000, 1000, -20},
                          Case{"the lowest band", EQUALIZER_UUID_, {2, 0}, 1200, 31.25, 12},
                          Case{"the highest band", EQUALIZER_UUID_, {2, 9}, 1200, 16000, 12},
                          Case{"bass", BASSBOOST_UUID_, {1}, 1000, 30, 15},
                          Case{"bass leaves the treble", BASSBOOST_UUID_, {1}, 1000, 5000, 0},
                          Case{"treble", TREBLEBOOST_UUID_, {1}, 500, 18000, 10},
                          Case{"treble leaves the bass", TREBLEBOOST_UUID_, {1}, 500, 200, 0}}) {
        SCOPED_TRACE(c.what);
        // The low amplitude keeps the limiter out of the measurement: 15 dB is a factor of about
        // 5.6, so 1000 grows to some 5600, far below full scale.
        const auto original = sine(c.frequency, 1000);
        auto samples = original;
        effect(c.id).Enable();
        EXPECT_EQ(set(c.id, c.parameter, c.value), 0);
        effect(c.id).Reset(); // the parameters stay
        EffectChain::process(samples, rate);
        EXPECT_NEAR(level(samples) - level(original), c.gain, 0.3);
        // Without this the boosts of earlier cases would add to the next one.
        neutralize();
    }
}

TEST_F(Effects, TheLoudestSoundNeverWraps) {
    for (const EffectUuid* id : allEffects)
        effect(*id).Enable();
    for (int32_t band = 0; band < 10; ++band)
        set(EQUALIZER_UUID_, {2, band}, 1500);
    set(BASSBOOST_UUID_, {1}, 1000);
    set(TREBLEBOOST_UUID_, {1}, 1000);
    set(VIRTUALIZER_UUID_, {1}, 1000);
    auto samples = sine(1000, 32767);
    EffectChain::process(samples, rate);
    // A sample that wrapped would be a jump of more than the whole range.
    for (size_t i = 2; i < samples.size(); ++i) {
        // The lower limit is -32767, not -32768, so the range is the same on both sides.
        ASSERT_GE(samples[i], -32767);
        ASSERT_LT(std::abs(samples[i] - samples[i - 2]), 32767);
    }
    EXPECT_GT(level(samples), 85); // still loud: full scale is 87.3
}

// Turned down by the limiter, a low tone is still smooth.
TEST_F(Effects, LoudBassDoesNotBuzz) {
    effect(BASSBOOST_UUID_).Enable();
    set(BASSBOOST_UUID_, {1}, 1000);
    for (const double frequency : {40.0, 61.0, 110.0}) {
        SCOPED_TRACE(frequency);
        auto samples = sine(frequency, 30000);
        EffectChain::process(samples, rate);
        // The second difference within one channel shows how sharply the wave bends. For this sine
        // it peaks near 30000 * (2 * pi * f / rate)^2, about 1 at 40 Hz and 7.4 at 110 Hz. A gain
        // that moved in steps would add corners well above that.
        double sharpest = 0;
        for (size_t i = samples.size() / 2; i < samples.size(); ++i)
            sharpest = std::max(sharpest, std::abs(samples[i] - 2.0 * samples[i - 2] + samples[i - 4]));
        EXPECT_LT(sharpest, 15); // the tone's own is 1 to 8
        EXPECT_GT(level(samples), 85);
    }
}

TEST_F(Effects, TheRoomEchoesUntilAReset) {
    const auto click = [] {
        std::vector<int16_t> samples(rate * 2);
        // 400 samples are 200 frames, a click of about 4.5 ms in both channels.
        for (size_t i = 4000; i < 4400; ++i)
            samples[i] = 20000;
        return samples;
    };
    effect(REVERB_AUX_UUID_).Enable();
    for (int16_t room = 1; room <= 11; ++room) {
        EXPECT_EQ(set(REVERB_AUX_UUID_, {0}, room), 0);
        auto samples = click();
        EffectChain::process(samples, rate);
        double echo = 0;
        // rate / 10 counts samples of both channels, so listening begins 2205 frames, or 50 ms,
        // after the click ends.
        for (size_t i = 4400 + rate / 10; i < samples.size(); ++i)
            echo = std::max(echo, std::abs(double(samples[i])));
        EXPECT_GT(echo, 20) << "room " << room;
        // Half the click's 20000 is the ceiling, so an echo that builds up instead of fading
        // fails.
        EXPECT_LT(echo, 10000) << "room " << room;
    }
    effect(REVERB_AUX_UUID_).Reset();
    // The last room's echo would still sound in this buffer if Reset() had not emptied the effect.
    std::vector<int16_t> silence(2000);
    EffectChain::process(silence, rate);
    EXPECT_EQ(silence, std::vector<int16_t>(2000));
}

TEST_F(Effects, TheVirtualizerWidensMonoAndVanishesOverOneLoudspeaker) {
    effect(VIRTUALIZER_UUID_).Enable();
    set(VIRTUALIZER_UUID_, {1}, 1000);
    const auto original = sine(700, 8000);
    auto samples = original;
    EffectChain::process(samples, rate);
    double widest = 0;
    for (size_t i = 0; i < samples.size(); i += 2) {
        // Both channels went in equal, so any difference between them was made by the effect.
        widest = std::max(widest, std::abs(double(samples[i]) - samples[i + 1]));
        // What one channel gains the other loses, so their sum, which a single loudspeaker plays,
        // stays twice the original. The 2 allows for rounding.
        ASSERT_NEAR(samples[i] + samples[i + 1], 2 * original[i], 2);
    }
    EXPECT_GT(widest, 1000);
}

TEST_F(Effects, RefusesWhatItDoesNotKnow) {
    const int32_t number[3] = {1, 0, 0};
    const int16_t value = 10;
    EXPECT_EQ(CKWAudioEffectManager::Instance().QueryAudioEffect(EffectUuid{}), nullptr);
    // Each value lies one past the end: rooms go up to 11, bands to 9 and the strength to 1000.
    // The equalizer also refuses {2}, which names no band.
    EXPECT_EQ(set(REVERB_AUX_UUID_, {0}, 12), -6);
    EXPECT_EQ(set(EQUALIZER_UUID_, {2, 10}, 100), -6);
    EXPECT_EQ(set(EQUALIZER_UUID_, {2}, 100), -6);
    EXPECT_EQ(set(BASSBOOST_UUID_, {1}, 1001), -6);
    // Now the sizes are wrong in turn: 2 bytes are less than one word, 8 are a word too many for
    // the bass, and a value of 4 bytes is not the 16-bit one expected. The array has three words,
    // so the sizes passed stay within it.
    EXPECT_EQ(effect(BASSBOOST_UUID_).SetParameters(number, 2, &value, 2), -6);
    EXPECT_EQ(effect(BASSBOOST_UUID_).SetParameters(number, 8, &value, 2), -6);
    EXPECT_EQ(effect(BASSBOOST_UUID_).SetParameters(number, 4, &value, 4), -6);
    EXPECT_EQ(effect(BASSBOOST_UUID_).SetParameters(nullptr, 4, &value, 2), -6);
}

} // namespace
