#pragma once

#include "SoundSource.h"

#include <optional>

namespace tonvale {

// Windows Media files. Their decoder wants whole data packets, which
// libavformat takes apart.
class AsfSource : public SoundSource {
public:
    [[nodiscard]] static Opened open(std::unique_ptr<DataReader> reader, int64_t start);

    int64_t firstFrameOffset() const override { return firstPacket_; }
    int32_t read(MediaFrame& frame) override;
    int32_t seek(int64_t timeMs) override;

private:
    explicit AsfSource(std::unique_ptr<DataReader> reader) : SoundSource(std::move(reader)) {}
    int32_t readHeader(int64_t start);
    void takeFileProperties(const std::vector<uint8_t>& object);
    void takeStreamProperties(const std::vector<uint8_t>& object);
    int32_t readPacket(int64_t index);
    std::optional<int64_t> timeOf(int64_t index);

    uint32_t packetSize_ = 0;
    uint32_t streamNumber_ = 0;
    int64_t preroll_ = 0; // milliseconds added to every time in the file
    int64_t firstPacket_ = 0;
    int64_t packetCount_ = 0;
    int64_t next_ = 0;
    std::vector<uint8_t> packet_;
    int64_t packetTime_ = -1; // -1: nothing of our stream in it
};

} // namespace tonvale
