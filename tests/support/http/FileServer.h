#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace test {

// Serves files over HTTP on a free port of 127.0.0.1, with Range and If-Range.
class FileServer {
public:
    struct File {
        std::string bytes;
        std::string etag = "\"first\"";
        bool takesRanges = true;
        int status = 0;            // other than 0: this answer, without the bytes
        bool once = false;         // for each connection; further requests on it get 408
        std::string redirect = {}; // a path: answers 302 to there
        int64_t cutAt = -1;        // closes the connection at this byte of the file, ...
        int cuts = 1;              // ... this many times
        int64_t stallAt = -1;      // sends nothing from this byte on until release()
    };
    struct Request {
        std::string path;
        std::string range;
        std::string ifRange;
        int connection = 0; // the same number for requests over one connection
    };

    FileServer();
    ~FileServer();

    std::string address(const std::string& path) const; // "/song.mp3"
    void put(const std::string& path, File file);       // also in place of another
    void release();                                     // ends all stalls, present and to come
    std::vector<Request> requests() const;              // so far, oldest first

private:
    struct State;
    std::unique_ptr<State> state_;
};

} // namespace test
