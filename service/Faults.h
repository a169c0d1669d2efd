#pragma once

#include <httplib.h>

#include <chrono>
#include <future>
#include <map>
#include <mutex>
#include <optional>
#include <string>

namespace service {

// What goes wrong on purpose, for every path that begins with a given text.
struct Fault {
    std::chrono::milliseconds delay{0};  // or until the faults are cleared
    std::optional<size_t> cutAfter = {}; // bytes of the body, then the connection ends
    std::optional<int> status = {};
    std::optional<std::string> etag = {}; // instead of the content's own
    std::optional<size_t> bytesPerSecond = {};
    std::optional<int> times = {};         // requests that it is for; none: all
    std::shared_future<void> cleared = {}; // set by Faults
};

// The faults in force. A running service takes them over HTTP too:
//   curl -d '' 'http://127.0.0.1:8001/control/fault?path=/audio/&status=503&times=3'
// with delay (ms), cut, status, etag, rate (bytes a second) and times; the
// longest path that fits counts. /control/clear ends them.
class Faults {
public:
    explicit Faults(httplib::Server& server);

    void set(const std::string& pathPrefix, Fault fault);
    void clear();
    // The fault of a request that has just come, which uses it up once.
    Fault take(const std::string& path);

private:
    std::mutex mutex_;
    std::map<std::string, Fault> faults_;
    std::promise<void> clearing_;
    std::shared_future<void> cleared_ = clearing_.get_future();
};

// Sends the content as the fault has it: slowly, or not to its end.
void sendFaulty(httplib::Response& response, std::string content, const std::string& type,
                const Fault& fault);

} // namespace service
