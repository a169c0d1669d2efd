/*
 * Keeps faults by path prefix, gives each request one at most, and sends bodies slowly or in part.
 * Every fault that is set carries a future that the next clear() makes ready, so requests held up
 * by it go on at once. The mutex guards the map and the promise and isn't held during a wait.
 */
#include "Faults.h"

#include <algorithm>
#include <utility>

namespace service {
namespace {

std::optional<int> number(const httplib::Request& request, const char* name) {
    return request.has_param(name) ? std::optional(std::atoi(request.get_param_value(name).c_str()))
                                   : std::nullopt;
}

} // namespace

Faults::Faults(httplib::Server& server) {
    server.Post("/control/fault", [this](const httplib::Request& request, httplib::Response&) {
        Fault fault{.delay = std::chrono::milliseconds(number(request, "delay").value_or(0)),
                    .cutAfter = number(request, "cut"),
                    .status = number(request, "status"),
                    .bytesPerSecond = number(request, "rate"),
                    .times = number(request, "times")};
        if (request.has_param("etag"))
            fault.etag = request.get_param_value("etag");
        set(request.get_param_value("path"), std::move(fault));
    });
    server.Post("/control/clear", [this](const httplib::Request&, httplib::Response&) { clear(); });
}

void Faults::set(const std::string& pathPrefix, Fault fault) {
    const std::lock_guard lock(mutex_);
    fault.cleared = cleared_;
    faults_[pathPrefix] = std::move(fault);
}

void Faults::clear() {
    const std::lock_guard lock(mutex_);
    faults_.clear();
    // A promise can be fulfilled only once, so a fresh one serves the faults set from now on.
    std::exchange(clearing_, {}).set_value();
    cleared_ = clearing_.get_future();
}

Fault Faults::take(const std::string& path) {
    const std::lock_guard lock(mutex_);
    // Otherwise a fault for / would also hit the request that clears it.
    if (path.starts_with("/control/"))
        return {};
    // Of two prefixes of one text the longer one sorts behind.
    for (auto entry = faults_.rbegin(); entry != faults_.rend(); ++entry) {
        // Used-up faults stay in the map but are passed over, so a shorter prefix may step in.
        // With times 3 the count goes 2, 1, 0, and the fourth request finds it spent.
        auto& [prefix, fault] = *entry;
        if (!path.starts_with(prefix) || fault.times == 0)
            continue;
        if (fault.times)
            --*fault.times;
        return fault;
    }
    return {};
}

void sendFaulty(httplib::Response& response, std::string content, const std::string& type,
                const Fault& fault) {
    const size_t size = content.size();
    // One piece for each pause of 50 ms: rate 1000 gives pieces of 50 bytes. At least 1, as pieces
    // of 0 would never reach the end.
    const size_t chunk = fault.bytesPerSecond ? std::max<size_t>(*fault.bytesPerSecond / 20, 1) : size;
    response.set_content_provider(
        size, type,
        [content = std::move(content), chunk, cleared = fault.cleared,
         slow = fault.bytesPerSecond.has_value(),
         left = fault.cutAfter.value_or(size)](size_t offset, size_t length, auto& sink) mutable {
            // Stopping short of the announced size ends the connection. The count is of bytes
            // sent, wherever a range begins.
            if (left == 0)
                return false;
            const size_t part = std::min({length, left, chunk});
            sink.write(content.data() + offset, part);
            left -= part;
            if (slow)
                cleared.wait_for(std::chrono::milliseconds(50));
            return true;
        });
}

} // namespace service
