#pragma once

#include "FileDescriptor.h"
#include "HttpDownload.h"

#include <string>

namespace tonvale {

// The first bytes of a stream, growing in order, in a file that others may
// move or delete at any time: it is opened once and held.
//
// Beside it stands `<path>.src`, which tells what the bytes were taken from;
// without it, or when that is another file, a stream starts from zero.
class CacheFile {
public:
    // Keeps what is there when it came from `address` and is long enough to be worth it.
    CacheFile(std::string path, const std::string& address);

    explicit operator bool() const { return bool(file_); }
    int64_t size() const { return size_; }
    const HttpFileIdentity& source() const { return source_; } // valid when size() > 0

    void startOver(); // an empty file in place of this one
    void setSource(const HttpFileIdentity& source);
    [[nodiscard]] bool append(const uint8_t* data, size_t size);
    [[nodiscard]] int32_t readAt(int64_t position, uint8_t* target, int32_t size) const {
        return file_.readAt(position, target, size);
    }

private:
    bool reopen();

    std::string path_;
    std::string address_; // without its query, which holds keys that change
    FileDescriptor file_;
    int64_t size_ = 0;
    HttpFileIdentity source_;
};

} // namespace tonvale
