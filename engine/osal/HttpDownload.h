#pragma once

#include "HttpTransfer.h"
#include "Interruption.h"
#include "MediaSourceObserver.h"

#include <atomic>

namespace tonvale {

// What all connections of one opened stream have in common.
struct HttpStreamSettings {
    std::string address;
    std::shared_ptr<MediaSourceObserver> observer; // never null
    std::shared_ptr<Interruption> interruption = std::make_shared<Interruption>();
    std::chrono::milliseconds patience{0};
    std::atomic<bool> headerTold = false;
};

// Which file an address led to: bytes of two answers belong together only
// when these are equal.
struct HttpFileIdentity {
    int64_t size = -1;
    std::string validator;

    bool operator==(const HttpFileIdentity&) const = default;
};

// A file's bytes in order from one position to its end, over as many
// connections as that takes.
class HttpDownload {
public:
    class Sink {
    public:
        virtual ~Sink() = default;
        // Before any byte: what the address leads to.
        virtual void onFile(const HttpFileIdentity& file) = 0;
        // The address now leads to another file. True: forget all bytes, they come again
        // from the first one on. False: the download has failed.
        virtual bool startOver() = 0;
        virtual bool onBytes(const uint8_t* data, size_t size) = 0; // false: enough
    };
    enum class End { complete, enough, failed, cancelled };

    explicit HttpDownload(std::shared_ptr<HttpStreamSettings> settings) : settings_(std::move(settings)) {}

    // `known`: the file that bytes before `from` were taken from, if any.
    [[nodiscard]] End run(int64_t from, const HttpFileIdentity* known, Sink& sink,
                          const std::stop_token& stop);
    int32_t status() const { return status_; } // of the last answer, 0: none came

private:
    std::shared_ptr<HttpStreamSettings> settings_;
    HttpTransfer transfer_;
    std::atomic<int32_t> status_ = 0;
};

} // namespace tonvale
