#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <stop_token>
#include <string>

namespace tonvale {

struct HttpAnswer {
    int32_t status = 0;
    int64_t from = 0;      // where in the file the body starts
    int64_t size = -1;     // of the whole file, -1: unknown
    std::string validator; // a strong ETag, else Last-Modified: fit for If-Range
};

// One GET after another over a connection that is kept. Follows redirects to
// http and https only, honours the environment's proxy settings, checks TLS.
class HttpTransfer {
public:
    struct Request {
        std::string address;
        int64_t from = 0;
        std::string ifRange;
        std::chrono::milliseconds patience{0}; // without any byte, connecting included
    };
    enum class End {
        complete,
        refused,    // a callback answered false
        broken,     // no connection, or it was lost or silent
        impossible, // no such host scheme, too many redirects, a certificate that doesn't hold
        cancelled
    };

    HttpTransfer();
    ~HttpTransfer();
    HttpTransfer(const HttpTransfer&) = delete;

    // `onAnswer` comes once, before any byte. Both may block.
    [[nodiscard]] End get(const Request& request, const std::function<bool(const HttpAnswer&)>& onAnswer,
                          const std::function<bool(const uint8_t*, size_t)>& onBytes,
                          const std::stop_token& stop);

    // A connected TCP socket for another protocol, or -1. Ends at once when stopped.
    [[nodiscard]] static int connectTo(const std::string& host, int port, std::chrono::milliseconds patience,
                                       const std::stop_token& stop);

private:
    struct Handles;
    struct Rested;
    std::unique_ptr<Handles> handles_;
};

} // namespace tonvale
