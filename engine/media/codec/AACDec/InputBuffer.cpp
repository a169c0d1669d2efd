/*
 * Hands out unread bytes straight from the caller's input, or from `carried_` while bytes of
 * earlier inputs are still unread. carryOver() has to come before the caller's bytes go away.
 */
#include "InputBuffer.h"

#include <algorithm>

namespace tonvale::aac {

void InputBuffer::set(std::span<const uint8_t> newInput) {
    input_ = newInput;
    place_ = 0;
    carriedBefore_ = carried_.size();
    readingCarried_ = !carried_.empty();
    if (readingCarried_)
        topUp();
}

void InputBuffer::topUp() {
    const size_t already = carried_.size() - carriedBefore_;
    const size_t added = std::min(input_.size() - already, capacity - carried_.size());
    carried_.insert(carried_.end(), input_.begin() + already, input_.begin() + already + added);
}

void InputBuffer::consume(size_t bytes) {
    if (!readingCarried_) {
        place_ += bytes;
    } else if (bytes < carriedBefore_) {
        carried_.erase(carried_.begin(), carried_.begin() + bytes);
        carriedBefore_ -= bytes;
        topUp();
    } else {
        // The older bytes are used up and the excess was a copy of the input's start: 50 consumed
        // with 30 carried gives place 20.
        place_ = bytes - carriedBefore_;
        carried_.clear();
        readingCarried_ = false;
    }
}

void InputBuffer::carryOver() {
    const auto rest = unread();
    if (rest.empty())
        return;
    // `rest` may view `carried_` itself, so the new vector is complete before the old one is
    // replaced.
    carried_ = rest.size() < capacity ? std::vector(rest.begin(), rest.end()) : std::vector<uint8_t>();
    readingCarried_ = false;
    input_ = {};
    place_ = 0;
}

} // namespace tonvale::aac
