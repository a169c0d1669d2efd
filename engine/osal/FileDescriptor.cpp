/*
 * Reads and writes at given positions, which leaves the descriptor's own offset alone, and closes
 * the descriptor with its owner.
 */
#include "FileDescriptor.h"

#include "DataReader.h"

#include <cerrno>
#include <unistd.h>

namespace tonvale {

FileDescriptor::~FileDescriptor() {
    if (number_ >= 0)
        ::close(number_);
}

int32_t FileDescriptor::readAt(int64_t position, uint8_t* target, int32_t size) const {
    for (;;) {
        const ssize_t count = ::pread(number_, target, size_t(size), position);
        if (count >= 0)
            return int32_t(count);
        // A signal came before any byte did: that is no failure, so try again.
        if (errno != EINTR)
            return DataReader::failed;
    }
}

bool FileDescriptor::writeAt(int64_t position, const uint8_t* data, int64_t size) const {
    while (size > 0) {
        const ssize_t count = ::pwrite(number_, data, size_t(size), position);
        if (count < 0 && errno == EINTR)
            continue;
        // Zero counts as a failure too, else this loop might never end.
        if (count <= 0)
            return false;
        position += count;
        data += count;
        size -= count;
    }
    return true;
}

} // namespace tonvale
