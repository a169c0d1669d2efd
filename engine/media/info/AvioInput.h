#pragma once

#include "DataReader.h"

#include <limits>
#include <memory>
#include <stop_token>

struct AVIOContext;

namespace tonvale {

// Lets libavformat read through a DataReader, from `start` to `end` or the file's end.
class AvioInput {
public:
    AvioInput(std::unique_ptr<DataReader> reader, int64_t start, std::stop_token stop,
              int64_t end = std::numeric_limits<int64_t>::max());
    ~AvioInput();
    AvioInput(const AvioInput&) = delete;

    AVIOContext* context() const { return context_; }
    DataReader& reader() const { return *reader_; }
    int64_t start() const { return start_; }
    int64_t size() const; // of what lies between, -1: unknown
    // Whether libavformat may jump about, as it likes to do while it opens a file.
    void allowSeeking(bool allowed);
    // Set once bytes could not be had, which libavformat may take for an end.
    bool hasFailed() const { return failed_; }
    void forgetFailure() { failed_ = false; } // before a seek

private:
    int read(uint8_t* target, int size);
    int64_t seek(int64_t offset, int whence);

    std::unique_ptr<DataReader> reader_;
    int64_t start_;
    int64_t end_;
    std::stop_token stop_;
    int64_t position_ = 0;
    bool failed_ = false;
    AVIOContext* context_;
};

} // namespace tonvale
