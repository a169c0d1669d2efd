#pragma once

#include <cstdlib>
#include <memory>

namespace platform {

// An answer of the X server, which has to be freed; null for none.
template <class Reply>
std::unique_ptr<Reply, decltype(&std::free)> own(Reply* reply) {
    return {reply, &std::free};
}

} // namespace platform
