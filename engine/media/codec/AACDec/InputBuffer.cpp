#include "InputBuffer.h"

#include <algorithm>

namespace tonvale::aac {

void InputBuffer::set(std::span<const uint8_t> newInput) {
    input = newInput;
    place = 0;
    carriedBefore = carried.size();
    readingCarried = !carried.empty();
    if (readingCarried)
        topUp();
}

void InputBuffer::topUp() {
    const size_t already = carried.size() - carriedBefore;
    const size_t added = std::min(input.size() - already, capacity - carried.size());
    carried.insert(carried.end(), input.begin() + already, input.begin() + already + added);
}

void InputBuffer::consume(size_t bytes) {
    if (!readingCarried) {
        place += bytes;
    } else if (bytes < carriedBefore) {
        carried.erase(carried.begin(), carried.begin() + bytes);
        carriedBefore -= bytes;
        topUp();
    } else {
        place = bytes - carriedBefore;
        carried.clear();
        readingCarried = false;
    }
}

void InputBuffer::carryOver() {
    const auto rest = unread();
    if (rest.empty())
        return;
    carried = rest.size() < capacity ? std::vector(rest.begin(), rest.end()) : std::vector<uint8_t>();
    readingCarried = false;
    input = {};
    place = 0;
}

} // namespace tonvale::aac
