/*
 * Tests band replication and parametric stereo on noise whose frames each get a fixed extension
 * payload. noiseWith encodes a mono core at 24,000 Hz, adds the payload to each block and wraps it
 * in ADTS again. The tests then measure levels by frequency and by channel, switch the tools off
 * through parameters or through CKWAudioDecode, and compare the sound with the packaged decoder's.
 */
#include "AacDecoder.h"
#include "AudioDecode.h"
#include "BlockWriter.h"
#include "SampleFiles.h"
#include "TableDecoder.h"
#include "sbr/AacOracle.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

namespace tonvale::aac {
namespace {

using namespace ::tonvale::test;

constexpr auto adts = static_cast<uint32_t>(StreamForm::adts);

// Band replication from 4,875 Hz on, up to 9,750 Hz; the second one with a channel
// apart by parametric stereo.
const Bytes replication{0xDD, 0x78, 0x10, 0x00, 0x03, 0xC0, 0x02, 0x80};
const Bytes replicationInStereo{0xDD, 0x78, 0x10, 0x00, 0x03, 0xC0, 0x02, 0x95, 0xB0, 0x17, 0xFE, 0x00, 0x00};

// Noise in mono at 24,000 Hz, with the payload in each frame.
Bytes noiseWith(const Bytes& payload) {
    const std::string file = ::test::soundFile(
        "noise.aac", "-af 'aeval=0.2*(random(0)-0.5)|0' -ac 1 -ar 24000 -c:a aac -aac_pns 0 -b:a 64k", 2);
    Bytes stream;
    for (const Bytes& block : blocksOfAdts(readBytes(file))) {
        // The header still tells 24,000 Hz and one channel; only the payload reveals that the
        // sound has twice the rate, or a second channel.
        const Bytes frame = inAdts(withFillElement(block, payload), 24000, 1);
        stream.insert(stream.end(), frame.begin(), frame.end());
    }
    return stream;
}

std::vector<int16_t> channelOf(const std::vector<int16_t>& interleaved, size_t channel, size_t channels) {
    std::vector<int16_t> samples;
    for (size_t i = channel; i < interleaved.size(); i += channels)
        samples.push_back(interleaved[i]);
    return samples;
}

double level(const std::vector<int16_t>& samples) {
    // The small addend keeps the logarithm finite: pure silence gives -90 dB. There has to be at
    // least one sample.
    double sum = 0;
    for (const int16_t sample : samples)
        sum += sample * sample;
    return 10 * std::log10(sum / static_cast<double>(samples.size()) + 1e-9);
}

// The mean level between two frequencies, in dB; from blocks in the middle.
double levelBetween(const std::vector<int16_t>& samples, double from, double to) {
    constexpr int size = 960; // lines 50 Hz apart at 48,000 Hz
    // A plain Fourier sum for each line. Blocks 20 to 39 are the samples from 19,200 to 38,399, so
    // at least 38,400 are needed, in mono. The sum is not divided by the 20 blocks, so only
    // differences between two results mean something.
    double sum = 0;
    int lines = 0;
    for (int line = static_cast<int>(from / 50); line < to / 50; ++line, ++lines)
        for (size_t block = 20; block < 40; ++block) {
            double re = 0, im = 0;
            for (int n = 0; n < size; ++n) {
                // The window falls to zero at the edges, which keeps the loud core from leaking
                // into the quiet lines far above it.
                const double window = 0.5 - 0.5 * std::cos(2 * std::numbers::pi * n / size);
                const double angle = 2 * std::numbers::pi * line * n / size;
                re += window * samples[block * size + n] * std::cos(angle);
                im += window * samples[block * size + n] * std::sin(angle);
            }
            sum += re * re + im * im;
        }
    return 10 * std::log10(sum / lines + 1e-9);
}

TEST(AacHighEfficiency, FillsTheUpperBand) {
    TableDecoder decoder(adts);
    const auto sound = decoder.decode({noiseWith(replication)});
    EXPECT_EQ(decoder.get(codec_param::sampleRate), 48000u);
    const double core = levelBetween(sound, 1000, 4500);
    // Both limits stay inside the replicated band of 4,875 to 9,750 Hz, away from its edges; the
    // next check starts well above it.
    EXPECT_GT(levelBetween(sound, 5200, 9400), core - 40);
    EXPECT_LT(levelBetween(sound, 10'500, 23'000), core - 60);
}

TEST(AacHighEfficiency, SpreadsMonoToStereo) {
    const Bytes stream = noiseWith(replicationInStereo);
    TableDecoder decoder(adts);
    decoder.give(stream);
    std::vector<int16_t> sound;
    for (auto frame = decoder.take(); frame.result == 0; frame = decoder.take()) {
        // A core frame of 1024 samples doubles to 2048 with the rate, times two channels.
        ASSERT_EQ(frame.samples.size(), 4096u);
        ASSERT_EQ(frame.format, (KWAudioFormat{48000, 2, 16}));
        sound.insert(sound.end(), frame.samples.begin(), frame.samples.end());
    }
    EXPECT_NEAR(level(channelOf(sound, 0, 2)) - level(channelOf(sound, 1, 2)), 25, 1);
}

TEST(AacHighEfficiency, ToolsCanBeSwitchedOff) {
    const Bytes stream = noiseWith(replicationInStereo);
    const auto formatWithout = [&](uint32_t tool) {
        TableDecoder decoder(adts);
        decoder.set(tool, 1);
        decoder.give(stream);
        return decoder.take().format;
    };
    EXPECT_EQ(formatWithout(param::parametricStereoOff), (KWAudioFormat{48000, 1, 16}));
    // Without replication the second channel is gone too, since the stereo data travels inside the
    // replication payload.
    EXPECT_EQ(formatWithout(param::sbrOff), (KWAudioFormat{24000, 1, 16}));
}

TEST(AacHighEfficiency, CanBePlayedWithoutItsTools) {
    const Bytes stream = noiseWith(replicationInStereo);
    const std::string file = ::test::scratchFolder() / "core.aac";
    ::test::writeFile(file, {stream.begin(), stream.end()});
    for (const auto& [coreOnly, rate] : {std::pair{false, 48000u}, {true, 24000u}}) {
        auto opened = MediaSource::open({file, {}}, nullptr, {});
        // The decoder works on a source that opened still owns, so opened has to live longer, as
        // the order of these two lines ensures.
        CKWAudioDecode decode(*std::get<std::unique_ptr<MediaSource>>(opened));
        ASSERT_EQ(decode.open(coreOnly), 0);
        std::vector<int16_t> samples;
        ASSERT_EQ(decode.read(samples), 0);
        EXPECT_EQ(decode.sampleRate(), rate);
    }
}

TEST(AacHighEfficiency, SoundsAsInThePackagedDecoder) {
    for (const auto& [payload, channels] :
         {std::pair{replication, size_t{1}}, std::pair{replicationInStereo, size_t{2}}}) {
        const Bytes stream = noiseWith(payload);
        const std::string file = ::test::scratchFolder() / "efficient.aac";
        ::test::writeFile(file, {stream.begin(), stream.end()});
        const auto ours = TableDecoder(adts).decode({stream});
        const auto theirs = packagedDecoder(file); // always in stereo
        for (size_t channel = 0; channel < channels; ++channel) {
            // Mono is held against the left channel of the packaged decoder. Only the rms is
            // limited here, not the largest difference as for plain AAC.
            const auto one = channelOf(ours, channel, channels), other = channelOf(theirs, channel, 2);
            EXPECT_EQ(one.size(), other.size());
            EXPECT_LT(difference(one, other).rms, 1);
        }
    }
}

} // namespace
} // namespace tonvale::aac
