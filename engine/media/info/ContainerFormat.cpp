#include "ContainerFormat.h"

#include "ByteOrder.h"
#include "FreeFormatSource.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <span>
#include <string_view>
#include <vector>

extern "C" {
#include <libavformat/avformat.h>
}

namespace tonvale {
namespace {

// Tags can hold a picture of megabytes, far beyond what a probe looks at.
int64_t skipId3Tags(DataReader& reader) {
    int64_t position = 0;
    std::array<uint8_t, 10> head;
    while (readFully(reader, position, head.data(), 10) == 10 && std::memcmp(head.data(), "ID3", 3) == 0) {
        const int64_t size =
            int64_t(head[6] & 0x7f) << 21 | (head[7] & 0x7f) << 14 | (head[8] & 0x7f) << 7 | (head[9] & 0x7f);
        const bool hasFooter = head[5] & 0x10;
        position += 10 + size + (hasFooter ? 10 : 0);
    }
    return position;
}

// A picture in the tags behind a song looks like frames here and there. Over a
// network the look costs a request of its own.
int64_t endBeforeTags(DataReader& reader) {
    int64_t end = reader.size();
    if (!reader.isLocal() || end < 0)
        return std::numeric_limits<int64_t>::max();
    constexpr int id3v1Size = 128, apeHeadSize = 32;
    std::array<uint8_t, apeHeadSize> head;
    if (end >= id3v1Size && readFully(reader, end - id3v1Size, head.data(), 3) == 3 &&
        std::memcmp(head.data(), "TAG", 3) == 0)
        end -= id3v1Size;
    if (end >= apeHeadSize && readFully(reader, end - apeHeadSize, head.data(), apeHeadSize) == apeHeadSize &&
        std::memcmp(head.data(), "APETAGEX", 8) == 0) {
        const bool hasHeader = head[23] & 0x80;
        const int64_t size = int64_t(littleEndian(&head[12], 4)) + (hasHeader ? apeHeadSize : 0);
        if (size <= end)
            end -= size;
    }
    return end;
}

// One ADTS frame and a tag: probes look for more frames, or take the tag for an MP3's.
bool isAacBeforeTag(std::span<const uint8_t> bytes) {
    if (bytes.size() < 7 || bytes[0] != 0xff || (bytes[1] & 0xf6) != 0xf0)
        return false;
    const size_t length = (size_t(bytes[3]) & 3) << 11 | size_t(bytes[4]) << 3 | bytes[5] >> 5;
    return length >= 7 && length + 3 <= bytes.size() && std::memcmp(&bytes[length], "ID3", 3) == 0;
}

bool isPlayable(const AVInputFormat& format) {
    static constexpr std::string_view names[] = {
        "mp3", "aac",    "loas", "wav", "w64", "amr", "flac", "mov,mp4,m4a,3gp,3g2,mj2",
        "flv", "mpegts", "hls",  "dts", "ape"};
    return std::ranges::find(names, std::string_view(format.name)) != std::end(names);
}

std::string extensionOf(std::string address) {
    address.resize(std::min(address.find_first_of("?#"), address.size()));
    const size_t dot = address.rfind('.');
    return dot == std::string::npos || address.find('/', dot) != std::string::npos ? "" : address.substr(dot);
}

} // namespace

ContainerFormat identifyContainer(DataReader& reader, const std::string& address) {
    static constexpr uint8_t asfHeader[16] = {0x30, 0x26, 0xb2, 0x75, 0x8e, 0x66, 0xcf, 0x11,
                                              0xa6, 0xd9, 0x00, 0xaa, 0x00, 0x62, 0xce, 0x6c};
    using Kind = ContainerFormat::Kind;
    const int64_t start = skipId3Tags(reader);

    std::vector<uint8_t> bytes;
    // Small first, so that a slow network is not waited for when the first kilobytes tell.
    for (int32_t wanted = 4 * 1024; wanted <= 256 * 1024; wanted *= 8) {
        bytes.assign(size_t(wanted) + AVPROBE_PADDING_SIZE, 0);
        const int32_t had = readFully(reader, start, bytes.data(), wanted);
        if (had >= 16 && std::memcmp(bytes.data(), asfHeader, 16) == 0)
            return {Kind::asf, nullptr, start};
        if (had >= 5 && std::memcmp(bytes.data(), "ADIF", 4) == 0)
            return {Kind::adif, nullptr, start};
        if (isAacBeforeTag(std::span(bytes).first(size_t(std::max(had, 0)))))
            return {Kind::library, av_find_input_format("aac"), start, endBeforeTags(reader)};

        const bool last = had < wanted || wanted * 8 > 256 * 1024;
        const std::string name = last ? "x" + extensionOf(address) : "";
        AVProbeData probe{name.c_str(), bytes.data(), had, nullptr};
        int score = 0;
        const AVInputFormat* format = av_probe_input_format3(&probe, 1, &score);
        // Its headers are so short that any sound may hold some: only when nothing else is sure.
        if (last && score <= AVPROBE_SCORE_RETRY &&
            FreeFormatSource::isOne(std::span(bytes).first(size_t(std::max(had, 0)))))
            return {Kind::freeFormat, nullptr, start};
        if (format && isPlayable(*format) && score > (last ? 0 : AVPROBE_SCORE_RETRY))
            return {Kind::library, format, start, endBeforeTags(reader)};
        if (last)
            break;
    }
    return {};
}

ContainerFormat flashVideo() {
    return {ContainerFormat::Kind::library, av_find_input_format("flv"), 0};
}

} // namespace tonvale
