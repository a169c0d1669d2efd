#pragma once

#include "MediaSourceObserver.h"

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stop_token>

namespace tonvale {

// Waits until `ready` and tells the observer when that takes long enough to
// matter: what is decoded already covers shorter waits. False: stopped.
template <class Ready>
bool waitForNetwork(std::condition_variable_any& changed, std::unique_lock<std::mutex>& lock,
                    const std::stop_token& stop, MediaSourceObserver& observer, Ready ready) {
    constexpr auto unnoticed = std::chrono::milliseconds(200);
    if (changed.wait_for(lock, stop, unnoticed, ready))
        return true;
    if (stop.stop_requested())
        return false;
    observer.onBufferingStarted();
    const bool isReady = changed.wait(lock, stop, ready);
    observer.onBufferingEnded();
    return isReady;
}

} // namespace tonvale
