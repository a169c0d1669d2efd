#pragma once

#include "TimedQueue.h"
#include "tonvale/KWMediaPlayerProxy.h"

#include <atomic>

namespace tonvale {

// Brings a player's events to its delegate on the client's main thread, in the
// order of their posting. Each belongs to an opening: those of an earlier one
// are dropped on arrival, except "stopped".
class EventDelivery {
public:
    void setDelegate(std::weak_ptr<KWMediaPlayerEventChangedProtocol> delegate);

    // Main thread: events of earlier openings no longer count.
    uint32_t nextOpening();
    uint32_t opening() const { return receiver_->opening; }

    void post(uint32_t opening, int32_t message, int32_t first = 0, int32_t second = 0);
    TimedQueue& thread() { return thread_; }

private:
    struct Receiver {
        std::atomic<uint32_t> opening = 0;
        std::mutex mutex;
        std::weak_ptr<KWMediaPlayerEventChangedProtocol> delegate;
    };
    std::shared_ptr<Receiver> receiver_ = std::make_shared<Receiver>();
    TimedQueue thread_{"tv-message"};
};

} // namespace tonvale
