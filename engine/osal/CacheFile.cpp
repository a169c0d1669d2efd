#include "CacheFile.h"

#include "Log.h"

#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace tonvale {
namespace {

constexpr int64_t leastReused = 215'041;

std::string sourceFileOf(const std::string& path) {
    return path + ".src";
}

} // namespace

CacheFile::CacheFile(std::string path, const std::string& address)
    : path_(std::move(path)), address_(address.substr(0, address.find_first_of("?#"))) {
    if (!reopen())
        startOver();
}

bool CacheFile::reopen() {
    std::ifstream note(sourceFileOf(path_));
    std::string address;
    HttpFileIdentity source;
    if (!std::getline(note, address) || !(note >> source.size).ignore() ||
        !std::getline(note, source.validator) || address != address_ || source.size <= 0 ||
        source.validator.empty())
        return false;

    FileDescriptor file(::open(path_.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW));
    struct stat status;
    // The lock tells whether an earlier stream still writes to it.
    if (!file || ::fstat(file.number(), &status) != 0 || !S_ISREG(status.st_mode) ||
        status.st_size < leastReused || status.st_size > source.size ||
        ::flock(file.number(), LOCK_EX | LOCK_NB) != 0)
        return false;
    file_ = std::move(file);
    size_ = status.st_size;
    source_ = source;
    return true;
}

void CacheFile::startOver() {
    // A new file rather than an emptied one: an earlier stream may still read the old.
    ::unlink(sourceFileOf(path_).c_str());
    ::unlink(path_.c_str());
    file_ = FileDescriptor(::open(path_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0644));
    if (file_)
        ::flock(file_.number(), LOCK_EX | LOCK_NB);
    else
        logLine("no cache file at %s", path_.c_str());
    size_ = 0;
    source_ = {};
}

void CacheFile::setSource(const HttpFileIdentity& source) {
    source_ = source;
    if (source.size > 0 && !source.validator.empty())
        std::ofstream(sourceFileOf(path_)) << address_ << '\n'
                                           << source.size << '\n'
                                           << source.validator << '\n';
}

bool CacheFile::append(const uint8_t* data, size_t size) {
    if (!file_ || !file_.writeAt(size_, data, int64_t(size)))
        return false;
    size_ += int64_t(size);
    return true;
}

} // namespace tonvale
