/*
 * Runs an HTTP server on a thread of its own and answers from files held in memory, with faults on
 * request. A request is recorded first, then matched to a file, and its body goes out in chunks
 * through send(), where stalls and cuts take place. The test's thread and the server's handlers
 * share the state under one mutex.
 */
#include "FileServer.h"

#include "ServerConnections.h"

#include <algorithm>
#include <condition_variable>
#include <httplib.h>
#include <map>
#include <mutex>
#include <thread>

namespace test {

struct FileServer::State {
    httplib::Server server;
    int port = 0;
    std::thread thread;
    mutable std::mutex mutex;
    std::condition_variable changed;
    std::map<std::string, std::shared_ptr<File>> files;
    std::vector<Request> requests;
    bool released = false;

    void answer(const httplib::Request& request, httplib::Response& response) {
        std::unique_lock lock(mutex);
        // Looked up before this request is recorded, or else it would find itself. The client's
        // port identifies the connection: its first request finds no earlier entry.
        const bool isKept = std::ranges::count(requests, request.remote_port, &Request::connection) > 0;
        requests.push_back({request.path, request.get_header_value("Range"),
                            request.get_header_value("If-Range"), request.remote_port});
        const auto found = files.find(request.path);
        if (found == files.end()) {
            response.status = 404;
            response.set_content("nothing here", "text/plain");
            return;
        }
        // This shared pointer is also held by the content provider, so put() may replace the path
        // while the old file is still being sent.
        const std::shared_ptr<File> file = found->second;
        if (file->once && isKept) {
            response.status = 408;
            response.set_content("goodbye", "text/plain");
            return;
        }
        if (!file->redirect.empty()) {
            response.set_redirect(file->redirect);
            return;
        }
        if (file->status != 0) {
            response.status = file->status;
            response.set_content("no", "text/plain");
            return;
        }
        // The library answers ranges by itself but knows no If-Range.
        const std::string ifRange = request.get_header_value("If-Range");
        // Without ranges the library sends the whole file. It reads them after this handler
        // returns, hence the cast. With the tag "first", an If-Range of "first" keeps the range
        // and any other drops it.
        if (!file->takesRanges || (!ifRange.empty() && ifRange != file->etag))
            const_cast<httplib::Request&>(request).ranges.clear();
        if (!file->etag.empty())
            response.set_header("ETag", file->etag);
        response.set_content_provider(file->bytes.size(), "application/octet-stream",
                                      [this, file](size_t offset, size_t length, httplib::DataSink& sink) {
                                          return send(*file, int64_t(offset), int64_t(length), sink);
                                      });
    }

    // The library calls this again with the next offset until the body is complete; false breaks
    // off the answer.
    bool send(File& file, int64_t offset, int64_t length, httplib::DataSink& sink) {
        {
            std::unique_lock lock(mutex);
            length = std::min<int64_t>(length, 16 * 1024);
            // With stallAt 20000, the chunk at 16384 shrinks to 3616 bytes. The next call starts
            // at 20000, has nothing left to send and waits, which frees the mutex for others.
            // Returning true with nothing written makes the library ask for the same offset again.
            if (file.stallAt >= 0 && offset + length > file.stallAt && !released) {
                length = file.stallAt - offset;
                if (length <= 0) {
                    changed.wait(lock, [&] { return released; });
                    return true;
                }
            }
            // The bytes before the cut go out first; only the call starting exactly at cutAt uses
            // up a cut. A range that starts beyond it isn't cut.
            if (file.cutAt >= offset && offset + length > file.cutAt && file.cuts > 0) {
                length = file.cutAt - offset;
                if (length == 0) {
                    --file.cuts;
                    return false;
                }
            }
        }
        // Written after the lock is gone, so a slow client doesn't hold up other requests.
        return sink.write(file.bytes.data() + offset, size_t(length));
    }
};

FileServer::FileServer() : state_(std::make_unique<State>()) {
    state_->server.Get(".*",
                       [this](const auto& request, auto& response) { state_->answer(request, response); });
    state_->port = state_->server.bind_to_any_port("127.0.0.1");
    state_->thread = std::thread([this] { state_->server.listen_after_bind(); });
    while (!state_->server.is_running()) // until then stop() would do nothing
        std::this_thread::yield();
}

FileServer::~FileServer() {
    // Stalled handlers must wake first, since the server's thread waits for its handlers before it
    // ends, and join() waits for that thread.
    release();
    state_->server.stop();
    service::endConnections(state_->port);
    state_->thread.join();
}

std::string FileServer::address(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(state_->port) + path;
}

void FileServer::put(const std::string& path, File file) {
    const std::lock_guard lock(state_->mutex);
    state_->files[path] = std::make_shared<File>(std::move(file));
}

void FileServer::release() {
    const std::lock_guard lock(state_->mutex);
    state_->released = true;
    state_->changed.notify_all();
}

std::vector<FileServer::Request> FileServer::requests() const {
    const std::lock_guard lock(state_->mutex);
    return state_->requests;
}

} // namespace test
