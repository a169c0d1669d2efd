#include "Mp3Tag.h"

#include "ByteOrder.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>

namespace tonvale {

Mp3Tag readMp3Tag(DataReader& reader, int64_t start, int64_t samplesPerFrame) {
    std::array<uint8_t, 512> bytes{};
    const int32_t had = readFully(reader, start, bytes.data(), int32_t(bytes.size()));
    const std::string_view text(reinterpret_cast<const char*>(bytes.data()), size_t(std::max(had, 0)));
    // The tag follows the frame's header and side information, 13 to 38 bytes in.
    const size_t tag = std::min(text.substr(0, 64).find("Xing"), text.substr(0, 64).find("Info"));
    if (tag == std::string_view::npos)
        return {};
    Mp3Tag result{text[tag] == 'X' ? Mp3Tag::Rate::variable : Mp3Tag::Rate::constant};
    enum : uint32_t { hasFrames = 1, hasBytes = 2, hasSeekTable = 4, hasQuality = 8 };
    const uint32_t fields = bigEndian(&bytes[tag + 4], 4);
    if (!(fields & hasFrames))
        return result;
    result.allFrames = int64_t(bigEndian(&bytes[tag + 8], 4)) * samplesPerFrame;
    if (fields & hasBytes)
        result.bytes = bigEndian(&bytes[tag + 12], 4);
    const size_t encoder = tag + 12 + (fields & hasBytes ? 4 : 0) + (fields & hasSeekTable ? 100 : 0) +
                           (fields & hasQuality ? 4 : 0);
    if (encoder + 24 > text.size() || bytes[encoder] == 0)
        return result;
    const uint32_t delayAndPadding = bigEndian(&bytes[encoder + 21], 3);
    result.soundFrames =
        std::max<int64_t>(0, result.allFrames - (delayAndPadding >> 12) - (delayAndPadding & 0xfff));
    return result;
}

bool Mp3Tag::fits(DataReader& reader, int64_t start, int64_t streamBytes, int64_t samplesPerFrame) const {
    if (streamBytes < 0)
        streamBytes = bytes;
    if (streamBytes == 0)
        return true;
    constexpr int64_t shortestFrame = 24, longestFrame = 1441; // 8 kbit/s at 24 kHz, 320 kbit/s at 32 kHz
    const int64_t frames = allFrames / std::max<int64_t>(samplesPerFrame, 1) + 1;
    if (streamBytes < frames * shortestFrame || (bytes > 0 ? bytes : streamBytes) > frames * longestFrame)
        return false;
    // Players write their tags behind the song: the old ID3v1 or an APE tag.
    constexpr int64_t id3v1 = 128;
    if (bytes == 0 || bytes == streamBytes || bytes == streamBytes - id3v1)
        return true;
    std::array<uint8_t, 8> next{};
    return bytes < streamBytes && readFully(reader, start + bytes, next.data(), 8) == 8 &&
           std::memcmp(next.data(), "APETAGEX", 8) == 0;
}

} // namespace tonvale
