/*
 * Serves random reads of a web address from a cache file that a background thread fills from front
 * to back. That thread runs load(), and the download reports back to it through onFile(),
 * startOver() and onBytes(). The reading thread gets its bytes in readAt() from the cache, waits
 * there for the cache to grow, or turns to a second connection in readAhead(). The cache,
 * verified_ and state_ are shared under the mutex.
 */
#include "CachedHttpReader.h"

#include "HttpWindowReader.h"
#include "NamedThread.h"
#include "NetworkWait.h"

#include <algorithm>

namespace tonvale {
namespace {

// Half a second of a slow line: less far ahead is not worth a request.
constexpr int64_t worthWaiting = 128 << 10;

} // namespace

CachedHttpReader::CachedHttpReader(std::shared_ptr<HttpStreamSettings> settings, const std::string& cachePath,
                                   std::stop_token stop)
    : settings_(std::move(settings)), stop_(std::move(stop)), download_(settings_),
      cache_(cachePath, settings_->address),
      thread_(startThread("http-cache", [this](const std::stop_token& end) { load(end); })) {}

// thread_ goes first, being declared last: it stops and joins load() while the cache and the mutex
// still exist.
CachedHttpReader::~CachedHttpReader() = default;

int32_t CachedHttpReader::readAt(int64_t position, uint8_t* target, int32_t size) {
    std::unique_lock lock(mutex_);
    // Bytes kept from an earlier run don't count until onFile() has confirmed which file they
    // belong to.
    const auto isHere = [&] { return verified_ && position < cache_.size(); };
    // With 1,000,000 bytes cached, a read at 1,131,072 still waits and one behind that goes to the
    // window.
    const auto isNear = [&] {
        return state_ == State::loading && (!verified_ || position <= cache_.size() + worthWaiting);
    };
    if (!isHere() && isNear() &&
        !waitForNetwork(changed_, lock, stop_, *settings_, [&] { return isHere() || !isNear(); }))
        return failed;
    if (isHere()) {
        // Destroying the window reader joins its thread, so the mutex is free meanwhile and the
        // download can go on storing.
        lock.unlock();
        ahead_.reset();
        lock.lock();
        const auto count = int32_t(std::min<int64_t>(size, cache_.size() - position));
        return cache_.readAt(position, target, count);
    }
    if (verified_ && cache_.source().size >= 0 && position >= cache_.source().size)
        return 0;
    if (state_ == State::complete)
        return 0;
    if (state_ == State::failed)
        return failed;
    // What is left is a place too far ahead, or a cache that can't be written any more: the window
    // serves both.
    lock.unlock();
    return readAhead(position, target, size);
}

int32_t CachedHttpReader::readAhead(int64_t position, uint8_t* target, int32_t size) {
    if (!ahead_) {
        // The download thread writes verified_ and the cache's source, hence the lock.
        const std::lock_guard lock(mutex_);
        ahead_ = std::make_unique<HttpWindowReader>(
            settings_, stop_, verified_ ? std::optional(cache_.source()) : std::nullopt);
        if (lead_)
            ahead_->setLead(*lead_);
    }
    return ahead_->readAt(position, target, size);
}

void CachedHttpReader::setLead(int32_t bytes) {
    lead_ = bytes;
    if (ahead_)
        ahead_->setLead(bytes);
}

int64_t CachedHttpReader::size() const {
    const std::lock_guard lock(mutex_);
    return state_ == State::complete ? cache_.size() : verified_ ? cache_.source().size : -1;
}

int32_t CachedHttpReader::httpStatus() const {
    return download_.status();
}

void CachedHttpReader::load(const std::stop_token& end) {
    std::stop_source either;
    // Either the end of this reader or the stream's own stop has to end the download.
    const std::stop_callback ended(end, [&] { either.request_stop(); });
    const std::stop_callback stopped(stop_, [&] { either.request_stop(); });

    const int64_t had = cache_.size(); // nobody else changes it
    const HttpFileIdentity known = cache_.source();
    // Of a whole file the last byte is asked for again, to learn whether it is still the same file.
    const HttpDownload::End result =
        had > 0 ? download_.run(std::min(had, known.size - 1), &known, *this, either.get_token())
                : download_.run(0, nullptr, *this, either.get_token());

    std::unique_lock lock(mutex_);
    using End = HttpDownload::End;
    state_ = result == End::complete ? State::complete
             : result == End::enough ? State::cacheLost
                                     : State::failed;
    changed_.notify_all();
    // The observer is called without the mutex, so that it may ask this reader for its size.
    lock.unlock();
    if (result == End::complete)
        settings_->observer->onStreamCached();
}

void CachedHttpReader::onFile(const HttpFileIdentity& file) {
    const std::lock_guard lock(mutex_);
    cache_.setSource(file);
    verified_ = true;
    changed_.notify_all();
}

bool CachedHttpReader::startOver() {
    const std::lock_guard lock(mutex_);
    cache_.startOver();
    return !verified_; // else what was read so far is of a file that no longer exists
}

bool CachedHttpReader::onBytes(const uint8_t* data, size_t size) {
    const std::lock_guard lock(mutex_);
    // The last byte of a whole file, asked for again by load(), must not be appended twice.
    if (cache_.size() == cache_.source().size)
        return true;
    const bool written = cache_.append(data, size);
    changed_.notify_all();
    return written;
}

} // namespace tonvale
