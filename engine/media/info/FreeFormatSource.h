#pragma once

#include "FrameStream.h"
#include "SoundSource.h"

namespace tonvale {

// An MP3 whose frames don't tell their length, which libavformat doesn't read.
// Such files are rare, so a seek simply reads on from the first frame.
class FreeFormatSource : public SoundSource {
public:
    // Whether the bytes are the beginning of one.
    [[nodiscard]] static bool isOne(std::span<const uint8_t> bytes);
    [[nodiscard]] static Opened open(std::unique_ptr<DataReader> reader, int64_t start);

    int64_t firstFrameOffset() const override { return start_; }
    int32_t read(MediaFrame& frame) override;
    int32_t seek(int64_t timeMs) override;

private:
    FreeFormatSource(std::unique_ptr<DataReader> reader, int64_t start)
        : SoundSource(std::move(reader)), start_(start), position_(start) {}
    int32_t readHeader();
    int32_t nextFrame(mp3::Frame& frame);
    void restart();

    int64_t start_;
    int64_t position_;
    std::vector<uint8_t> piece_;
    mp3::FrameStream frames_;
    int64_t frameLength_ = 0; // sample frames
    int64_t nextSample_ = 0;
};

} // namespace tonvale
