#include "Adts.h"

#include "StreamParameters.h"

namespace tonvale::aac {
namespace {

constexpr size_t shortestHeader = 7;

AdtsHeader parse(std::span<const uint8_t, shortestHeader> bytes) {
    AdtsHeader header;
    header.protectedByCrc = !(bytes[1] & 1);
    header.objectType = (bytes[2] >> 6) + 1;
    header.rateIndex = bytes[2] >> 2 & 15;
    header.channelConfiguration = (bytes[2] & 1) << 2 | bytes[3] >> 6;
    header.frameLength = static_cast<size_t>((bytes[3] & 3) << 11 | bytes[4] << 3 | bytes[5] >> 5);
    header.blocks = (bytes[6] & 3) + 1;
    return header;
}

// Frames longer than this are taken for other data that looks like a header.
size_t longestFrame(int channelConfiguration) {
    return channelConfiguration == 0 ? 4096 : static_cast<size_t>(channelConfiguration) * 2048;
}

} // namespace

size_t AdtsHeader::headerLength() const {
    // With a checksum and several blocks there are also the places of all but the first.
    return shortestHeader + (protectedByCrc ? static_cast<size_t>(blocks) * 2 : 0);
}

AdtsSync::Found AdtsSync::find(std::span<const uint8_t> bytes, bool start) {
    size_t place = 0;
    for (; place + shortestHeader <= bytes.size(); ++place) {
        if (bytes[place] != 0xFF || bytes[place + 1] < 0xF0)
            continue;
        const AdtsHeader header = parse(bytes.subspan(place).first<shortestHeader>());
        if (header.rateIndex >= static_cast<int>(sampleRates.size()) ||
            header.frameLength <= header.headerLength() ||
            header.frameLength > longestFrame(header.channelConfiguration))
            continue;
        if (start || header.sameStream(accepted_) || header.sameStream(rejected_)) {
            accepted_ = header;
            return {place, header};
        }
        rejected_ = header;
    }
    return {place, {}};
}

} // namespace tonvale::aac
