#pragma once

#include "DataReader.h"

#include <memory>
#include <stop_token>

struct AVIOContext;

namespace tonvale {

// Lets libavformat read through a DataReader, from `start` on.
class AvioInput {
public:
    AvioInput(std::unique_ptr<DataReader> reader, int64_t start, std::stop_token stop);
    ~AvioInput();
    AvioInput(const AvioInput&) = delete;

    AVIOContext* context() const { return context_; }
    DataReader& reader() const { return *reader_; }
    int64_t start() const { return start_; }
    // Set once bytes could not be had, which libavformat may take for an end.
    bool hasFailed() const { return failed_; }

private:
    int read(uint8_t* target, int size);
    int64_t seek(int64_t offset, int whence);

    std::unique_ptr<DataReader> reader_;
    int64_t start_;
    std::stop_token stop_;
    int64_t position_ = 0;
    bool failed_ = false;
    AVIOContext* context_;
};

} // namespace tonvale
