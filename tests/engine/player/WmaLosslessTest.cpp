#include "AudioDecode.h"
#include "BitWriter.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

using namespace tonvale;
using test::BitWriter;

constexpr size_t frameLength = 2048;
constexpr size_t blockSize = 16384;
constexpr unsigned lengthBits = 18; // of a frame; follows from the block's size
constexpr size_t room = blockSize - 3;
constexpr size_t hardBlock = 4;

// There is no encoder, but the format also takes plain samples: frame `n` has a level of its own.
// Frames run on from block to block. The first one in `hardBlock` builds on the song's very first,
// so that after a seek no sound can start in that block.
class Song final : public MediaSource {
public:
    explicit Song(bool tellsLengths)
        : stream_{.codec = audio_codec::wma,
                  .header = KWWmaHeader{.streamNumber = 1,
                                        .formatTag = 0x163,
                                        .channels = 1,
                                        .sampleRate = 44100,
                                        .blockAlign = blockSize,
                                        .bitsPerSample = 16,
                                        .version = 3,
                                        .encoderOptions = tellsLengths ? 0x40U : 0U},
                  .cookie = {},
                  .format = {44100, 1, 16}} {
        BitWriter frames;
        std::vector<size_t> starts; // of each block's first frame, in bits
        for (unsigned n = 0; n < 100; ++n) {
            const size_t block = frames.size() / 8 / room;
            const bool opensBlock = block == blocks_.size();
            if (opensBlock) {
                blocks_.emplace_back().firstSample = int64_t(n * frameLength);
                starts.push_back(frames.size());
            }
            const BitWriter frame = frameOf(n, opensBlock && block == hardBlock);
            if (tellsLengths)
                frames.write(unsigned(lengthBits + frame.size() + 2), lengthBits);
            frames.append(frame);
            frames.write(1, tellsLengths ? 2 : 1); // another one follows
        }
        const std::vector<uint8_t> bytes = frames.bytes(blocks_.size() * room);
        for (size_t i = 0; i < blocks_.size(); ++i) {
            BitWriter head; // of a packet with a single payload, and of the block
            for (const unsigned byte : {0, 0, 0, 0, 0, 0, 0, 0, 1})
                head.write(byte, 8);
            head.write(i % 16, 4);
            head.write(unsigned(starts[i] - i * room * 8), 2 + lengthBits);
            blocks_[i].data = head.bytes();
            blocks_[i].data.insert(blocks_[i].data.end(), bytes.begin() + ptrdiff_t(i * room),
                                   bytes.begin() + ptrdiff_t((i + 1) * room));
        }
    }

    const AudioStream& audio() const override { return stream_; }
    const VideoStream* video() const override { return nullptr; }
    int64_t size() const override { return -1; }
    int64_t firstFrameOffset() const override { return 0; }
    int32_t httpStatus() const override { return 0; }
    int32_t read(MediaFrame& frame) override {
        if (next_ == blocks_.size())
            return source_result::ended;
        frame = blocks_[next_++];
        return 0;
    }
    int32_t seek(int64_t timeMs) override {
        const auto later = std::ranges::upper_bound(blocks_, timeMs * 441 / 10, {}, &MediaFrame::firstSample);
        next_ = size_t(std::max<ptrdiff_t>(0, later - blocks_.begin() - 2)); // with one as run-up
        return 0;
    }

private:
    static BitWriter frameOf(unsigned n, bool buildsOnFirst) {
        BitWriter frame;
        frame.write(0b10, 2); // one tile, nothing to skip
        if (n == 0)           // the settings of a filter with 16 taps, for others to build on
            frame.write(0b1'0000'0'000'0000001'0000'000'00000000, 31);
        else
            frame.write(0, 1);
        if (n == 0 || buildsOnFirst) {
            frame.write(0b000, 3); // filtered silence
        } else {
            frame.write(0b11'01000, 7); // plain samples without their lower 8 bits
            for (size_t i = 0; i < frameLength; ++i)
                frame.write(n, 8);
        }
        return frame;
    }

    AudioStream stream_;
    std::vector<MediaFrame> blocks_;
    size_t next_ = 0;
};

TEST(WmaLossless, IsHeardFromTheVeryPlaceAfterASeek) {
    for (const bool tellsLengths : {false, true}) {
        Song song(tellsLengths);
        CKWAudioDecode decode(song);
        ASSERT_EQ(decode.open(), 0);
        for (const int timeMs : {1000, 1400, 2000, 3000}) { // 2000: right behind the hard block
            SCOPED_TRACE(testing::Message() << timeMs << " ms, lengths " << tellsLengths);
            ASSERT_EQ(decode.seek(timeMs), 0);
            std::vector<int16_t> heard;
            ASSERT_EQ(decode.read(heard), 0);
            const size_t place = size_t(timeMs) * 441 / 10;
            const size_t left = frameLength - place % frameLength;
            const auto level = int16_t(place / frameLength << 8);
            const auto change = std::ranges::find_if(heard, [&](int16_t sample) { return sample != level; });
            EXPECT_EQ(change - heard.begin(), ptrdiff_t(left * 2));
        }
    }
}

} // namespace
