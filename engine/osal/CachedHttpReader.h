#pragma once

#include "CacheFile.h"
#include "DataReader.h"
#include "HttpDownload.h"

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>

namespace tonvale {

class HttpWindowReader;

// Reads an address while it downloads into a cache file from front to back.
// Reads far ahead of that are answered through a window of their own, so that
// a seek need not wait for all bytes before it.
class CachedHttpReader : public DataReader, private HttpDownload::Sink {
public:
    CachedHttpReader(std::shared_ptr<HttpStreamSettings> settings, const std::string& cachePath,
                     std::stop_token stop);
    ~CachedHttpReader() override;

    int32_t readAt(int64_t position, uint8_t* target, int32_t size) override;
    int64_t size() const override;
    int32_t httpStatus() const override;
    bool isLocal() const override { return false; }
    void setLead(int32_t bytes) override;

private:
    enum class State { loading, complete, failed, cacheLost };

    void load(const std::stop_token& end);
    int32_t readAhead(int64_t position, uint8_t* target, int32_t size);
    void onFile(const HttpFileIdentity& file) override;
    bool startOver() override;
    bool onBytes(const uint8_t* data, size_t size) override;

    std::shared_ptr<HttpStreamSettings> settings_;
    std::stop_token stop_;
    HttpDownload download_;

    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    CacheFile cache_;
    bool verified_ = false; // the server has confirmed what the cache held at the start
    State state_ = State::loading;
    std::unique_ptr<HttpWindowReader> ahead_; // the reading thread's own
    std::optional<int32_t> lead_;             // likewise
    std::jthread thread_;                     // last: it uses all of the above
};

} // namespace tonvale
