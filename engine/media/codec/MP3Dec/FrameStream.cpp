#include "FrameStream.h"

#include "Tags.h"

#include <algorithm>
#include <utility>

namespace tonvale::mp3 {
namespace {

// What has to follow a frame before it counts as confirmed by the next header.
constexpr size_t lookAhead = 6;
// Shorter than any frame.
constexpr size_t shortest = 8;
// Layer III at the highest free-format bit rate and the lowest sampling rate. No layer can fill more.
constexpr uint32_t highestFreeBitRate = 640'000, lowestFreeBitRate = 8'000;
constexpr size_t longestFrame = 72 * highestFreeBitRate / 8000 + 1;
// How much of an input is copied behind carried bytes at a time: about a frame.
constexpr size_t extension = 2048;

std::optional<FrameHeader> headerAt(std::span<const uint8_t> bytes, size_t offset) {
    if (offset + FrameHeader::bytes > bytes.size() || !isSyncWord(&bytes[offset]))
        return std::nullopt;
    return kwMP3DecHeaderinfo(&bytes[offset]);
}

} // namespace

void FrameStream::setInput(std::span<const uint8_t> bytes) {
    discard(std::exchange(current_, 0));
    input_ = bytes;
    taken_ = 0;
}

void FrameStream::flush() {
    input_ = {};
    carried_.clear();
    taken_ = toSkip_ = current_ = 0;
    follows_ = false;
}

// Goes on in the input itself as soon as nothing older is left.
void FrameStream::discard(size_t bytes) {
    if (carried_.empty()) {
        input_ = input_.subspan(bytes);
        return;
    }
    carried_.erase(carried_.begin(), carried_.begin() + static_cast<ptrdiff_t>(bytes));
    if (carried_.size() <= taken_) {
        input_ = {input_.data() - carried_.size(), input_.size() + carried_.size()};
        carried_.clear();
        taken_ = 0;
    }
}

// Returns false when the input is used up; its rest is then kept.
bool FrameStream::extendWindow() {
    const bool more = !carried_.empty() && !input_.empty();
    const size_t length = carried_.empty() ? input_.size() : std::min(input_.size(), extension);
    carried_.insert(carried_.end(), input_.begin(), input_.begin() + static_cast<ptrdiff_t>(length));
    input_ = input_.subspan(length);
    taken_ = more ? taken_ + length : 0;
    return more;
}

std::optional<Frame> FrameStream::next() {
    discard(std::exchange(current_, 0));
    for (;;) {
        if (toSkip_ > 0) {
            const size_t length = std::min(toSkip_, window().size());
            discard(length);
            toSkip_ -= length;
        }
        FrameHeader header;
        const Look found = look(window(), header);
        switch (found.finding) {
        case Finding::frame:
            current_ = found.length;
            return Frame{header, window().first(current_), std::exchange(follows_, true)};
        case Finding::garbage:
            discard(found.length);
            follows_ = false;
            break;
        case Finding::tag:
            toSkip_ = found.length;
            break;
        case Finding::incomplete:
            if (!extendWindow())
                return std::nullopt;
        }
    }
}

FrameStream::Look FrameStream::look(std::span<const uint8_t> bytes, FrameHeader& header) const {
    if (bytes.size() < shortest)
        return {Finding::incomplete};
    if (follows_ || last_.layer == 0) {
        const auto tag = tagLength(bytes);
        if (!tag)
            return {Finding::incomplete};
        if (*tag > 0)
            return {Finding::tag, *tag};
    }
    size_t start = 0;
    while (start + shortest < bytes.size() && !isSyncWord(&bytes[start]))
        ++start;
    if (start > 0)
        return {Finding::garbage, start};
    const auto parsed = headerAt(bytes, 0);
    if (!parsed)
        return bytes.size() == shortest ? Look{Finding::incomplete} : Look{Finding::garbage, 1};
    header = *parsed;
    if (header.bitRate == 0) {
        const Look measured = measureFreeFormat(bytes, header);
        if (measured.finding != Finding::frame)
            return measured;
    }

    const size_t length = header.frameLength;
    const bool expected = header.continues(last_);
    if (bytes.size() < length + lookAhead)
        return {bytes.size() >= length && expected ? Finding::frame : Finding::incomplete, length};
    const auto following = headerAt(bytes, length);
    if (following && following->continues(header))
        return {Finding::frame, length};
    // The last frame before a tag.
    if (expected && tagLength(bytes.subspan(length)) != 0)
        return {Finding::frame, length};
    return {Finding::garbage, 1};
}

// A free-format frame reaches to the next header.
FrameStream::Look FrameStream::measureFreeFormat(std::span<const uint8_t> bytes, FrameHeader& header) const {
    const auto accept = [&](size_t length) {
        header.frameLength = length;
        header.bitRate = freeFormatBitRate(header, length);
        return Look{Finding::frame, length};
    };
    const size_t slot = header.layer == 1 ? 4 : 1;
    if (last_.isFreeFormat && header.continues(last_)) {
        // All frames of a stream have the same length, apart from the padding.
        const size_t length = last_.frameLength - last_.padding * slot + header.padding * slot;
        if (bytes.size() < length + lookAhead)
            return bytes.size() < length ? Look{Finding::incomplete} : accept(length);
        const auto following = headerAt(bytes, length);
        if (following && following->continues(header))
            return accept(length);
    }
    const size_t end = std::min(bytes.size(), longestFrame + FrameHeader::bytes);
    for (size_t length = header.headerLength(); length + FrameHeader::bytes <= end; ++length) {
        const auto following = headerAt(bytes, length);
        // Stricter than elsewhere: the sound itself may hold what looks like a header.
        if (!following || !following->continues(header) || !following->isFreeFormat ||
            following->hasCrc != header.hasCrc || freeFormatBitRate(header, length) < lowestFreeBitRate)
            continue;
        if (header.layer == 3 && freeFormatBitRate(header, length) > highestFreeBitRate)
            return {Finding::garbage, 1};
        return accept(length);
    }
    return end < bytes.size() ? Look{Finding::garbage, 1} : Look{Finding::incomplete};
}

} // namespace tonvale::mp3
