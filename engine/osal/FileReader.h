#pragma once

#include "DataReader.h"
#include "FileDescriptor.h"

#include <memory>
#include <string>

namespace tonvale {

class FileReader : public DataReader {
public:
    // Null when there is no readable regular file at the path.
    [[nodiscard]] static std::unique_ptr<FileReader> open(const std::string& path);

    int32_t readAt(int64_t position, uint8_t* target, int32_t size) override;
    int64_t size() const override { return size_; }

private:
    FileReader(FileDescriptor file, int64_t size) : file_(std::move(file)), size_(size) {}

    FileDescriptor file_;
    int64_t size_;
};

} // namespace tonvale
