#pragma once

#include "SoundSource.h"

namespace tonvale {

// AAC behind a single header, without any mark between its frames: the decoder
// finds them by decoding, so a seek starts again at the beginning. Cut into
// pieces of one size, whose times are estimates from the header's bit rate.
class AdifSource : public SoundSource {
public:
    [[nodiscard]] static Opened open(std::unique_ptr<DataReader> reader, int64_t start);

    int64_t firstFrameOffset() const override { return start_; }
    int32_t read(MediaFrame& frame) override;
    int32_t seek(int64_t timeMs) override;

private:
    AdifSource(std::unique_ptr<DataReader> reader, int64_t start)
        : SoundSource(std::move(reader)), start_(start), position_(start) {}
    bool readHeader();

    int64_t start_;
    int64_t position_;
    uint32_t bitRate_ = 0;
};

} // namespace tonvale
