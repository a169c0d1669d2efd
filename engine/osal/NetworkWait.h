#pragma once

#include "HttpDownload.h"

#include <condition_variable>

namespace tonvale {

// Waits until `ready` and tells the observer when that takes long enough to
// matter: what is decoded already covers shorter waits. False: stopped or interrupted.
template <class Ready>
bool waitForNetwork(std::condition_variable_any& changed, std::unique_lock<std::mutex>& lock,
                    const std::stop_token& stop, const HttpStreamSettings& stream, Ready ready) {
    constexpr auto unnoticed = std::chrono::milliseconds(200);
    if (ready())
        return true;
    std::stop_source either;
    const std::stop_callback stopped(stop, [&] { either.request_stop(); });
    const std::stop_callback interrupted(stream.interruption->token(), [&] { either.request_stop(); });
    if (changed.wait_for(lock, either.get_token(), unnoticed, ready))
        return true;
    if (either.stop_requested())
        return false;
    stream.observer->onBufferingStarted();
    const bool isReady = changed.wait(lock, either.get_token(), ready);
    stream.observer->onBufferingEnded();
    return isReady;
}

} // namespace tonvale
