#include "AdifSource.h"

#include <algorithm>

namespace tonvale {
namespace {

class Bits {
public:
    explicit Bits(const std::vector<uint8_t>& bytes) : bytes_(bytes) {}
    uint32_t take(int count) {
        uint32_t value = 0;
        for (; count > 0; --count, ++position_)
            value = value << 1 |
                    (position_ / 8 < bytes_.size() ? bytes_[position_ / 8] >> (7 - position_ % 8) & 1 : 0);
        return value;
    }

private:
    const std::vector<uint8_t>& bytes_;
    size_t position_ = 0;
};

} // namespace

MediaSource::Opened AdifSource::open(std::unique_ptr<DataReader> reader, int64_t start) {
    std::unique_ptr<AdifSource> source(new AdifSource(std::move(reader), start));
    if (!source->readHeader())
        return MediaFailure{source_result::cannotOpen, source->httpStatus()};
    return source;
}

bool AdifSource::readHeader() {
    static constexpr uint32_t rates[] = {96000, 88200, 64000, 48000, 44100, 32000,
                                         24000, 22050, 16000, 12000, 11025, 8000};
    std::vector<uint8_t> header(4096); // the longest header with one layout and its comment is shorter
    header.resize(size_t(readFully(*reader_, start_, header.data(), int32_t(header.size()))));

    Bits bits(header);
    bits.take(32); // "ADIF"
    if (bits.take(1))
        bits.take(72); // copyright identifier
    bits.take(2);
    const bool isVariable = bits.take(1);
    bitRate_ = bits.take(23);
    bits.take(4); // layouts behind the first one
    if (!isVariable)
        bits.take(20); // buffer fullness

    bits.take(4 + 2); // the layout's tag and profile
    const uint32_t rate = bits.take(4);
    const uint32_t positions = bits.take(4) + bits.take(4) + bits.take(4); // front, side, back
    const uint32_t lowFrequency = bits.take(2);
    bits.take(3 + 4);                // associated data, coupling
    for (const int size : {4, 4, 3}) // mix-downs, each only when its flag is set
        if (bits.take(1))
            bits.take(size);
    uint32_t channels = lowFrequency;
    for (uint32_t i = 0; i < positions; ++i) {
        channels += 1 + bits.take(1); // a single channel or a pair
        bits.take(4);
    }
    if (rate >= std::size(rates) || channels == 0 || channels > 8)
        return false;

    audio_.codec = fourCC(" AAC");
    audio_.subtype = fourCC("ADIF");
    audio_.format = {rates[rate], channels, 16};
    audio_.header = std::move(header);
    if (reader_->size() > 0 && bitRate_ > 0)
        audio_.durationMs = (reader_->size() - start_) * 8000 / bitRate_;
    return true;
}

int32_t AdifSource::read(MediaFrame& frame) {
    frame.data.resize(2048); // the decoder keeps at most 8,200 bytes over
    const int32_t count = reader_->readAt(position_, frame.data.data(), int32_t(frame.data.size()));
    if (count <= 0)
        return count == 0 ? source_result::ended : source_result::cannotOpen;
    frame.data.resize(size_t(count));
    frame.kind = MediaFrame::Kind::audio;
    frame.firstByteOffset = 0;
    frame.timeMs = bitRate_ > 0 ? (position_ - start_) * 8000 / bitRate_ : 0;
    frame.firstSample = frame.timeMs * audio_.format.sampleRate / 1000;
    position_ += count;
    return 0;
}

int32_t AdifSource::seek(int64_t) {
    position_ = start_;
    return 0;
}

} // namespace tonvale
