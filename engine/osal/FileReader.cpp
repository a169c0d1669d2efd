#include "FileReader.h"

#include <fcntl.h>
#include <sys/stat.h>

namespace tonvale {

std::unique_ptr<FileReader> FileReader::open(const std::string& path) {
    // Non-blocking, so that a pipe given by mistake is refused instead of waited for.
    FileDescriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status;
    if (!file || ::fstat(file.number(), &status) != 0 || !S_ISREG(status.st_mode))
        return nullptr;
    return std::unique_ptr<FileReader>(new FileReader(std::move(file), status.st_size));
}

int32_t FileReader::readAt(int64_t position, uint8_t* target, int32_t size) {
    return file_.readAt(position, target, size);
}

} // namespace tonvale
