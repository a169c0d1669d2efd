#include "AsfSource.h"

#include "AsfPacket.h"
#include "ByteOrder.h"

#include <algorithm>
#include <cstring>

namespace tonvale {
namespace {

using Guid = uint8_t[16];
constexpr Guid fileProperties{0xa1, 0xdc, 0xab, 0x8c, 0x47, 0xa9, 0xcf, 0x11,
                              0x8e, 0xe4, 0x00, 0xc0, 0x0c, 0x20, 0x53, 0x65};
constexpr Guid streamProperties{0x91, 0x07, 0xdc, 0xb7, 0xb7, 0xa9, 0xcf, 0x11,
                                0x8e, 0xe6, 0x00, 0xc0, 0x0c, 0x20, 0x53, 0x65};
constexpr Guid audioMedia{0x40, 0x9e, 0x69, 0xf8, 0x4d, 0x5b, 0xcf, 0x11,
                          0xa8, 0xfd, 0x00, 0x80, 0x5f, 0x5c, 0x44, 0x2b};

uint64_t number64(const uint8_t* bytes) {
    return littleEndian(bytes, 4) | uint64_t(littleEndian(bytes + 4, 4)) << 32;
}

// The options stand at other places in each version's extension of the format.
void takeEncoderOptions(KWWmaHeader& header, std::vector<uint8_t> extension) {
    extension.resize(18);
    const auto field = [&](size_t at, int size) { return littleEndian(&extension[at], size); };
    switch (header.formatTag) {
    case 0x160:
        header.version = 1;
        header.encoderOptions = field(2, 2);
        break;
    case 0x161:
        header.version = 2;
        header.encoderOptions = field(4, 2);
        break;
    default: // 0x162 and 0x163: professional and lossless
        header.version = 3;
        header.bitsPerSample = field(0, 2);
        header.channelMask = field(2, 4);
        header.advancedOptions2 = field(10, 4);
        header.encoderOptions = field(14, 2);
        header.advancedOptions = field(16, 2);
    }
}

// What the codec puts in front of a song: two of its frames.
uint32_t delayOf(const KWWmaHeader& header) {
    if (header.version > 2)
        return 0;
    if (header.sampleRate <= 16000)
        return 2 * 512;
    const bool isLow = header.sampleRate <= 22050 || (header.sampleRate <= 32000 && header.version == 1);
    return 2 * (isLow ? 1024 : 2048);
}

// When the first sound that a decoder can make of this packet starts; none when
// the stream has nothing in it. A payload that continues an object has that
// object's time, which is earlier: one that starts an object goes before.
std::optional<int64_t> presentationTime(std::span<const uint8_t> packet, uint32_t streamNumber) {
    const std::vector<AsfPayload> payloads = asfPayloads(packet, streamNumber);
    if (payloads.empty())
        return {};
    const auto starting = std::ranges::find(payloads, 0U, &AsfPayload::offset);
    return (starting != payloads.end() ? *starting : payloads.front()).timeMs;
}

} // namespace

MediaSource::Opened AsfSource::open(std::unique_ptr<DataReader> reader, int64_t start) {
    std::unique_ptr<AsfSource> source(new AsfSource(std::move(reader)));
    if (const int32_t code = source->readHeader(start))
        return MediaFailure{code, source->httpStatus()};
    return source;
}

int32_t AsfSource::readHeader(int64_t start) {
    using namespace source_result;
    constexpr uint64_t mostHeader = 16 << 20; // room for pictures
    uint8_t head[30];
    if (readFully(*reader_, start, head, 30) != 30)
        return cannotOpen;
    const uint64_t headerSize = number64(head + 16);
    if (headerSize < 30 || headerSize > mostHeader)
        return cannotOpen;

    const int64_t end = start + int64_t(headerSize);
    uint64_t size = 0;
    for (int64_t at = start + 30; at + 24 <= end; at += int64_t(size)) {
        uint8_t object[24];
        if (readFully(*reader_, at, object, 24) != 24)
            return cannotOpen;
        size = number64(object + 16);
        if (size < 24 || size > uint64_t(end - at))
            return cannotOpen;
        const bool isFile = std::memcmp(object, fileProperties, 16) == 0;
        if (!isFile && std::memcmp(object, streamProperties, 16) != 0)
            continue;
        std::vector<uint8_t> whole(size);
        if (readFully(*reader_, at, whole.data(), int32_t(size)) != int32_t(size))
            return cannotOpen;
        if (isFile)
            takeFileProperties(whole);
        else
            takeStreamProperties(whole);
    }

    constexpr int64_t dataHead = 50; // the data object's own fields
    firstPacket_ = end + dataHead;
    if (streamNumber_ == 0)
        return unknownCodec;
    const bool isFormatWhole = audio_.format.sampleRate > 0 && audio_.format.channels > 0;
    if (!isFormatWhole || packetSize_ < 16 || packetSize_ > 1 << 20)
        return cannotOpen;
    std::get<KWWmaHeader>(audio_.header).packetSize = packetSize_;
    if (reader_->size() >= 0) {
        packetCount_ = (reader_->size() - firstPacket_) / packetSize_;
    } else {
        uint8_t data[dataHead];
        if (readFully(*reader_, end, data, dataHead) == dataHead)
            packetCount_ = int64_t(std::min<uint64_t>(number64(data + 40), 1 << 30));
    }
    return packetCount_ <= 0 ? cannotOpen : 0;
}

void AsfSource::takeFileProperties(const std::vector<uint8_t>& object) {
    if (object.size() < 104)
        return;
    constexpr uint64_t ticksPerMs = 10'000;
    preroll_ = int64_t(std::min<uint64_t>(number64(&object[80]), 60'000));
    const auto duration = int64_t(number64(&object[64]) / ticksPerMs);
    audio_.durationMs = std::max<int64_t>(0, duration - preroll_);
    packetSize_ = littleEndian(&object[96], 4);
}

void AsfSource::takeStreamProperties(const std::vector<uint8_t>& object) {
    constexpr size_t wave = 78; // tag, channels, rate, bytes a second, alignment, bits, extension size
    if (streamNumber_ != 0 || object.size() < wave + 18 || std::memcmp(&object[24], audioMedia, 16) != 0)
        return;
    KWWmaHeader header;
    header.formatTag = littleEndian(&object[wave], 2);
    if (header.formatTag < 0x160 || header.formatTag > 0x163)
        return;
    header.streamNumber = littleEndian(&object[72], 2) & 0x7f;
    header.channels = littleEndian(&object[wave + 2], 2);
    header.sampleRate = littleEndian(&object[wave + 4], 4);
    header.bitRate = littleEndian(&object[wave + 8], 4) * 8;
    header.blockAlign = littleEndian(&object[wave + 12], 2);
    header.bitsPerSample = littleEndian(&object[wave + 14], 2);
    const size_t extensionSize =
        std::min<size_t>(littleEndian(&object[wave + 16], 2), object.size() - wave - 18);
    const auto extension = object.begin() + wave + 18;
    takeEncoderOptions(header, {extension, extension + std::ptrdiff_t(extensionSize)});

    streamNumber_ = header.streamNumber;
    audio_.codec = audio_codec::wma;
    audio_.format = {header.sampleRate, header.channels, 16};
    audio_.header = header;
    audio_.skipFrames = delayOf(header);
}

// 0 with the packet in packet_ and packetTime_, or a code of source_result.
int32_t AsfSource::readPacket(int64_t index) {
    packet_.resize(packetSize_);
    const int32_t count =
        readFully(*reader_, firstPacket_ + index * packetSize_, packet_.data(), int32_t(packetSize_));
    if (index >= packetCount_)
        return source_result::ended;
    if (count != int32_t(packetSize_))
        return source_result::cannotOpen;
    const std::optional<int64_t> time = presentationTime(packet_, streamNumber_);
    packetTime_ = time ? std::max<int64_t>(0, *time - preroll_) : -1;
    return 0;
}

int32_t AsfSource::read(MediaFrame& frame) {
    for (;;) {
        if (const int32_t code = readPacket(next_))
            return code;
        ++next_;
        if (packetTime_ < 0)
            continue;
        frame.kind = MediaFrame::Kind::audio;
        frame.firstSample = packetTime_ * audio_.format.sampleRate / 1000;
        frame.timeMs = (frame.firstSample - audio_.skipFrames) * 1000 / audio_.format.sampleRate;
        frame.firstByteOffset = 0;
        frame.data.assign(packet_.begin(), packet_.end());
        return 0;
    }
}

// Of the packet or, when our stream has nothing in it, of the next that does.
std::optional<int64_t> AsfSource::timeOf(int64_t index) {
    for (; index < packetCount_; ++index) {
        if (readPacket(index) != 0)
            return {};
        if (packetTime_ >= 0)
            return packetTime_;
    }
    return std::numeric_limits<int64_t>::max();
}

int32_t AsfSource::seek(int64_t timeMs) {
    // All packets are of one size, so time grows nearly evenly with them: the search starts
    // where the time would be, and rarely needs more than three looks.
    int64_t low = 0;
    int64_t high = packetCount_;
    int64_t guess = audio_.durationMs > 0 ? timeMs * packetCount_ / audio_.durationMs : packetCount_ / 2;
    for (int64_t step = 1; high - low > 1; step *= 2) {
        guess = std::clamp(guess, low + 1, high - 1);
        const std::optional<int64_t> time = timeOf(guess);
        if (!time)
            return source_result::cannotOpen;
        if (*time <= timeMs)
            low = guess;
        else
            high = guess;
        guess = *time <= timeMs ? guess + step : guess - step;
        if (step > (high - low) / 4)
            guess = (low + high) / 2;
    }
    // Its decoder needs the packet before, whose last object may reach into this one.
    next_ = std::max<int64_t>(0, low - 1);
    return 0;
}

} // namespace tonvale
