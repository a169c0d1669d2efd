#include "ScrambledFile.h"

#include "ByteOrder.h"
#include "FileReader.h"
#include "MediaSource.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <optional>
#include <unistd.h>

namespace tonvale {
namespace {

constexpr int32_t headerSize = 16;
constexpr int64_t mostClear = 64 << 10;
using Header = std::array<uint8_t, headerSize>;

// Every value once, so that no byte of the payload stands for itself throughout.
constexpr std::array<uint8_t, 256> table = [] {
    std::array<uint8_t, 256> values{};
    for (int i = 0; i < 256; ++i)
        values[size_t(i)] = uint8_t(i * 167 + 91);
    return values;
}();

void applyTable(uint8_t* data, int64_t size, int64_t payloadPosition) {
    for (int64_t i = 0; i < size; ++i)
        data[i] ^= table[size_t((payloadPosition + i) & 255)];
}

bool isHeader(const Header& header) {
    constexpr uint32_t codecs[] = {audio_codec::mp3,  audio_codec::wma,  audio_codec::aac,
                                   audio_codec::alac, audio_codec::flac, audio_codec::ape,
                                   audio_codec::amr,  audio_codec::dts,  audio_codec::pcm};
    return std::memcmp(header.data(), "ifmt", 4) == 0 && littleEndian(&header[8], 4) == 0xfefefefe &&
           std::ranges::find(codecs, littleEndian(&header[4], 4)) != std::end(codecs);
}

std::optional<Header> readHeader(DataReader& file) {
    Header header;
    if (readFully(file, 0, header.data(), headerSize) != headerSize || !isHeader(header))
        return {};
    return header;
}

class UnscramblingReader : public DataReader {
public:
    UnscramblingReader(std::unique_ptr<DataReader> file, int64_t clearSize)
        : file_(std::move(file)), clearSize_(clearSize) {}

    int32_t readAt(int64_t position, uint8_t* target, int32_t size) override {
        const int32_t count = file_->readAt(headerSize + position, target, size);
        const int64_t clear = std::clamp<int64_t>(clearSize_ - position, 0, std::max(count, 0));
        applyTable(target + clear, count - clear, position + clear - clearSize_);
        return count;
    }
    int64_t size() const override { return file_->size() - headerSize; }

private:
    std::unique_ptr<DataReader> file_;
    int64_t clearSize_;
};

bool writeScrambled(DataReader& source, uint32_t codec, int64_t clearSize, const FileDescriptor& target) {
    Header header{'i', 'f', 'm', 't'};
    for (int i = 0; i < 4; ++i) {
        header[size_t(4 + i)] = uint8_t(codec >> 8 * i);
        header[size_t(8 + i)] = 0xfe;
        header[size_t(12 + i)] = uint8_t(clearSize >> 8 * i);
    }
    if (!target.writeAt(0, header.data(), headerSize))
        return false;
    std::vector<uint8_t> piece(256 << 10);
    for (int64_t position = 0; position < source.size();) {
        const int32_t count = source.readAt(position, piece.data(), int32_t(piece.size()));
        if (count <= 0)
            return false; // the file has shrunk
        const int64_t clear = std::clamp<int64_t>(clearSize - position, 0, count);
        applyTable(piece.data() + clear, count - clear, position + clear - clearSize);
        if (!target.writeAt(headerSize + position, piece.data(), count))
            return false;
        position += count;
    }
    return ::fsync(target.number()) == 0; // the caller deletes the source next
}

} // namespace

bool isScrambled(const std::string& path) {
    const auto file = FileReader::open(path);
    return file && readHeader(*file);
}

std::unique_ptr<DataReader> openLocalFile(const std::string& path) {
    std::unique_ptr<DataReader> file = FileReader::open(path);
    if (!file)
        return nullptr;
    if (const std::optional<Header> header = readHeader(*file))
        return std::make_unique<UnscramblingReader>(std::move(file), littleEndian(&(*header)[12], 4));
    return file;
}

int32_t scrambleFile(const std::string& source, const std::string& target) {
    const auto opened = MediaSource::open({source, {}}, nullptr, {});
    if (const auto* failure = std::get_if<MediaFailure>(&opened))
        return failure->code == source_result::emptyAddress ? failure->code : source_result::cannotOpen;
    const MediaSource& song = *std::get<std::unique_ptr<MediaSource>>(opened);
    const std::unique_ptr<DataReader> bytes = openLocalFile(source);
    std::error_code ignored;
    if (!bytes || std::filesystem::equivalent(source, target, ignored))
        return source_result::cannotOpen;

    ::unlink(target.c_str()); // what an interrupted run may have left
    const FileDescriptor file(::open(target.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0644));
    if (!file)
        return source_result::cannotOpen;
    if (writeScrambled(*bytes, song.audio().codec, std::min(song.firstFrameOffset(), mostClear), file))
        return 0;
    ::unlink(target.c_str());
    return source_result::cannotOpen;
}

} // namespace tonvale
