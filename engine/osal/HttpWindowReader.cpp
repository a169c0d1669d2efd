/*
 * Answers reads from a ring of 1 MiB that a background thread fills from the place of the last
 * jump onwards. The ring holds the file's bytes from begin_ up to end_, each at its position
 * modulo windowSize. readAt() waits for this window to grow or starts another by replacing
 * request_, which stops the running download and sends load() round again. onBytes() holds the
 * download back while the ring is full, until the reader moves on.
 */
#include "HttpWindowReader.h"

#include "NamedThread.h"
#include "NetworkWait.h"

#include <algorithm>
#include <cstring>

namespace tonvale {
namespace {

// 26 s of the best MP3, 6 s of CD sound: rides out a busy network and stays small beside the
// player's other buffers.
constexpr int64_t windowSize = 1 << 20;
constexpr int64_t keptBehind = 128 << 10;   // parsers step back a little
constexpr int64_t worthWaiting = 128 << 10; // ahead: sooner there by reading on than by a new request

} // namespace

HttpWindowReader::HttpWindowReader(std::shared_ptr<HttpStreamSettings> settings, std::stop_token stop,
                                   std::optional<HttpFileIdentity> file)
    : settings_(std::move(settings)), stop_(std::move(stop)), download_(settings_), file_(std::move(file)),
      ring_(windowSize),
      thread_(startThread("http-window", [this](const std::stop_token& end) { load(end); })) {}

HttpWindowReader::~HttpWindowReader() {
    thread_.request_stop();
    // The lock is given back before the members are destroyed, so a thread that waits for it can
    // still finish.
    const std::lock_guard lock(mutex_);
    request_.request_stop();
}

bool HttpWindowReader::covers(int64_t position) const {
    // A failed window goes on covering its range: reads there report the failure, and only a jump
    // out of it asks the server again.
    return state_ != State::idle && position >= begin_ && position <= end_ + worthWaiting;
}

int32_t HttpWindowReader::readAt(int64_t position, uint8_t* target, int32_t size) {
    std::unique_lock lock(mutex_);
    if (file_ && file_->size >= 0 && position >= file_->size)
        return 0;
    readPosition_ = position;
    if (!covers(position)) {
        // With a lead of 65,536 a jump to 5,000,000 loads from 4,934,464 on, so that looking about
        // before the target needs no further request.
        begin_ = end_ = std::max<int64_t>(0, position - lead_);
        state_ = State::loading;
        request_.request_stop();
        // A new stop source equals no other, which is how load() tells a new request from the one
        // it runs.
        request_ = {};
    }
    // Wakes load() for a new request, but also onBytes(), as the new read position may have made
    // room.
    changed_.notify_all();

    const auto isReady = [&] { return position < end_ || state_ != State::loading; };
    if (!waitForNetwork(changed_, lock, stop_, *settings_, isReady))
        return failed;
    if (position >= end_)
        return state_ == State::complete ? 0 : failed;
    const int64_t offset = position % windowSize;
    // One read stops at the ring's edge: at position 1,048,476 it brings 100 bytes at most, and
    // the next goes on at offset 0.
    const auto count = int32_t(std::min({int64_t(size), end_ - position, windowSize - offset}));
    std::memcpy(target, &ring_[size_t(offset)], size_t(count));
    return count;
}

int64_t HttpWindowReader::size() const {
    const std::lock_guard lock(mutex_);
    return file_ ? file_->size : -1;
}

void HttpWindowReader::load(const std::stop_token& end) {
    for (;;) {
        std::unique_lock lock(mutex_);
        if (!changed_.wait(lock, end, [&] { return state_ == State::loading && request_ != running_; }))
            return;
        running_ = request_;
        // The callback holds a copy, since readAt() may replace request_ while it runs.
        const std::stop_callback stopped(stop_, [request = request_]() mutable { request.request_stop(); });
        // A copy as well: onFile() may change file_ while the download still looks at this one.
        const std::optional<HttpFileIdentity> file = file_;
        const int64_t from = begin_;
        lock.unlock();

        const HttpDownload::End result =
            download_.run(from, file ? &*file : nullptr, *this, running_.get_token());

        lock.lock();
        // The end of a request that was replaced meanwhile says nothing about the new window.
        if (request_ == running_) {
            state_ = result == HttpDownload::End::complete ? State::complete : State::failed;
            changed_.notify_all();
        }
    }
}

void HttpWindowReader::onFile(const HttpFileIdentity& file) {
    const std::lock_guard lock(mutex_);
    file_ = file;
}

bool HttpWindowReader::onBytes(const uint8_t* data, size_t size) {
    std::unique_lock lock(mutex_);
    while (size > 0) {
        // With end_ at 1,500,000 and the reader at 700,000, bytes before 568,928 may go, which
        // leaves room for 117,504.
        const auto room = [&] { return std::max(begin_, readPosition_ - keptBehind) + windowSize - end_; };
        // Once the window has moved, these bytes are no longer its own.
        changed_.wait(lock, running_.get_token(), [&] { return room() > 0; });
        if (running_.stop_requested())
            return false;
        const int64_t offset = end_ % windowSize;
        const int64_t count = std::min({int64_t(size), room(), windowSize - offset});
        std::memcpy(&ring_[size_t(offset)], data, size_t(count));
        data += count;
        size -= size_t(count);
        end_ += count;
        // What was just overwritten leaves the window, so that covers() no longer promises it.
        begin_ = std::max(begin_, end_ - windowSize);
        changed_.notify_all();
    }
    return true;
}

} // namespace tonvale
