#pragma once

#include <mutex>
#include <stop_token>

namespace tonvale {

// Ends the waits of a stream's reads, which then fail, because a seek has made
// them useless. Any thread.
class Interruption {
public:
    void interrupt() { current().request_stop(); }
    void allowReads() {
        const std::lock_guard lock(mutex_);
        source_ = {};
    }
    std::stop_token token() const { return current().get_token(); }

private:
    std::stop_source current() const {
        const std::lock_guard lock(mutex_);
        return source_;
    }

    mutable std::mutex mutex_;
    std::stop_source source_;
};

} // namespace tonvale
