#pragma once

#include "DataReader.h"
#include "HttpDownload.h"

#include <condition_variable>
#include <mutex>
#include <optional>
#include <thread>
#include <vector>

namespace tonvale {

// Reads an address through a window of bounded size in memory. A read far from
// the window moves it there with a new request.
class HttpWindowReader : public DataReader, private HttpDownload::Sink {
public:
    HttpWindowReader(std::shared_ptr<HttpStreamSettings> settings, std::stop_token stop,
                     std::optional<HttpFileIdentity> file = {});
    ~HttpWindowReader() override;

    int32_t readAt(int64_t position, uint8_t* target, int32_t size) override;
    int64_t size() const override;
    int32_t httpStatus() const override { return download_.status(); }
    bool isLocal() const override { return false; }
    void setLead(int32_t bytes) override { lead_ = bytes; }

private:
    enum class State { idle, loading, complete, failed };

    void load(const std::stop_token& end);
    bool covers(int64_t position) const;
    void onFile(const HttpFileIdentity& file) override;
    bool startOver() override { return false; }
    bool onBytes(const uint8_t* data, size_t size) override;

    std::shared_ptr<HttpStreamSettings> settings_;
    std::stop_token stop_;
    HttpDownload download_;

    mutable std::mutex mutex_;
    std::condition_variable_any changed_;
    std::optional<HttpFileIdentity> file_;
    std::vector<uint8_t> ring_; // byte n of the file stands at n % size
    int64_t begin_ = 0;         // the window: [begin_, end_)
    int64_t end_ = 0;
    int64_t readPosition_ = 0;
    // The reading thread's own. Parsers look about after a jump: with none a FLAC takes 10 requests, not 5.
    int32_t lead_ = 64 << 10;
    State state_ = State::idle;
    std::stop_source request_;                   // for the window's current place; stopped when it moves
    std::stop_source running_{std::nostopstate}; // the loading thread's own: what it works on
    std::jthread thread_;                        // last: it uses all of the above
};

} // namespace tonvale
