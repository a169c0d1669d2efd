#pragma once

#include "DataReader.h"

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <stop_token>
#include <string>

struct RTMP;

namespace tonvale {

// A stream from an rtmp:// address, given as an FLV file that can only be read
// from front to back.
class RtmpReader : public DataReader {
public:
    // Null when the server can't be reached or doesn't play it.
    [[nodiscard]] static std::unique_ptr<RtmpReader>
    open(const std::string& address, std::chrono::milliseconds patience, std::stop_token stop);
    ~RtmpReader() override;

    int32_t readAt(int64_t position, uint8_t* target, int32_t size) override;
    int64_t size() const override { return -1; }
    bool isLocal() const override { return false; }
    bool canSeek() const override { return false; }

private:
    RtmpReader(std::string address, std::stop_token stop);
    bool connect(std::chrono::milliseconds patience);

    std::string address_; // the library keeps pointers into it
    std::stop_token stop_;
    RTMP* rtmp_;
    int64_t position_ = 0;
    // Closing the socket's traffic is what ends a call that waits for it.
    std::optional<std::stop_callback<std::function<void()>>> hangUp_;
};

} // namespace tonvale
