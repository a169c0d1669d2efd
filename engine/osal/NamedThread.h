#pragma once

#include <pthread.h>
#include <thread>
#include <utility>

namespace tonvale {

// A thread that shows under its name (at most 15 characters) in debuggers and
// profilers. `body` takes a std::stop_token.
template <class Body>
std::jthread startThread(const char* name, Body body) {
    return std::jthread([name, body = std::move(body)](std::stop_token stop) mutable {
        pthread_setname_np(pthread_self(), name);
        body(std::move(stop));
    });
}

} // namespace tonvale
