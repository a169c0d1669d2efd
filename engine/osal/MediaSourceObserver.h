#pragma once

#include <cstdint>

namespace tonvale {

// Events from reading and downloading. Called on any of the source's threads;
// implementations only post messages.
class MediaSourceObserver {
public:
    virtual ~MediaSourceObserver() = default;
    virtual void onHttpHeader(int /*status*/) {} // once, of the first answer
    virtual void onBufferingStarted() {}         // a read has to wait for the network
    virtual void onBufferingEnded() {}
    virtual void onBytesReceived(int64_t /*count*/) {}
    virtual void onStreamCached() {} // the whole stream is in the cache file, once
};

} // namespace tonvale
