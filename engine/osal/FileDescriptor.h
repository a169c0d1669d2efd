/*
 * Gives a descriptor exactly one owner: moving hands it on, and -1 stands for none.
 */
#pragma once

#include <cstdint>
#include <utility>

namespace tonvale {

// Owns an open file.
class FileDescriptor {
public:
    FileDescriptor() = default;
    explicit FileDescriptor(int number) : number_(number) {}
    FileDescriptor(FileDescriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}
    FileDescriptor& operator=(FileDescriptor&& other) noexcept {
        // The old descriptor goes to `other`, whose destructor closes it.
        std::swap(number_, other.number_);
        return *this;
    }
    ~FileDescriptor();

    explicit operator bool() const { return number_ >= 0; }
    int number() const { return number_; }

    // As DataReader::readAt().
    [[nodiscard]] int32_t readAt(int64_t position, uint8_t* target, int32_t size) const;
    // True only when all bytes were written; after false a part of them may be.
    [[nodiscard]] bool writeAt(int64_t position, const uint8_t* data, int64_t size) const;

private:
    int number_ = -1;
};

} // namespace tonvale
