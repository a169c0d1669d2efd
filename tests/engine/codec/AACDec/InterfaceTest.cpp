/*
 * Drives the decoder through TableDecoder as a caller would: streams are given in pieces, frames
 * taken one at a time, parameters set and read. The streams start from encoded fixtures, which
 * blocksOfAdts takes apart and the helpers here wrap again as ADTS, ADIF or LOAS, often with a
 * fault put in on purpose. Expected sound mostly comes from an undisturbed decoding of the same
 * blocks. The last tests go below the interface, to scaling and noise, or feed hand-made blocks.
 */
#include "AacDecoder.h"
#include "BlockWriter.h"
#include "NoiseSubstitution.h"
#include "Results.h"
#include "SampleFiles.h"
#include "TableDecoder.h"

#include <gmock/gmock.h>

namespace tonvale::aac {
namespace {

using namespace ::tonvale::test;
using ::test::soundFile;
using testing::ElementsAre;

constexpr auto raw = static_cast<uint32_t>(StreamForm::raw);
constexpr auto adts = static_cast<uint32_t>(StreamForm::adts);
constexpr auto adif = static_cast<uint32_t>(StreamForm::adif);
constexpr auto loas = static_cast<uint32_t>(StreamForm::loas);

Bytes stereoStream() {
    return readBytes(soundFile("stereo.aac", "-c:a aac -aac_pns 0 -b:a 128k", 2));
}

// Writes new headers for 44,100 Hz and two channels, so it suits only streams like stereoStream.
std::vector<Bytes> framesOf(const Bytes& stream) {
    std::vector<Bytes> frames;
    for (const Bytes& block : blocksOfAdts(stream))
        frames.push_back(inAdts(block, 44100, 2));
    return frames;
}

template <class T>
std::vector<T> joined(const std::vector<std::vector<T>>& parts) {
    std::vector<T> whole;
    for (const auto& part : parts)
        whole.insert(whole.end(), part.begin(), part.end());
    return whole;
}

TEST(AacInterface, FramesMayLieAcrossInputs) {
    const Bytes stream = stereoStream();
    const auto whole = TableDecoder(adts).decode({stream});

    // The first 100 bytes hold the header but not the whole frame, which has to be kept until the
    // rest arrives.
    const Bytes first = framesOf(stream)[0];
    TableDecoder decoder(adts);
    decoder.give(Bytes(first.begin(), first.begin() + 100));
    const auto early = decoder.take();
    EXPECT_EQ(early.result, codec_result::needMoreInput);
    EXPECT_TRUE(early.samples.empty());
    decoder.give(Bytes(first.begin() + 100, first.end()));
    const auto late = decoder.take();
    EXPECT_EQ(late.result, codec_result::ok);
    EXPECT_EQ(late.samples.size(), 2048u);
    EXPECT_EQ(late.format, (KWAudioFormat{44100, 2, 16}));

    // Pieces of 1 and 3 bytes cut even the seven header bytes apart, while 20,000 bytes hold many
    // frames at once.
    for (const size_t piece : {1, 3, 100, 1000, 20'000}) {
        std::vector<Bytes> pieces;
        for (size_t place = 0; place < stream.size(); place += piece)
            pieces.emplace_back(stream.begin() + place,
                                stream.begin() + std::min(place + piece, stream.size()));
        EXPECT_EQ(TableDecoder(adts).decode(pieces), whole) << piece;
    }
}

// Of an LC stream at 44,100 Hz; each element in front is a pair or a single channel.
Bytes adifHeader(const std::vector<bool>& isPair) {
    BitWriter header;
    for (const char letter : {'A', 'D', 'I', 'F'})
        header.write(static_cast<unsigned>(letter), 8);
    header.write(0b0001, 4);  // no copyright, variable rate
    header.write(128000, 23); //
    header.write(0, 4 + 4);   // one program, tag
    header.write(1, 2);       // LC
    header.write(4, 4);       // 44,100 Hz
    header.write(static_cast<unsigned>(isPair.size()), 4);
    // No side, back or low-frequency elements, no data or coupling ones, and no mixdown.
    header.write(0, 4 + 4 + 2 + 3 + 4 + 1 + 1 + 1);
    for (const bool pair : isPair)
        header.write(pair ? 0b10000 : 0, 5);
    // The comment's length starts on a whole byte, so the bits are rounded up first: with one
    // element 102 bits become 13 bytes, and the length is the 14th.
    Bytes bytes = header.bytes();
    bytes.push_back(0); // no comment
    return bytes;
}

TEST(AacInterface, AdifTellsItsChannelMode) {
    for (const auto& [isPair, mode] : {std::pair{std::vector{true}, ChannelMode::stereo},
                                       {{false}, ChannelMode::mono},
                                       {{false, false}, ChannelMode::dualOrProgram},
                                       {{false, true}, ChannelMode::many}}) {
        TableDecoder decoder(raw);
        // A raw decoder takes an ADIF header as its configuration as well, without any sound
        // behind it.
        ASSERT_EQ(decoder.setHeader(adifHeader(isPair)), 0);
        EXPECT_EQ(decoder.get(param::channelMode), static_cast<uint32_t>(mode));
    }
}

TEST(AacInterface, AdifGoesOnFromAnyCut) {
    const Bytes stream = stereoStream();
    const auto whole = TableDecoder(adts).decode({stream});
    Bytes file = adifHeader({true});
    for (const Bytes& block : blocksOfAdts(stream))
        file.insert(file.end(), block.begin(), block.end());

    std::vector<Bytes> pieces;
    // Blocks in ADIF carry no length, so the decoder finds their ends only by reading them. Cuts
    // each 700 bytes take no heed of those ends, and a block that is cut has to be read again
    // without a trace of the first attempt.
    for (size_t place = 0; place < file.size(); place += 700)
        pieces.emplace_back(file.begin() + place, file.begin() + std::min(place + 700, file.size()));
    TableDecoder decoder(adif);
    EXPECT_EQ(decoder.decode(pieces), whole);
    EXPECT_EQ(decoder.get(codec_param::sampleRate), 44100u);
}

TEST(AacInterface, DamagedSampleCostsOnlyItself) {
    const auto blocks = blocksOfAdts(stereoStream());
    TableDecoder decoder(raw);
    ASSERT_EQ(decoder.setHeader({0x12, 0x10}), 0);
    decoder.give(blocks[5]);
    ASSERT_EQ(decoder.take().result, codec_result::ok);
    decoder.give(Bytes(blocks[6].begin(), blocks[6].begin() + 60)); // cut off
    // In raw form each input is a whole block, so a short one is an error and not a wait for more.
    // The next take shows that its rest has been dropped.
    EXPECT_EQ(decoder.take().result, result::syntaxError);
    EXPECT_EQ(decoder.take().result, codec_result::needMoreInput);
    decoder.give(blocks[7]);
    EXPECT_EQ(decoder.take().result, codec_result::ok);
}

TEST(AacInterface, FindsItsWayThroughGarbageBetweenFrames) {
    const auto frames = framesOf(stereoStream());
    // Two false headers are hidden in it. The one from 0xFF 0xF1 has rate index 15, the one from
    // 0xFF 0xF9 a length of 0, less than the header itself.
    const Bytes garbage{0x00, 0xFF, 0xF1, 0xFC, 0x55, 0xFF, 0xF9, 0x50, 0x80, 0x00, 0x1F, 0xFC};
    const Bytes stream =
        joined<uint8_t>({garbage, frames[0], garbage, frames[1], frames[2], garbage, frames[3]});
    EXPECT_EQ(TableDecoder(adts).decode({stream}),
              TableDecoder(adts).decode({frames[0], frames[1], frames[2], frames[3]}));
}

TEST(AacInterface, SeveralBlocksInOneFrameAreAllHeard) {
    const auto blocks = blocksOfAdts(stereoStream());
    Bytes frame = inAdts(joined<uint8_t>({blocks[0], blocks[1], blocks[2]}), 44100, 2);
    // The low two bits of the seventh byte count the blocks less one, so 2 means three. inAdts has
    // left them at 0.
    frame[6] |= 2;
    EXPECT_EQ(TableDecoder(adts).decode({frame}),
              TableDecoder(adts).decode({joined<uint8_t>(
                  {inAdts(blocks[0], 44100, 2), inAdts(blocks[1], 44100, 2), inAdts(blocks[2], 44100, 2)})}));
}

// A configuration of two payloads a frame, for this coder.
BitWriter multiplexConfig(const BitWriter& coder) {
    BitWriter config;
    config.write(0, 1 + 1); // own configuration, version 0
    config.write(1, 1);     // same time framing
    config.write(1, 6);     // two payloads
    config.write(0, 4 + 3); // one program, one layer
    // Appended bit by bit: 13 or 22 bits of coder leave all that follows off the byte borders.
    config.append(coder);
    // Type 0 means that each payload tells its own length, which inMultiplex writes in front of
    // it.
    config.write(0, 3 + 3); // GASpecificConfig, frame length type
    config.write(0xFF, 8);  // buffer fullness
    config.write(0, 1 + 1); // no other data, no checksum
    return config;
}

// A LOAS frame whose payloads start in the middle of a byte.
Bytes inMultiplex(BitWriter content, const Bytes& first, const Bytes& second) {
    for (const Bytes& block : {first, second}) {
        // The length is a sum of bytes that ends with the first one below 255: 371 is 255 and 116,
        // and exactly 255 is 255 and 0.
        size_t length = block.size();
        for (; length >= 255; length -= 255)
            content.write(255, 8);
        content.write(static_cast<unsigned>(length), 8);
        content.append(BitWriter(block));
    }
    const Bytes bytes = content.bytes();
    BitWriter frame;
    frame.write(0x2B7, 11);
    frame.write(static_cast<unsigned>(bytes.size()), 13);
    frame.append(BitWriter(bytes));
    return frame.bytes();
}

TEST(AacInterface, SeveralPayloadsInOneMultiplexFrameAreAllHeard) {
    const auto blocks = blocksOfAdts(stereoStream());
    const auto expected = TableDecoder(adts).decode(
        {joined<uint8_t>({inAdts(blocks[0], 44100, 2), inAdts(blocks[1], 44100, 2)})});
    BitWriter plain, parametricStereo;
    // The three bits left out are zeros that multiplexConfig writes for both coders.
    plain.write(0x1210 >> 3, 13);                     // LC, 44,100 Hz, two channels
    // Type 29 in 5 bits, then rate index 4 and two channels in 4 bits each. The blocks are the
    // same as for plain, so the sound has to be too.
    parametricStereo.write(29 << 8 | 4 << 4 | 2, 13); // the same rate and channels
    parametricStereo.write(4 << 5 | 2, 4 + 5);        // the whole sound's rate, LC below it
    for (const BitWriter& coder : {plain, parametricStereo}) {
        const Bytes frame = inMultiplex(multiplexConfig(coder), blocks[0], blocks[1]);
        TableDecoder decoder(loas);
        EXPECT_EQ(decoder.decode({frame}), expected);

        // After garbage the multiplex is found again.
        decoder.give(joined<uint8_t>({{1, 2, 3}, frame}));
        // The three bytes in front cost one error of their own; the frame behind them is then
        // decoded in full.
        EXPECT_EQ(decoder.take().result, result::unsupported);
        EXPECT_EQ(decoder.take().result, codec_result::ok);

        // A frame without a configuration takes what the caller has set since.
        const KWAudioFormat odd{44099, 2, 16};
        // A whole format is taken as it is, and the odd rate shows only at the next frame. Setting
        // the rate alone refuses it at once, as ParametersAreCheckedAndReported expects.
        decoder.table.SetParam(decoder.handle, codec_param::format, &odd);
        BitWriter asBefore;
        // This single bit says that the configuration stays as before, so the payloads begin right
        // after it.
        asBefore.write(1, 1);
        decoder.give(inMultiplex(asBefore, blocks[0], blocks[1]));
        EXPECT_EQ(decoder.take().result, result::badSampleRate);
    }
}

TEST(AacInterface, FrameWaitsForRoomEnough) {
    TableDecoder decoder(adts);
    decoder.give(framesOf(stereoStream())[0]);
    // A frame needs 1024 * 2 samples of 2 bytes, 4096 in all. Two bytes less must neither give
    // part of it nor lose it, and the last take shows that it is given only once.
    const auto refused = decoder.take(4094);
    EXPECT_EQ(refused.result, codec_result::outputTooSmall);
    EXPECT_TRUE(refused.samples.empty());
    EXPECT_EQ(decoder.take(4096).samples.size(), 2048u);
    EXPECT_EQ(decoder.take(4096).result, codec_result::needMoreInput);
}

TEST(AacInterface, FirstFrameAfterASeekOnlyPrimes) {
    const auto frames = framesOf(stereoStream());
    const auto whole = TableDecoder(adts).decode(frames);
    TableDecoder decoder(adts);
    // Leaves sound of the first frames in the decoder, which would spoil frame 20 if the flush did
    // not clear it.
    decoder.decode({frames.begin(), frames.begin() + 3});
    decoder.set(codec_param::flush, 1);
    decoder.give(joined<uint8_t>({frames[20], frames[21]}));
    const auto primed = decoder.take();
    EXPECT_EQ(primed.result, codec_result::ok);
    EXPECT_TRUE(primed.samples.empty());
    // Each frame overlaps with the one before. Frame 20 lacks its forerunner and gives no samples,
    // but with it frame 21 is exactly as in unbroken decoding.
    EXPECT_EQ(decoder.take().samples, std::vector(whole.begin() + 21 * 2048, whole.begin() + 22 * 2048));
}

TEST(AacInterface, SixChannelsBecomeTwo) {
    const Bytes stream = readBytes(soundFile(
        "six.aac",
        "-af 'aeval=1000/32768|0|2000/32768|0|0|0,channelmap=0|1|2|3|4|5:5.1' -c:a aac -aac_pns 0 -b:a 640k",
        1));
    TableDecoder all(adts);
    all.set(param::outputMode, 0);
    const auto six = all.decode({stream});
    TableDecoder decoder(adts);
    decoder.give(stream);
    int16_t settled = 0;
    for (size_t moment = 0;;) {
        const auto frame = decoder.take(4096);
        if (frame.result == codec_result::needMoreInput)
            break;
        ASSERT_EQ(frame.result, codec_result::ok);
        ASSERT_EQ(frame.samples.size(), 2048u);
        for (size_t i = 0; i < 1024; ++i, ++moment) {
            const int16_t* slots = &six[moment * 6]; // left, centre, right, back left, back right, LFE
            // Each product is cut to a whole number on its own, as the exact comparison below
            // requires. With 1000 on the left and 2000 in the centre: 2000 * 5818 / 8192 = 1420,
            // the sum is 2420, and 2420 * 5248 / 16384 = 775.
            const int sum = slots[0] + slots[1] * 5818 / 8192 + slots[3] * 5818 / 8192;
            ASSERT_EQ(frame.samples[2 * i], sum * 5248 / 16384);
            // Almost half a second in, when the constant input has long settled.
            if (moment == 20'000)
                settled = frame.samples[2 * i];
        }
    }
    EXPECT_NEAR(settled, 775, 2);
}

// Of layouts without a number of their own the stream itself describes the channels.
TEST(AacInterface, ChannelsMayBeDescribedByAProgramConfiguration) {
    const Bytes stream = readBytes(
        soundFile("side.aac",
                  "-af 'aeval=1000/32768|0|2000/32768|0|0|0,channelmap=0|1|2|3|4|5:5.1(side)' -c:a aac "
                  "-aac_pns 0 -b:a 640k",
                  1));
    const auto inFrames = TableDecoder(adts).decode({stream});
    ASSERT_GT(inFrames.size(), 40'000u);
    // Index 40,000 is the left sample of moment 20,000, with the same input and mixing as in
    // SixChannelsBecomeTwo.
    EXPECT_NEAR(inFrames[40'000], 775, 2);

    TableDecoder decoder(raw);
    // Channel configuration 0 in the first two bytes says that a description of the channels
    // follows. The count below is that of the coded channels, while decode still gives two.
    ASSERT_EQ(decoder.setHeader({0x12, 0x00, 0x05, 0x08, 0x44, 0x00, 0x20, 0x00, 0xC4, 0x00}), 0);
    EXPECT_EQ(decoder.get(codec_param::channelCount), 6u);
    EXPECT_EQ(decoder.decode(blocksOfAdts(stream)), inFrames);
}

TEST(AacInterface, ChannelsAreArrangedAsAsked) {
    const Bytes frame = framesOf(stereoStream())[10];
    const auto stereo = TableDecoder(adts).decode({frame});
    const auto inMode = [&](OutputMode mode) {
        // A new decoder for each mode, so that the frame meets the same empty overlap as in the
        // stereo decoding.
        TableDecoder decoder(adts);
        decoder.set(param::outputMode, static_cast<uint32_t>(mode));
        return decoder.decode({frame});
    };
    const auto left = inMode(OutputMode::leftTwice);
    const auto right = inMode(OutputMode::rightTwice);
    const auto mono = inMode(OutputMode::averagedToMono);
    ASSERT_EQ(mono.size(), 1024u);
    for (size_t i = 0; i < 1024; ++i) {
        ASSERT_THAT((std::array{left[2 * i], left[2 * i + 1]}), ElementsAre(stereo[2 * i], stereo[2 * i]));
        ASSERT_THAT((std::array{right[2 * i], right[2 * i + 1]}),
                    ElementsAre(stereo[2 * i + 1], stereo[2 * i + 1]));
        // The sum is taken as int, so two loud samples cannot overflow; halves go towards zero, -3
        // and 0 giving -1.
        ASSERT_EQ(mono[i], (stereo[2 * i] + stereo[2 * i + 1]) / 2);
    }
}

TEST(AacInterface, ParametersAreCheckedAndReported) {
    TableDecoder decoder(raw);
    KWAudioFormat format;
    EXPECT_EQ(decoder.table.GetParam(decoder.handle, codec_param::format, &format), 0);
    EXPECT_EQ(format, (KWAudioFormat{44100, 2, 16}));
    EXPECT_EQ(decoder.set(codec_param::sampleRate, 44099), result::badSampleRate);
    // A refused value leaves the old one in place.
    EXPECT_EQ(decoder.get(codec_param::sampleRate), 44100u);
    EXPECT_EQ(decoder.set(codec_param::channelCount, 9), result::badChannelCount);
    EXPECT_EQ(decoder.set(param::profile, 3), result::unsupported);
    EXPECT_EQ(decoder.set(0x2020009, 1), codec_result::badArgument);

    EXPECT_EQ(decoder.setHeader({0x11, 0xA8}), 0); // LC, 48,000 Hz, configuration 5
    EXPECT_EQ(decoder.get(codec_param::channelCount), 6u);
    EXPECT_EQ(decoder.get(codec_param::sampleRate), 48000u);
    // Rate index 15 is followed by the rate itself in 24 bits, here off the byte borders: 0x5622
    // is 22,050, and one bit further it is 44,100.
    EXPECT_EQ(decoder.setHeader({0x17, 0x80, 0x56, 0x22, 0x10}), 0); // LC, an explicit 44,100 Hz
    EXPECT_EQ(decoder.get(codec_param::sampleRate), 44100u);
    EXPECT_EQ(decoder.setHeader({0x17, 0x80, 0x56, 0x20, 0x10}), 0); // 44,096 Hz
    // The first three bits are 7, the end of a block, so there is nothing but the rate to fail on.
    decoder.give(Bytes{0xE0, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_EQ(decoder.take().result, result::badSampleRate);
}

TEST(AacInterface, SixthScalableRateHeaderIsRefused) {
    const Bytes block = blocksOfAdts(stereoStream())[0];
    // One decoder takes all six frames, as the refusal depends on those it has seen before.
    TableDecoder decoder(adts);
    constexpr int scalableRate = 3;
    std::vector<int32_t> results;
    for (int i = 0; i < 6; ++i) {
        decoder.give(inAdts(block, 44100, 2, scalableRate));
        results.push_back(decoder.take().result);
    }
    EXPECT_THAT(results, ElementsAre(0, 0, 0, 0, 0, result::unsupported));
}

// Both bands have one value; a scale can only rise by 60 at a time.
PlannedBlock twoValues(PlannedBand first, PlannedBand second) {
    PlannedBlock block;
    block.channels.resize(1);
    block.channels[0].ics.bands = 2;
    block.channels[0].bands = {first, second};
    return block;
}

TEST(AacTools, ScalesQuantisedValues) {
    const Bytes block = writeBlock(twoValues({11, 100, {8, 0, 0, 0}}, {11, 104, {0, 0, 0, -27}}));
    BitReader reader(block);
    // readSingleChannel starts behind these seven bits, so they have to be read here.
    reader.read(3 + 4); // element and its tag
    ChannelElement element;
    ASSERT_TRUE(readSingleChannel(reader, {bandTable(4), object_type::lowComplexity, 0}, element));
    EXPECT_FLOAT_EQ(element.channel[0].spectrum[0], 512);
    EXPECT_FLOAT_EQ(element.channel[0].spectrum[7], -81 * 2 * 32);
}

TEST(AacTools, RefusesValuesBeyondAllSound) {
    TableDecoder decoder(adts);
    // From 100 the scale reaches 200 only by way of 160, hence the silent first band. 8000 to the
    // power 4/3 is 160,000, and scale 200 multiplies it by 2 to the power 25.
    decoder.give(
        inAdts(writeBlock(twoValues({11, 160, {0, 0, 0, 0}}, {11, 200, {8000, 0, 0, 0}})), 44100, 1));
    EXPECT_EQ(decoder.take().result, result::syntaxError);
}

TEST(AacTools, NoiseIsTheSameEachTime) {
    // A new generator starts from a fixed state and each call moves it on, so the order of the
    // four checks matters.
    NoiseSubstitution noise;
    EXPECT_EQ(noise.next(), 15470);
    EXPECT_EQ(noise.next(), 18256);
    EXPECT_EQ(noise.next(), -11828);
    EXPECT_EQ(noise.next(), -21767);
}

} // namespace
} // namespace tonvale::aac
